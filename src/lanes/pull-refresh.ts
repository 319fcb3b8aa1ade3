/*
 * Turns a pull at the top of a registered area into a call of that area's own refresh. Touch and
 * wheel both pick an area, make sure that nothing covers it or is scrolled, and feed one shared
 * distance to the ball. Letting go, or a pause of the wheel, glides the ball to its waiting place
 * and reloads, or glides it away. New gestures are ignored during a glide or a reload, because the
 * area and distance are still in use. Areas can register before `bind`, which creates the ball and
 * the listeners.
 */
import { clamp } from '../kernel/clamp';
import { openScreenThat } from '../kernel/history/covering-screens';
import { isNativeApp } from '../kernel/native-bridge';
import { oncePageParsed } from '../kernel/once-page-parsed';
import { probe } from '../kernel/probe';
import { createPullIndicator, type PullIndicator } from './pull-indicator';

export interface PullArea {
  id: string;
  /**
   * A function is called anew whenever the area is looked at, so the element may change between
   * gestures.
   */
  root: Element | null | (() => Element | null);
  active?(): boolean;
  refresh?(): unknown;
}

/** A pull down at the top of an area reloads that area, never the page. */
export interface PullRefresh {
  register(area: PullArea): void;
  unregister(id: string): void;
  /** Puts the indicator away; a reload under way ends by itself. */
  reset(): void;
}

declare global {
  interface Window {
    LmrPullRefresh?: PullRefresh;
  }
}

/** How far the ball follows the finger, and from where letting go reloads: shares of the screen's height. */
const longestPull = () => Math.round((innerHeight || 1) * 0.2);
/**
 * At a height of 800 the ball follows for up to 160 pixels, reloads from 40 and waits at 40.
 */
const triggerPull = () => Math.round((innerHeight || 1) * 0.05);
/** Where the ball waits during the reload. */
const restPull = () => Math.round(longestPull() * 0.25);

const DEAD_ZONE = 10;
const BOTTOM_ZONE = 70;
/**
 * A wheel has no moment of letting go, so a pause of this length stands for it.
 */
const WHEEL_IDLE_MS = 280;
/**
 * A reload that never settles would otherwise block every later pull.
 */
const REFRESH_LIMIT_MS = 8000;
const SKIP_PROBE_MS = 4000;
/**
 * Bounds the work at the start of a gesture; a scrolled list beyond this many elements goes
 * unnoticed.
 */
const MOST_LISTS = 500;
const LINE_PX = 16;
const LEAST_TOP = 8;

const rootOf = ({ root }: PullArea) => (typeof root === 'function' ? root() : root);
const isScrolled = (element: Element) => element.scrollTop > 1;

export function createPullRefresh(): PullRefresh & { bind(): void } {
  let areas: PullArea[] = [];
  let indicator: PullIndicator | undefined;
  let area: PullArea | undefined;
  let start = { x: 0, y: 0 };
  let distance = 0;
  let armed = false;
  let pulling = false;
  let refreshing = false;
  let skipReported = Number.NEGATIVE_INFINITY;
  let wheelTimer = 0;
  const via = isNativeApp() ? 'touch' : 'wheel';

  const isBusy = () => refreshing || Boolean(indicator?.isGliding());
  const named = (id: string) => areas.find(other => other.id === id);
  const show = () => indicator?.show(distance, topOf(area?.id));

  function rest(): void {
    armed = false;
    pulling = false;
    distance = 0;
    area = undefined;
    indicator?.hide();
  }

  // Active comments win wherever the event happened. Otherwise the area under the target comes
  // first, even one without `active`; failing that, the first that says it is active.
  function areaAt(target: Element | null): PullArea | undefined {
    const comments = named('comments');
    if (comments?.active?.()) return comments;
    const pages = areas.filter(({ id }) => id !== 'comments');
    const under = pages.find(page => page.active?.() !== false && rootOf(page)?.contains(target));
    return under ?? pages.find(page => page.active?.());
  }

  function isBlocked(): boolean {
    if (named('comments')?.active?.()) return false;
    const login = document.getElementById('loginModal');
    return (
      Boolean(openScreenThat('blocksPull')) ||
      document.documentElement.classList.contains('lmr-video-open') ||
      window.LmrOverlayStack!.isOpen() ||
      Boolean(
        login && login.getAttribute('aria-hidden') !== 'true' && getComputedStyle(login).display !== 'none',
      )
    );
  }

  // The area stays set here, since what follows the glide still needs it. A finger's distance has
  // no upper bound, so it is cut to the longest pull.
  function release(): void {
    armed = false;
    pulling = false;
    if (distance >= triggerPull()) {
      distance = Math.min(distance, longestPull());
      indicator?.glide('rest', topOf(area?.id), refresh);
    } else {
      indicator?.glide('away', topOf(area?.id), rest);
    }
  }

  function refresh(): void {
    const { id = '', refresh } = area ?? {};
    report('region', {
      scope: id,
      dy: restPull(),
      th: triggerPull(),
      key: id || 'ptr',
    });
    if (!refresh) return rest();
    refreshing = true;
    indicator?.spin();
    let ended = false;
    // Both the time limit and the reload end here, and only the first counts. A reload that
    // settles late must not end the next one.
    const end = () => {
      if (ended) return;
      ended = true;
      clearTimeout(limit);
      refreshing = false;
      rest();
    };
    const limit = setTimeout(end, REFRESH_LIMIT_MS);
    // The wrapper turns an error thrown at once into a rejection and accepts a refresh that
    // returns no promise.
    new Promise(resolve => resolve(refresh())).then(end, end);
  }

  function report(reason: string, fields: object): void {
    probe('lmr.ptr', { reason, via, atTop: 1, ...fields });
  }

  function onTouchStart(event: TouchEvent): void {
    if (isBusy()) return;
    armed = false;
    pulling = false;
    distance = 0;
    area = undefined;
    const touch = event.touches[0];
    const target = event.target as Element | null;
    if (!touch || touch.clientY > innerHeight - BOTTOM_ZONE || isBlocked()) return;
    const chosen = areaAt(target);
    if (!chosen) return;
    if (!isAtTop(target, rootOf(chosen))) {
      // The gesture is dropped either way; the interval only keeps the reports few.
      if (Date.now() - skipReported < SKIP_PROBE_MS) return;
      skipReported = Date.now();
      return report('skip', { scope: chosen.id, atTop: 0, key: 'notop' });
    }
    area = chosen;
    start = { x: touch.clientX, y: touch.clientY };
    armed = true;
  }

  function onTouchMove(event: TouchEvent): void {
    const touch = event.touches[0];
    if (!armed || !touch || isBusy()) return;
    const way = touch.clientY - start.y;
    const aside = Math.abs(touch.clientX - start.x);
    // A finger that pushes a strip sideways sinks a little.
    if (!pulling && aside >= DEAD_ZONE && aside > way) armed = false;
    // Once it is a pull it stays one, however far the finger then drifts aside.
    pulling ||= armed && way >= DEAD_ZONE;
    if (!pulling) return;
    // This turns negative when the finger goes back above its start. The ball then stays at 0, and
    // letting go sends it away.
    distance = way;
    if (event.cancelable) event.preventDefault();
    show();
  }

  function onTouchEnd(): void {
    if (armed && !isBusy()) release();
  }

  function onWheel(event: WheelEvent): void {
    // Ordinary scrolling down is the most frequent by far, and none of ours.
    if (event.deltaY >= 0 && distance <= 0) return;
    if (isBusy() || isBlocked()) return;
    const target = event.target as Element | null;
    const chosen = areaAt(target);
    if (!chosen) return;
    if (!isAtTop(target, rootOf(chosen))) {
      // The list was scrolled in the middle of a pull, so what had added up is dropped.
      if (armed) rest();
      return;
    }
    area = chosen;
    armed = true;
    pulling = true;
    // The wheel may count in pixels, lines or pages: -3 lines make a pull of 48 pixels.
    const unit = [1, LINE_PX, innerHeight][event.deltaMode] ?? 1;
    const way = -event.deltaY * unit;
    // Turns add up until the pause, and turning back takes away from the sum.
    distance = clamp(distance + way, 0, longestPull());
    if (way > 0 && event.cancelable) event.preventDefault();
    show();
    if (distance === 0) rest();
    clearTimeout(wheelTimer);
    wheelTimer = window.setTimeout(() => armed && !isBusy() && release(), WHEEL_IDLE_MS);
  }

  return {
    register(added) {
      if (!added?.id) return;
      // Registering an id again replaces the area and moves it to the end, behind the others when
      // several match.
      areas = [...areas.filter(({ id }) => id !== added.id), added];
    },
    unregister(id) {
      areas = areas.filter(other => other.id !== id);
    },
    reset() {
      // During a reload the area must stay until the reload ends. Otherwise `rest` also stops a
      // glide, so the reload that was to follow it never starts.
      if (refreshing) indicator?.hide();
      else rest();
    },
    bind() {
      indicator = createPullIndicator(longestPull, restPull);
      if (!isNativeApp()) {
        document.addEventListener('wheel', onWheel, { capture: true, passive: false });
        return;
      }
      const passive = { capture: true, passive: true };
      document.addEventListener('touchstart', onTouchStart, passive);
      // Only this touch listener cancels the browser's own scrolling, which a passive one could
      // not do.
      document.addEventListener('touchmove', onTouchMove, { capture: true, passive: false });
      document.addEventListener('touchend', onTouchEnd, passive);
      document.addEventListener('touchcancel', onTouchEnd, passive);
    },
  };
}

/** Nothing between the finger and the page is scrolled, nor any list inside the area. */
function isAtTop(target: Element | null, root: Element | null): boolean {
  if (Math.max(scrollY, document.documentElement.scrollTop, document.body.scrollTop) > 1) return false;
  // The way up from the finger stops at the area's root, so outer elements other than the page
  // itself don't count.
  for (let element = target; element && element !== document.body; element = element.parentElement) {
    if (isScrolled(element)) return false;
    if (element === root) break;
  }
  if (!root) return true;
  const lists = [root, ...[...root.getElementsByTagName('*')].slice(0, MOST_LISTS)];
  // Reading styles is left to elements that are scrolled. One with hidden overflow doesn't count
  // as a list, but the root counts whatever its overflow.
  return !lists.some(
    element =>
      isScrolled(element) &&
      (element === root || ['auto', 'scroll', 'overlay'].includes(getComputedStyle(element).overflowY)),
  );
}

/** Where the ball comes out: under the bar that stays above the area. */
function topOf(id = ''): number {
  const rect = (selector: string) => document.querySelector(selector)?.getBoundingClientRect();
  if (id === 'comments') {
    return Math.max(LEAST_TOP, rect('#full-comment-overlay #full-comment-header')?.bottom ?? 0);
  }
  if (id === 'moments' || id === 'profile') {
    // A panel whose top is at 40 puts the ball at 48; a missing one gives 8.
    return Math.max(LEAST_TOP, (rect(`#panel-${id}`)?.top ?? 0) + LEAST_TOP);
  }
  return Math.max(LEAST_TOP, rect('#home-category-nav')?.bottom ?? 0);
}

export function installPullRefresh(): void {
  // `bind` stays out of the public object, and waits for the parsed page because the ball is
  // appended to the body.
  const { bind, ...facade } = createPullRefresh();
  window.LmrPullRefresh = facade;
  oncePageParsed(bind);
}
