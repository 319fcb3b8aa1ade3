/** What the player's page knows of its reader. The reading itself comes when somebody is about to begin. */
import { loadScript } from '../../kernel/load-script';
import { onAccountChange, onPageEvent } from '../../kernel/page-events';
import { probe } from '../../kernel/probe';
import { within } from '../../kernel/request/within';
import { idOf, type WorkTrack } from '../../kernel/work';
import type { PageParts, PageState } from '../full/page-state';
import { createOwnReading, type OwnReading } from './own-reading';
import type { Reader } from './reader';

export type HintPlace = 'short' | 'long' | 'land';

/**
 * The members picked from the reader can be called before it is loaded; they then answer with a
 * neutral value such as false, or do nothing.
 */
export interface FollowReadPart
  extends Pick<
    Reader,
    'isOn' | 'isRecording' | 'holdsTake' | 'sync' | 'exit' | 'pressPlay' | 'onEnded' | 'holdsPage'
  > {
  /** Fetches the reading, so that it begins at once when it is chosen. */
  prepare(): void;
  readAlong(): void;
  readAloud(): void;
  hintPlace(): HintPlace;
  /** The second at which the words stand. */
  onTime(seconds: number): number;
  onTrack(track: WorkTrack | null): void;
  hideQuestion(): void;
  toggleMyRead(): void;
}

declare global {
  interface Window {
    /** There once somebody is about to read. */
    LmrFullPlayerFollow?: { create(state: PageState, parts: PageParts, own: OwnReading): Reader };
  }
}

/** After that nobody waits for the reading any more, and the end of the work must not either. */
const PATIENCE_MS = 10_000;

export function createFollowReadPart(state: PageState, parts: PageParts): FollowReadPart {
  const { panel } = state;
  let reader: Reader | undefined;
  const isOn = () => reader?.isOn() ?? false;
  // This exists before the reader does, so it gets a function that looks the reader up at each
  // call.
  const own = createOwnReading(state, isOn);
  let workId = '';
  onAccountChange(() => void own.look());
  onPageEvent('lmr-takes-changed', () => void own.look());

  // Can run twice at once, from prepare and from a tap. The reader is assigned only if there is
  // none after the wait, so both end up with the same one.
  async function load(): Promise<Reader> {
    if (!window.LmrFullPlayerFollow) {
      await loadScript(`${window.LMR_CONTENT_CONFIG!.contentScriptBase}player-follow-read.js`);
    }
    reader ??= window.LmrFullPlayerFollow!.create(state, parts, own);
    return reader;
  }

  async function begin(act: 'readAlong' | 'readAloud'): Promise<void> {
    // Holds back the end of the work while the reading loads. Failures are caught below, so that
    // the release after them is reached then, too.
    const letEnd = state.core.end.wait();
    try {
      const loaded = reader ?? (await within(PATIENCE_MS, load()));
      // The page may have been closed while the script was loading; the reading must not begin
      // behind it.
      if (state.isOpen) loaded[act]();
    } catch {
      state.onToast('跟读没打开，请重试');
      probe('follow-read.enter', { reason: 'no-api', key: 'no-api' });
    }
    letEnd();
  }

  return {
    // A failure stays silent here because nobody has asked for the reading yet. The reader remains
    // unset, so choosing it tries the load again.
    prepare: () => void load().catch(() => {}),
    readAlong: () => void begin('readAlong'),
    readAloud: () => void begin('readAloud'),
    hintPlace() {
      if (parts.viewport.isLandscapeViewport() || parts.viewport.isFakeLandscape()) return 'land';
      return panel.classList.contains('is-long-lyrics') ? 'long' : 'short';
    },
    onTrack(track) {
      const id = idOf(track);
      // A repeated report of the same work must not interrupt a reading that is under way.
      if (!id || id === workId) return;
      workId = id;
      reader?.giveWay();
      void own.look(id);
    },
    toggleMyRead: () => void own.toggle(() => reader?.giveWay()),

    isOn,
    isRecording: () => reader?.isRecording() ?? false,
    holdsTake: () => reader?.holdsTake() ?? false,
    // Until the reader is there, only the key for the user's own recording needs painting.
    sync: () => (reader ? reader.sync() : own.paint()),
    exit: () => reader?.exit(),
    pressPlay: () => reader?.pressPlay() ?? false,
    // Where the reader names no second to stand at, the words follow the sound.
    onTime: seconds => reader?.onTime(seconds) ?? seconds,
    onEnded: () => reader?.onEnded(),
    holdsPage: close => reader?.holdsPage(close) ?? false,
    hideQuestion: () => reader?.hideQuestion(),
  };
}
