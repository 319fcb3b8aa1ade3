/** Whether the phone's own engine is switched on. Read at every use. */
export function isNativeEngineFlagOn(): boolean {
  return window.LumoraNativeApp?.isNativeEngineFlagOn?.() ?? false;
}
