import type {
  ScreenActions,
  ScreenCue,
  ScreenFx,
  ScreenLayout,
  ScreenMode,
  ScreenSpec,
  ScreenTrack,
} from '../../../src/kernel/native-bridge';
import { toPageAddress, toUri } from '../data-folder';

/** Everything that the screen knows: what came over the bridge, and what the user did on it. */
export const freshModel = () => ({
  showing: false,
  suspended: false,
  revealed: false,
  track: null as ScreenTrack | null,
  coverUrl: '',
  coverHex: '',
  scenicUrl: '',
  modeId: '',
  modes: [] as ScreenMode[],
  specs: {} as Record<string, ScreenSpec>,
  /** Null while no fog is drawn. */
  fogHex: null as string | null,
  layout: 'short' as ScreenLayout,
  rotated: false,
  locked: false,
  lockShown: true,
  pinyin: false,
  translation: false,
  queue: [] as { title: string; artist: string }[],
  queueIndex: 0,
  loop: { label: '循环', mode: 'list' },
  sleep: { label: '', active: false },
  actions: {} as ScreenActions,
  fx: {} as Partial<ScreenFx>,
  effectOn: false,
  ambientOn: false,
  /** The screen's own list that is open. */
  list: '' as '' | 'queue' | 'mode' | 'sleep' | 'share',
});

export type Model = ReturnType<typeof freshModel>;
export type Look = Omit<ScreenSpec, 'id' | 'nativeUi' | 'extras'> & { extras: Partial<ScreenSpec['extras']> };

/** An opening carries no spec, so the screen draws plainly until it is told one. */
export function lookOf({ specs, modeId, track }: Model): Look {
  const plain = track?.immersive
    ? { chrome: 'immersive', lyric: 'immersive' }
    : { chrome: 'shell', lyric: 'classic' };
  return (
    specs[modeId] ?? {
      ...plain,
      bg: track?.immersive ? 'none' : 'color',
      vinyl: !track?.immersive,
      extras: {},
    }
  );
}

/** Cream and random pages have one layout only. */
export function layoutOf(model: Model): ScreenLayout {
  const { chrome } = lookOf(model);
  if (chrome === 'immersive') return model.rotated ? 'land' : model.layout === 'short' ? 'short' : 'long';
  return chrome === 'shell' && model.layout !== 'short' ? 'long' : 'short';
}

export const cuesOf = ({ track }: Model): ScreenCue[] => track?.cues ?? [];

/** The row that sounds at this second: the first before any does, and where rows have no times. */
export function cueAt(model: Model, seconds: number): number {
  const cues = cuesOf(model);
  if (!cues.length) return -1;
  return model.track!.timed ? Math.max(0, cues.map(cue => cue.start <= seconds + 0.05).lastIndexOf(true)) : 0;
}

/** Files of a mode are paths of the site. A theme's lie on the skin disk; of the others the shell carries copies. */
export function assetUrl({ modeId }: Model, path = ''): string {
  if (!/^\/(images|sound)\//.test(path)) return path;
  const saved = toPageAddress(`${toUri('lumora-skins')}/${modeId}/zanfer-assets${path}`);
  return saved || `/lumora/zanfer-assets${path}`;
}
