import type { WorkId, WorkTrack } from '../kernel/work';
import type { PlayEntries } from '../player-shell/entries/play-entries';

/** What the home page may ask of the app around it. */
export interface HomeContext extends Pick<PlayEntries, 'prefetchWork' | 'playQueue'> {
  /** Bases of the content endpoints and of the library's, without an ending slash. */
  api: string;
  libraryApi: string;
  toast(message: string): void;
  /** Plays one work, and goes on with others like it. */
  playWork(track: WorkTrack): Promise<boolean> | undefined;
  openPlaylist(id: WorkId): void;
  openLibrary(): void;
}
