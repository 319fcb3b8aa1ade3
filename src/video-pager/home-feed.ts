/** The video page of the home tab: cards in two columns, twenty at a time, in an order that a seed fixes. */
import type { CategoryPager } from '../home/category-pager';
import type { HomeState } from '../home/home-state';
import { buildSettings } from '../kernel/build-settings';
import { neededElement } from '../kernel/element';
import { html, toElement } from '../kernel/html';
import { flag, probe } from '../kernel/probe';
import { messageOf, sentenceOf } from '../kernel/request/message-of';
import { isOwnServer } from '../kernel/request/own-servers';
import { encodeFields } from '../kernel/request/request';
import { within } from '../kernel/request/within';
import { flagOf } from '../kernel/text/ragged';
import { toast } from '../kernel/toast';
import { FEED_FAILED, type HomeVideoShell, loadPager } from './pager-facade';
import { askVideos, isWide, type VideoFeedItem } from './video-records';

/**
 * Nothing in an answer is relied on. In take, a missing list counts as empty, a missing seed
 * leaves the one in use, and a missing offset is told to the probe as 0.
 */
interface FeedAnswer {
  items?: (VideoFeedItem | null)[];
  has_more?: boolean;
  seed?: number;
  offset?: number;
}

const ANSWER_MS = 12_000;
const RETRY_MS = 400;
const MORE_WITHIN_PX = 120;
const LARGEST_SEED = 2_147_483_646;
const DEFAULT_COVER = '/images/default-cover.jpg';

const columns = () => ['l', 'r'].map(side => neededElement(`home-video-col-${side}`));

/** In widths of a card, so that nothing has to be laid out to find the shorter column. */
const heightOf = (column: Element) =>
  [...column.children].reduce((sum, card) => sum + (card.matches('.is-land') ? 0.5625 : 1.33) + 0.2, 0);

/**
 * With a key, the cover script is asked first and the item's own address serves as the second try.
 * Without one, the address or the default cover is shown directly.
 */
function showCover(image: HTMLImageElement, { id, cover, cover_key, orient = '' }: VideoFeedItem): void {
  // The leading slash goes, because the fallback address below puts its own between origin and
  // key.
  const key = String(cover_key ?? '').replace(/^\//, '');
  const address = String(cover ?? '');
  const facts = { id, cover: address.slice(0, 160), orient };
  const tabs = window.LmrHomeDoor!.part<CategoryPager>('home.tabs')!;
  image.onload = () => {
    if (!image.naturalWidth) probe('video.cover', { reason: 'zero', key: `c0-${id}`, ...facts, nw: 0 });
  };
  image.onerror = () => {
    // The mark on the element allows a single second try. Without it, an address that itself
    // contains "video-cover.php" would be requested again after each failure.
    if (key && image.src.includes('video-cover.php') && !image.dataset['retried']) {
      image.dataset['retried'] = '1';
      image.src = address || `${buildSettings.publicOrigin}/${key}`;
      return probe('video.cover', {
        reason: 'retry-site',
        key: `cs-${id}`,
        id,
        ck: key.slice(0, 160),
        orient,
      });
    }
    const kind = {
      oss: flag(!isOwnServer(image.src)),
      def: flag(address.includes('default-cover.jpg')),
      mp4: flag(/\.mp4$/i.test(key)),
    };
    probe('video.cover', { reason: 'fail', key: `c-${id}`, ...facts, src: image.src.slice(0, 180), ...kind });
  };
  // Set after both handlers, so that neither outcome can be missed.
  image.src = key
    ? `${buildSettings.apiBase}/api/video-cover.php?k=${encodeURIComponent(key)}`
    : tabs.absMedia(address || DEFAULT_COVER);
}

function createFeed(state: HomeState): Omit<HomeVideoShell, 'init'> {
  // This object belongs to the shared home state, so a new start changes its fields and never
  // replaces it.
  const feed = state.videoState;
  // Timer of the second attempt, 0 when none is waiting. The scroll listener reads it too, and
  // asks for nothing while it is set.
  let retry = 0;
  const showLine = (name: 'loading' | 'empty' | 'retry', on: boolean) => {
    neededElement(`home-video-${name}`).hidden = !on;
  };

  function addCard(video: VideoFeedItem): void {
    const card = toElement(html`
      <button class="home-video-card${isWide(video) && ' is-land'}" type="button" data-work-id="${video.id}">
        <span class="home-video-cover">
          <img class="home-video-cover-img lmr-picture" alt="" loading="lazy">
          <span class="home-video-play-icon" aria-hidden="true">▶</span>
        </span>
        <span class="home-video-title">${video.title}</span>
      </button>`);
    showCover(card.querySelector('img')!, video);
    card.addEventListener('click', () => {
      probe('video.card', { reason: 'open', key: 'tap', id: video.id });
      // The position is looked up at the tap, so the pager also gets the videos that were loaded
      // after this card was made.
      window.LmrVideoPager!.open(feed.items, feed.items.indexOf(video), false);
    });
    const [left, right] = columns();
    // A tie goes to the left, so the first card lands there. With a wide card on the left (0.5625
    // + 0.2 = 0.7625) and an upright one on the right (1.33 + 0.2 = 1.53), the next goes left
    // again.
    (heightOf(right!) < heightOf(left!) ? right : left)!.append(card);
  }

  function startAnew(): void {
    // From 1 to LARGEST_SEED. Zero must not occur, since take reads a seed of 0 as none given.
    const seed = Math.floor(Math.random() * LARGEST_SEED) + 1;
    Object.assign(feed, { offset: 0, items: [], hasMore: true, seed });
    state.loaded.video = false;
    for (const column of columns()) column.replaceChildren();
    showLine('empty', false);
    showLine('retry', false);
    showLine('loading', true);
  }

  function take({ items, has_more, seed, offset = 0 }: FeedAnswer): void {
    const batch = Array.isArray(items) ? items : [];
    const videos = batch.filter((video): video is VideoFeedItem => Boolean(video?.id));
    feed.hasMore = flagOf(has_more);
    feed.seed = seed || feed.seed;
    // Counts what the server sent, not what can be shown. Of 20 entries with one null, 19 become
    // cards but the offset grows by 20, or the next request would overlap this one.
    feed.offset += batch.length;
    feed.items.push(...videos);
    videos.forEach(addCard);
    showLine('empty', feed.items.length === 0);
    // From here on the scroll listener may ask for more.
    state.loaded.video = true;
    const first = videos.slice(0, 3);
    probe('video.feed', {
      reason: batch.length ? 'ok' : 'empty',
      key: `off-${offset}`,
      empty: flag(!batch.length),
      n: batch.length,
      count: feed.offset,
      offset,
      seed: String(feed.seed),
      ids: first.map(({ id }) => id).join(','),
      covers: first.map(({ cover }) => String(cover ?? '').slice(0, 80)).join('|'),
      hasSp: videos.filter(video => !isWide(video)).length,
    });
  }

  async function load(reset: boolean, isRetry = false): Promise<void> {
    // One request at a time: while one runs, even a reset is dropped. Without a reset, nothing is
    // asked once the server has said that there is no more.
    if (feed.loading || !(reset || feed.hasMore)) return;
    clearTimeout(retry);
    retry = 0;
    if (reset) startAnew();
    // Read after the reset, so that a new start asks with its new seed and offset 0.
    const { offset, limit, seed } = feed;
    const url = `${state.ctx.api.replace(/\/content\/?$/, '')}/get-videos.php?${encodeFields({ offset, limit, seed })}`;
    feed.loading = true;
    try {
      take(await within(ANSWER_MS, askVideos<FeedAnswer>(url, FEED_FAILED)));
      // Ready for the first tap, which asks for the script again if it hasn't come.
      loadPager().catch(() => {});
    } catch (error) {
      if (!isRetry) {
        // The finally block still runs on this return and clears feed.loading, or the second
        // attempt would be turned away at the top. The loading line, if shown, stays through the
        // wait. A repeated reset draws another seed.
        retry = window.setTimeout(() => void load(reset, true), RETRY_MS);
        return;
      }
      const told = { empty: 1, n: 0, count: 0, offset, msg: messageOf(error).slice(0, 80), retry: 1 };
      probe('video.feed', { reason: 'fail', key: 'fail', ...told });
      // With cards on the page, the toast alone tells of the failure.
      showLine('retry', feed.items.length === 0);
      toast(sentenceOf(error, FEED_FAILED));
    } finally {
      feed.loading = false;
    }
    showLine('loading', false);
  }

  return {
    loadVideoFeed: reset => void load(reset),
    bindVideoScroll() {
      const page = neededElement('home-page-video');
      neededElement('home-video-retry').lastElementChild!.addEventListener('click', () => void load(true));
      page.addEventListener('scroll', () => {
        if (state.PAGE_IDS[state.activeIndex] !== 'video' || !state.loaded.video || retry) return;
        // In a page 2000 px high, seen through 800 px, loading starts from a scrollTop of 1080:
        // 1080 + 800 = 2000 - 120.
        if (page.scrollTop + page.clientHeight >= page.scrollHeight - MORE_WITHIN_PX) void load(false);
      });
    },
  };
}

/** Fills the facade that the home page has known from the start. */
export function installVideoFeed(state: HomeState): void {
  const shell = window.LmrHomeVideoShell;
  // The methods are copied into the object that is already handed out, so its holders get the
  // working ones without fetching it again. Its init stays as it was.
  if (shell) Object.assign(shell, createFeed(state)).bindVideoScroll();
}
