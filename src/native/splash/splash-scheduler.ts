/** Looks ten times a second whether the home page is laid out, and gives up in the end. */
import { readText, removeStored } from '../../kernel/storage/storage';
import { RELOADED_KEY, UPDATED_KEY } from '../../kernel/storage/stored-keys';
import { throwLater } from '../../kernel/throw-later';
import { pollAnimation } from './splash-animation';
import { homeReady, NO_ANIMATION, type SplashFacts } from './splash-facts';
import { activeTab, reportSettled, reportWait } from './splash-reports';

const TICK_MS = 100;
/** 12 s for a home page that isn't laid out. Where not even this script runs, `hold-splash.ts` ends the splash. */
const LAST_TICK = 120;
const REPORTED_TICKS = [20, 60];

/** Reloads onto a new bundle, and those after signing in or out, show no splash. */
const RELOAD_MARKS = { [UPDATED_KEY]: 'ota-refresh', [RELOADED_KEY]: 'inapp-refresh' } as const;

export interface SplashActions {
  show(): void;
  reveal(): void;
  hide(): void;
}

function takeReloadMark() {
  const marks = Object.keys(RELOAD_MARKS) as (keyof typeof RELOAD_MARKS)[];
  const found = marks.find(key => readText(key, '', 'session') === '1');
  for (const key of marks) removeStored(key, 'session');
  return found && RELOAD_MARKS[found];
}

export function watchUntilHomeShows(facts: SplashFacts, { show, reveal, hide }: SplashActions): void {
  const reload = takeReloadMark();
  if (reload) {
    window.__lmrSplashSkipShow = 1;
    facts.hideFrom = reload;
    facts.animation = NO_ANIMATION;
  } else show();
  // The reports name the installed shell.
  void window.LmrNativeApk?.getInstalledAppInfo();

  /** True once somebody else sees to the end of the splash. */
  function isSettled(): boolean {
    if (facts.hidden) return true;
    const tab = activeTab();
    if (tab && tab !== 'home') {
      reveal();
      return true;
    }
    void pollAnimation(facts);
    if (homeReady()) reveal();
    return facts.hidden;
  }

  function giveUp(origin: 'timeout' | 'home'): void {
    facts.hideFrom = origin;
    hide();
    void reportSettled(facts, reload ? 'skip-refresh' : origin);
  }

  function look(tries: number): void {
    try {
      if (isSettled()) return;
      if (REPORTED_TICKS.includes(tries)) reportWait(facts, tries);
    } catch (error) {
      throwLater(error);
      giveUp('home');
      return;
    }
    if (tries === LAST_TICK) giveUp('timeout');
    else setTimeout(look, TICK_MS, tries + 1);
  }
  look(1);
}
