import type { HomeContext } from '../content/home-context';
import type { PartRegistry } from '../kernel/part-registry';
import type { WorkId, WorkTrack } from '../kernel/work';
import type { VideoFeedItem } from '../video-pager/video-records';
import type { AncientBooks } from './ancient-books';
import type { CatalogPanel } from './catalog-panel';
import type { CategoryPager } from './category-pager';
import type { DirectoryPages } from './directory-pages';
import type { EntityStrips } from './entity-strips';
import type { FirstScreen } from './first-screen';
import type { ForYou } from './for-you';
import type { PageLoads } from './page-load-order';
import type { RecommendFeed } from './recommend-feed';
import type { FeedState } from './recommend-run';
import type { Slideshow } from './slideshow';
import type { WorkGrid } from './work-grid';

/** The pages of the home tab, left to right; the videos are for signed-in users. */
export const PAGES = [
  'recommend',
  'video',
  'genre',
  'author',
  'collection',
  'type',
  'ancient',
  'tingdan',
] as const;
export type PageId = (typeof PAGES)[number];

/** A slide that shows a member's moment about a work. */
export interface MomentSlide {
  kind: 'moment';
  moment_id?: WorkId;
  id?: WorkId;
  work_id?: WorkId;
  title?: string;
  rec_text?: string;
  cover_url?: string;
}

type WorkSlide = WorkTrack & { kind?: undefined };
export type Slide = MomentSlide | WorkSlide;
export const isWork = (slide: Slide): slide is WorkSlide => slide.kind !== 'moment';

/** What the parts of the home page share, the video feed among them. */
export interface HomeState {
  ctx: HomeContext;
  PAGE_IDS: PageId[];
  activeIndex: number;
  /** Pages whose content is there. */
  loaded: Partial<Record<PageId, boolean>>;
  recommendState: FeedState;
  slideshowItems: Slide[];
  videoState: {
    offset: number;
    loading: boolean;
    items: VideoFeedItem[];
    hasMore: boolean;
    limit: number;
    seed: number;
  };
}

export const startingFeed = (): FeedState => ({
  page: 0,
  loading: false,
  items: [],
  mode: '',
  seed: '',
  pool: 'recent',
  openId: '',
  hasMore: true,
  perPage: 12,
});

export function startingState(ctx: HomeContext): HomeState {
  return {
    ctx,
    PAGE_IDS: PAGES.filter(page => page !== 'video'),
    activeIndex: 0,
    loaded: {},
    recommendState: startingFeed(),
    slideshowItems: [],
    videoState: { offset: 0, loading: false, items: [], hasMore: true, limit: 20, seed: 0 },
  };
}

/** The parts of the home page. They look each other up when they are called. */
export interface Home {
  state: HomeState;
  tabs: CategoryPager;
  firstScreen: FirstScreen;
  grid: WorkGrid;
  slideshow: Slideshow;
  feed: RecommendFeed;
  strips: EntityStrips;
  forYou: ForYou;
  guji: AncientBooks;
  catalog: CatalogPanel;
  grids: DirectoryPages;
  dirs: PageLoads;
}

declare global {
  interface Window {
    LmrHomeShellState?: HomeState;
    /** Parts of the home page for other rooms, "home.…". */
    LmrHomeDoor?: PartRegistry;
  }
}
