/** The play information of each video is asked for once, in its upright and in its landscape form. */
import { createSharedRuns } from '../kernel/request/shared-runs';
import { within } from '../kernel/request/within';
import type { WorkId } from '../kernel/work';
import { apiRoot, askVideos, type VideoPlayInfo } from './video-records';

export const UNPLAYABLE = '无法播放';
/** The pager is locked while it waits. */
const ANSWER_MS = 10_000;

const keyOf = (id: WorkId, land: boolean) => `${id}|${land ? 1 : 0}`;

export function createPlayInfos() {
  let cache = new Map<string, VideoPlayInfo>();
  let once = createSharedRuns<VideoPlayInfo>();

  const known = (id: WorkId, land = false) => cache.get(keyOf(id, land));

  return {
    known,
    async fetchPlay(id: WorkId, land: boolean): Promise<VideoPlayInfo> {
      const [key, into] = [keyOf(id, land), cache];
      const url = `${apiRoot()}/api/get-video.php?id=${encodeURIComponent(id)}${land ? '&land=1' : ''}`;
      const ask = async () => {
        const info = await within(ANSWER_MS, askVideos<VideoPlayInfo>(url, UNPLAYABLE));
        if (!info.playback_url) throw new Error(UNPLAYABLE);
        into.set(key, info);
        return info;
      };
      return known(id, land) ?? once(key, ask);
    },
    update(id: WorkId, news: Partial<VideoPlayInfo>): void {
      for (const land of [false, true]) Object.assign(known(id, land) ?? {}, news);
    },
    forget(id: WorkId): void {
      for (const land of [false, true]) cache.delete(keyOf(id, land));
    },
    /** They say what the viewer likes. Answers that are under way go into the cache that is thrown away. */
    forgetAll(): void {
      cache = new Map();
      once = createSharedRuns();
    },
  };
}
