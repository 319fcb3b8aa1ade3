/** What the pieces of the player's page share: one record of what is, one table of what each can do. */
import type { WorkTrack } from '../../kernel/work';
import type { PlayerCore } from '../core/player-core';
import type { FollowReadPart } from '../follow-read/follow-read-part';
import type { LyricsPanel } from '../lyrics-panel/lyrics-panel';
import type { MiniBar } from '../mini/mini-player-bar';
import type { PlayerModeController } from '../mode/mode-controller';
import type { ModeSheet } from '../mode/mode-sheet';
import type { PlayerShellHost } from '../player-shell';
import type { PageSheet } from '../sheets/over-player';
import type { CommentsPart, StudyPart } from '../sheets/sheet-keys';
import type { SleepTimer } from '../sheets/sleep-timer';
import type { CoverLyricsSync } from './cover-lyrics-sync';
import type { LyricLayout } from './lyric-layout';
import type { MainPlay } from './main-play';
import type { OpenClose } from './open-close';
import type { PageElements } from './page-elements';
import type { Viewport } from './page-gates';
import type { PageSync } from './page-sync';
import type { TitleSearch } from './title-search';
import type { VinylStage } from './vinyl-stage';

export interface PageOptions extends Pick<PlayerShellHost, 'onToast' | 'onPlayQueue' | 'onNeedLogin'> {
  core: PlayerCore;
  miniBar: MiniBar;
  sleepTimer: SleepTimer;
  images: Record<string, string>;
  /** Runs when the user has left the page, not when another screen took over. */
  onClose(): void;
}

export interface PageState extends PageOptions {
  readonly panel: HTMLElement;
  readonly els: PageElements;
  lyrics: LyricsPanel;
  vinyl: VinylStage;
  modeRegistry: PlayerModeController;
  modeSheet: ModeSheet;

  isOpen: boolean;
  /** The second that the lyrics follow. Reading along holds it while the reader speaks. */
  lastTime: number;
  lyricMode: LyricLayout;
  hasLyricsTrack: boolean;
  /** A finger holds the seek bar: on which work it came down, and how to let that end. */
  seeking: { track: WorkTrack | null; letEnd(): void } | null;
}

export interface PageParts {
  viewport: Viewport;
  view: PageSync;
  content: CoverLyricsSync;
  layer: OpenClose;
  comments: CommentsPart;
  follow: FollowReadPart;
  study: StudyPart;
  share: PageSheet;
  playlist: PageSheet;
  search: TitleSearch;
  playKey: MainPlay;
}
