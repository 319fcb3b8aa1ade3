/** The looks of the player's page: their ids, how each is drawn, and which one the user has chosen. */
import type { PluginId } from '../../divine-mode/plugin-table';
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

/** A look that the app brings. */
export interface Look {
  id: string;
  label: string;
  desc: string;
  icon: string;
  /** The heading under which it is offered. */
  shelf?: 'classic' | 'sleep' | 'immersive';
  /** Browsers don't offer it. */
  appOnly?: boolean;
  /** The plugin of divine mode that moves behind the words. */
  background?: PluginId;
  spec: NativeModeSpec;
}

/** All that is known of the looks, in the order in which they are listed. */
export const LOOKS: readonly Look[] = [
  {
    id: 'color',
    label: '纯色模式',
    desc: '封面主色铺满 · 唱片唱针 · 点按切长字幕',
    icon: '🎨',
    shelf: 'classic',
    spec: spec(
      { chrome: 'shell', bg: 'color', lyric: 'classic', vinyl: true },
      { ...VINYL, ...INK_SEEK, seekFill: 'cover' },
    ),
  },
  {
    id: 'minimal',
    label: '极简模式',
    desc: '米白底 · 封面与字幕 · 少装饰',
    icon: '▫️',
    shelf: 'classic',
    appOnly: true,
    spec: spec(
      { chrome: 'cream', bg: 'none', lyric: 'cream' },
      { seekFill: '8A8074', seekTrack: '338A8074', seekText: '995C564C' },
    ),
  },
  {
    id: 'image',
    label: '古风背景',
    desc: 'zanfer同款随机风景图 · 唱片唱针 · 点按切长字幕',
    icon: '🖼',
    shelf: 'classic',
    spec: spec(
      { chrome: 'shell', bg: 'image', lyric: 'zhuokai', vinyl: true },
      { ...VINYL, ...WHITE_SEEK, seekFill: 'FFFFFF' },
    ),
  },
  {
    id: 'cloud',
    label: '云雾升腾',
    desc: '封面主色 · 细腻云雾飘荡 · 逐字高亮',
    icon: '✨',
    shelf: 'immersive',
    background: 'volumetric-cloud-webgl',
    spec: spec({ chrome: 'immersive', bg: 'fog', lyric: 'immersive' }, { ...WHITE_SEEK, seekFill: 'cover' }),
  },
  {
    id: 'starfield',
    label: '静谧星空',
    desc: '星空背景 · 闪烁繁星 · 流星',
    icon: '🌌',
    shelf: 'sleep',
    background: 'starfield-background',
    spec: spec(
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
  },
  {
    id: 'wave',
    label: '水墨丹青',
    desc: '水墨山水 · 留白远山',
    icon: '〰️',
    shelf: 'immersive',
    background: 'waveform-background',
    spec: spec(
      { chrome: 'immersive', bg: 'gif', lyric: 'immersive' },
      { ...INK_SEEK, bgAsset: '/images/shuimo.png', paperInk: true, seekFill: '111111' },
    ),
  },
  {
    id: 'random',
    label: '随机',
    desc: '',
    icon: '',
    background: 'volumetric-cloud-webgl',
    spec: spec(
      { chrome: 'random', bg: 'fog', lyric: 'none', vinyl: true },
      { ...WHITE_SEEK, vinylDisc: VINYL.vinylDisc, seekFill: 'cover' },
    ),
  },
];

/** Themes of the store whose background moves by itself. */
const THEME_BACKGROUNDS = new Map<string, PluginId>([
  ['fireplace', 'fireplace-background'],
  ['pond', 'pond-background'],
]);

const lookOf = (id: string) => LOOKS.find(look => look.id === id);

/** What the page tells of one of its looks. */
export function nameOfLook(id: string): Pick<Look, 'id' | 'label' | 'desc' | 'icon'> {
  const { label, desc, icon } = lookOf(id)!;
  return { id, label, desc, icon };
}

export const backgroundOf = (id: string): PluginId | '' =>
  lookOf(id)?.background ?? THEME_BACKGROUNDS.get(id) ?? '';

/** A theme of the store until its own drawing is on the phone. */
const THEME_SPEC = spec(
  { chrome: 'immersive', bg: 'gif', lyric: 'immersive' },
  { ...WHITE_SEEK, seekFill: 'FFFFFF' },
);

export const isBuiltIn = (id: string) => lookOf(id) !== undefined;
export const isShellMode = (id: string) => lookOf(id)?.shelf === 'classic';
const isTheme = (id: string) => window.LmrThemeEngine?.isStoreId(id) ?? false;

export function migrateModeId(id?: string): string {
  if (!id) return 'color';
  // Any plain word could name a theme, so the former ids come first.
  if (Object.hasOwn(FORMER_IDS, id)) return FORMER_IDS[id]!;
  return isBuiltIn(id) || isTheme(id) ? id : 'color';
}

export function nativeModeSpec(id?: string): NativeModeSpec {
  const mode = migrateModeId(id);
  return window.LmrThemeEngine?.specOf(mode) ?? lookOf(mode)?.spec ?? THEME_SPEC;
}

export function isImmersiveModeId(id?: string): boolean {
  const mode = migrateModeId(id);
  return (lookOf(mode)?.spec ?? nativeModeSpec(mode)).chrome === 'immersive';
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

export const isSheetHidden = (id: string) => Boolean(lookOf(id)?.appOnly) && !isNativeApp();
