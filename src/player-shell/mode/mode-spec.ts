/** The looks of the player's page: their ids, how each is drawn, and which one the user has chosen. */
import { isNativeApp } from '../../kernel/native-bridge';
import { readText, writeText } from '../../kernel/storage/storage';
import { MODE_KEY } from '../../kernel/storage/stored-keys';
import type { WorkTrack } from '../../kernel/work';
import type { PageElements } from '../full/page-elements';

/** How a mode draws, on the page and on the phone's own player page. */
export interface NativeModeSpec {
  /** The phone's own player page draws the mode wherever it can. */
  nativeUi: boolean;
  chrome: 'shell' | 'cream' | 'immersive' | 'random';
  bg: 'color' | 'image' | 'fog' | 'stars' | 'gif' | 'gl' | 'pcm' | 'none';
  lyric: 'classic' | 'zhuokai' | 'cream' | 'immersive' | 'none';
  vinyl: boolean;
  extras: ModeExtras;
}

/** Files are paths of the site. Colours are RRGGBB or AARRGGBB, or "cover" for the work's own. */
export interface ModeExtras {
  hasAudio: boolean;
  hasEffect: boolean;
  audioAsset: string;
  effectId: string;
  bgAsset: string;
  vinylDisc: string;
  vinylArm: string;
  seekFill: string;
  seekTrack: string;
  seekText: string;
  /** Dark words on a light picture. */
  paperInk?: boolean;
}

export interface ModeContext {
  els: PageElements;
  body: HTMLElement;
  doc: Document;
  track: WorkTrack | null;
  panel: HTMLElement;
}

export interface ModeView {
  view: 'stage' | 'lyrics';
  hasLyrics: boolean;
}

export type ModeViewContext = Pick<ModeContext, 'els' | 'body'> & ModeView;

/** A mode as the page draws it. */
export interface PlayerVisualMode {
  id: string;
  label: string;
  desc?: string;
  icon?: string;
  /** The page can switch to it. */
  available: boolean;
  shell?: boolean;
  immersive?: boolean;
  activate?(context: ModeContext): unknown;
  deactivate?(context: ModeContext): unknown;
  onTrack?(context: ModeContext): unknown;
  applyView?(context: ModeViewContext): void;
  onTimeUpdate?(context: Pick<ModeContext, 'els' | 'body' | 'doc'> & { currentTime: number }): void;
  onLyricHighlight?(context: Pick<ModeContext, 'els' | 'body' | 'doc'>): void;
}

const FORMER_KEY = 'backgroundMode';
const SHELL_MODES = ['color', 'image', 'minimal'];
const IMMERSIVE_MODES = ['cloud', 'starfield', 'wave'];

const FORMER_IDS: Record<string, string> = {
  classic: 'color',
  dark: 'color',
  cover: 'image',
  lights: 'cloud',
  divine: 'cloud',
};

export const NO_EXTRAS: ModeExtras = {
  hasAudio: false,
  hasEffect: false,
  audioAsset: '',
  effectId: '',
  bgAsset: '',
  vinylDisc: '',
  vinylArm: '',
  seekFill: '',
  seekTrack: '',
  seekText: '',
};
const VINYL = { vinylDisc: '/images/changpian.png', vinylArm: '/images/changzhen3.png' };
const INK_SEEK = { seekTrack: '33111111', seekText: 'FF111111' };
const WHITE_SEEK = { seekTrack: '73FFFFFF', seekText: 'FFFFFFFF' };

type Drawing = Pick<NativeModeSpec, 'chrome' | 'bg' | 'lyric'> & { vinyl?: boolean };

const spec = (drawing: Drawing, extras: Partial<ModeExtras>): NativeModeSpec => ({
  nativeUi: true,
  vinyl: false,
  ...drawing,
  extras: { ...NO_EXTRAS, ...extras },
});

const SPECS: Record<string, NativeModeSpec> = {
  color: spec(
    { chrome: 'shell', bg: 'color', lyric: 'classic', vinyl: true },
    { ...VINYL, ...INK_SEEK, seekFill: 'cover' },
  ),
  minimal: spec(
    { chrome: 'cream', bg: 'none', lyric: 'cream' },
    { seekFill: '8A8074', seekTrack: '338A8074', seekText: '995C564C' },
  ),
  image: spec(
    { chrome: 'shell', bg: 'image', lyric: 'zhuokai', vinyl: true },
    { ...VINYL, ...WHITE_SEEK, seekFill: 'FFFFFF' },
  ),
  cloud: spec({ chrome: 'immersive', bg: 'fog', lyric: 'immersive' }, { ...WHITE_SEEK, seekFill: 'cover' }),
  random: spec(
    { chrome: 'random', bg: 'fog', lyric: 'none', vinyl: true },
    { ...WHITE_SEEK, vinylDisc: VINYL.vinylDisc, seekFill: 'cover' },
  ),
  starfield: spec(
    { chrome: 'immersive', bg: 'stars', lyric: 'immersive' },
    {
      ...WHITE_SEEK,
      hasAudio: true,
      hasEffect: true,
      audioAsset: '/sound/xiaye.mp3',
      effectId: 'meteor-shower',
      bgAsset: '/images/996.jpg',
      seekFill: 'FFFFFF',
    },
  ),
  wave: spec(
    { chrome: 'immersive', bg: 'gif', lyric: 'immersive' },
    { ...INK_SEEK, bgAsset: '/images/shuimo.png', paperInk: true, seekFill: '111111' },
  ),
};

/** A theme of the store until its own drawing is on the phone. */
const THEME_SPEC = spec(
  { chrome: 'immersive', bg: 'gif', lyric: 'immersive' },
  { ...WHITE_SEEK, seekFill: 'FFFFFF' },
);

export const isBuiltIn = (id: string) => Object.hasOwn(SPECS, id);
export const isShellMode = (id: string) => SHELL_MODES.includes(id);
const isTheme = (id: string) => window.LmrThemeEngine?.isStoreId(id) ?? false;

export function migrateModeId(id?: string): string {
  if (!id) return 'color';
  // Any plain word could name a theme, so the former ids come first.
  if (Object.hasOwn(FORMER_IDS, id)) return FORMER_IDS[id]!;
  return isBuiltIn(id) || isTheme(id) ? id : 'color';
}

export function nativeModeSpec(id?: string): NativeModeSpec {
  const mode = migrateModeId(id);
  return window.LmrThemeEngine?.specOf(mode) ?? SPECS[mode] ?? THEME_SPEC;
}

export function isImmersiveModeId(id?: string): boolean {
  const mode = migrateModeId(id);
  if (isBuiltIn(mode)) return IMMERSIVE_MODES.includes(mode);
  return nativeModeSpec(mode).chrome === 'immersive';
}

/** The chosen mode. The random page is a visit, never a choice. */
export function readStoredMode(): string {
  const mode = migrateModeId(readText(MODE_KEY) || readText(FORMER_KEY));
  return mode === 'random' ? 'color' : mode;
}

export function writeStoredMode(id: string): void {
  if (id === 'random') return;
  writeText(MODE_KEY, id);
  if (isShellMode(id)) writeText(FORMER_KEY, id);
}

/** The brush face of the ink-wash look. */
export const WAVE_FONT = 'xuandong';

/** The minimal look belongs to the app. */
export const isSheetHidden = (id: string) => id === 'minimal' && !isNativeApp();
