/** The switch of the phone's audio engine, and the copy of it that the shell reads. */
import { savePreference } from '../../kernel/native-bridge';
import { readText, writeText } from '../../kernel/storage/storage';
import { ENGINE_KEY } from '../../kernel/storage/stored-keys';

export interface EngineFlags {
  isNativeEngineFlagOn(): boolean;
  /** What plays goes on as it is; the player's next decision follows the switch. */
  setNativeEngineFlag(on: boolean): Promise<void>;
  syncEnginePrefFromFlag(): void;
}

declare global {
  interface Window {
    LmrNativeEngine?: EngineFlags;
  }
}

const ENGINE_PREF = 'lmr_player_engine';

const isNative = () => window.LmrNativeConfig!.isNative();
const isNativeEngineFlagOn = () => isNative() && !['0', 'off'].includes(readText(ENGINE_KEY));
const tellShell = (on: boolean) => savePreference(ENGINE_PREF, on ? 'on' : 'off').catch(() => {});

export function installEngineFlags(): void {
  window.LmrNativeEngine = {
    isNativeEngineFlagOn,
    setNativeEngineFlag(on) {
      writeText(ENGINE_KEY, on ? '1' : '0');
      return tellShell(on);
    },
    syncEnginePrefFromFlag() {
      if (isNative()) void tellShell(isNativeEngineFlagOn());
    },
  };
  window.LmrNativeConfig!.nativePartRegister('native.engine', window.LmrNativeEngine);
}
