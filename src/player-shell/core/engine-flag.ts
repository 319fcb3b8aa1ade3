import { readText } from '../../kernel/storage/storage';
import { ENGINE_KEY } from '../../kernel/storage/stored-keys';

/** Whether the phone's own engine is switched on. Read at every use. */
export function isNativeEngineFlagOn(): boolean {
  try {
    const app = window.LumoraNativeApp;
    if (app?.isNativeEngineFlagOn) return Boolean(app.isNativeEngineFlagOn());
    if (!app?.isNative()) return false;
    return !['0', 'off'].includes(readText(ENGINE_KEY));
  } catch {
    return false;
  }
}
