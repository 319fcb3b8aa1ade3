import { requestJson } from '../../kernel/request';
import type { WorkId, WorkTrack } from '../../kernel/work';
import type { JsonRequest } from '../../native/user-bootstrap';
import type { PageState } from './page-state';

export interface PageFetch {
  /** A path on the server. Rejects with a text that can be shown. */
  apiFetch<T>(path: string, request?: JsonRequest): Promise<T | null>;
  /** An endpoint of the content, with its query. */
  contentFetch<T>(query: string): Promise<T>;
  currentTrack(): WorkTrack | null;
  /** 0 for none. */
  currentTrackId(): WorkId;
}

export function createPageFetch({ core }: PageState): PageFetch {
  return {
    apiFetch: (path, request) => window.LumoraNativeApp!.fetchJson(path, request),
    contentFetch: query => requestJson(`${window.LMR_CONTENT_CONFIG!.contentApiBase}/${query}`),
    currentTrack: () => core.getState().track,
    currentTrackId: () => core.getState().track?.id || 0,
  };
}
