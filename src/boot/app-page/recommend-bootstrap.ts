import type { Slide } from '../../home/home-state';
import type { WorkTrack } from '../../kernel/work';

/** The beginning of the home feed, on pages that the server makes. */
export interface RecommendBootstrap {
  seed: string;
  mode: string;
  items: WorkTrack[];
  slideshow: Slide[];
  pageSize: number;
}

declare global {
  interface Window {
    LMR_RECOMMEND_BOOTSTRAP?: RecommendBootstrap;
  }
}

export function publishRecommendBootstrap(): void {
  window.LMR_RECOMMEND_BOOTSTRAP ??= { seed: '', mode: 'recent', items: [], slideshow: [], pageSize: 18 };
}
