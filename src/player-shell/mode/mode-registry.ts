/** What the other rooms know of the player's looks. */
import { MODE_KEY } from '../../kernel/storage/stored-keys';
import {
  createModeController,
  type ModeControllerOptions,
  type PlayerModeController,
} from './mode-controller';
import {
  isImmersiveModeId,
  isSheetHidden,
  migrateModeId,
  type NativeModeSpec,
  nativeModeSpec,
} from './mode-spec';
import { scenicBackgroundUrl, scenicUrlForTrack } from './scenic-picture';

export interface ModeRegistry {
  create(options: ModeControllerOptions): PlayerModeController;
  /** Where the choice is stored. */
  STORAGE_KEY: string;
  /** The present id for a former one; "color" for one that nobody knows. All that follow do the same first. */
  migrateModeId(id?: string): string;
  /**
   * Looks the id up as it stands, without turning a former one into its successor. True for a look
   * marked appOnly when the page runs outside the native app, such as "minimal" in a browser; an
   * unknown id gives false.
   */
  isSheetHidden(id: string): boolean;
  /**
   * Asks the theme engine first, then the built-in looks, and falls back to a general theme
   * drawing, so there is a spec for whatever id comes in. "dark" is read as "color" before that.
   */
  nativeModeSpec(id?: string): NativeModeSpec;
  wantsNativePlayerUi(id?: string): boolean;
  nativeChromeKind(id?: string): NativeModeSpec['chrome'];
  nativeBgKind(id?: string): NativeModeSpec['bg'];
  nativePaperInk(id?: string): boolean;
  nativeLyricKind(id?: string): NativeModeSpec['lyric'];
  nativeVinyl(id?: string): boolean;
  scenicBackgroundUrl(number: unknown): string;
  scenicUrlForTrack: typeof scenicUrlForTrack;
  /**
   * For a built-in look its own spec decides, whatever the theme engine says; "random" has a
   * chrome of its own and so gives false.
   */
  isImmersiveModeId(id?: string): boolean;
}

declare global {
  interface Window {
    LmrPlayerModeRegistry?: ModeRegistry;
  }
}

export function installModeRegistry(): void {
  const registry: ModeRegistry = {
    create: createModeController,
    STORAGE_KEY: MODE_KEY,
    migrateModeId,
    isSheetHidden,
    nativeModeSpec,
    wantsNativePlayerUi: id => nativeModeSpec(id).nativeUi,
    nativeChromeKind: id => nativeModeSpec(id).chrome,
    nativeBgKind: id => nativeModeSpec(id).bg,
    // The flag is optional in the extras, and a spec that leaves it out counts as false.
    nativePaperInk: id => nativeModeSpec(id).extras.paperInk ?? false,
    nativeLyricKind: id => nativeModeSpec(id).lyric,
    nativeVinyl: id => nativeModeSpec(id).vinyl,
    scenicBackgroundUrl,
    scenicUrlForTrack,
    isImmersiveModeId,
  };
  window.LmrPlayerModeRegistry = registry;
  // The door must exist by now, or this throws with the global above already set.
  window.LmrPlayerWebDoor!.register('web.registry', registry);
}
