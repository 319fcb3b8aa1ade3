/** The day's animation. The shell draws it beneath the system splash, which is taken away to uncover it. */
import { nativePlugin, type SplashAnimation } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import { AWAITED_ANIMATION, bootPlugin, homeReady, NO_ANIMATION, type SplashFacts } from './splash-facts';

type Outcome = 'skip-home' | 'skip-shell' | 'catch' | 'abort-home' | 'on' | 'off';

/**
 * Without an answer the fields taken from it fall back to null, empty text or 0. keys lists the
 * fields the shell really sent.
 */
function report(reason: Outcome, answer: Partial<SplashAnimation> | null = null): void {
  probe('splash.gif', {
    reason,
    key: 'play',
    keys: Object.keys(answer ?? {}).join(','),
    n: answer?.splashGifN ?? null,
    on: answer?.splashGifOn ?? null,
    done: answer?.splashGifDone ?? null,
    err: String(answer?.splashGifOpenErr ?? ''),
    bundled: answer?.splashGifBundledN ?? null,
    disk: answer?.splashGifDiskN ?? null,
    ota: answer?.splashGifOtaN ?? null,
    open: answer?.splashGifOpen ?? null,
    assetN: answer?.splashGifAssetN ?? null,
    assetHead: String(answer?.splashGifAssetHead ?? '').slice(0, 80),
    pick: String(answer?.splashGifPick ?? ''),
    dl: answer?.splashGifDl ?? 0,
    home: homeReady() ? 1 : 0,
  });
}

/** Without a fade, so that the animation shows at once. */
function uncover(facts: SplashFacts): void {
  const splash = nativePlugin('Splash', 'hide');
  if (facts.uncoverN || !splash) return;
  // Noted before the call, so the splash is uncovered here once at most, even if hide rejects.
  facts.uncoverN = 1;
  splash.hide({ fadeMs: 0 }).catch(() => {});
}

/**
 * Asks the shell to play, at most once for the same facts. A hidden splash or a ready home page
 * skips it; both leave animationPlayN as it was.
 */
export async function playAnimation(facts: SplashFacts): Promise<void> {
  if (facts.hidden || facts.animationPlayN) return;
  if (homeReady()) {
    facts.animation = NO_ANIMATION;
    report('skip-home');
    return;
  }
  facts.animationPlayN = 1;
  facts.animation = AWAITED_ANIMATION;
  const boot = bootPlugin('playSplashGif');
  if (!boot) {
    report('skip-shell');
    facts.animation = NO_ANIMATION;
    return;
  }
  try {
    const answer = await boot.playSplashGif();
    facts.animation = answer ?? facts.animation;
    // Both may have changed during the await. The animation is then stopped again and the splash
    // is not uncovered for it.
    if (facts.hidden || homeReady()) {
      void stopAnimation(facts);
      report('abort-home', answer);
    } else if (answer?.splashGifOn === 1) {
      uncover(facts);
      report('on', answer);
    } else report('off', answer);
  } catch {
    facts.animation = NO_ANIMATION;
    report('catch');
  }
}

/**
 * An undefined answer, as from a shell without the call, means no animation. A null answer keeps
 * the known facts, but marks them done.
 */
export async function stopAnimation(facts: SplashFacts): Promise<void> {
  try {
    const answer = await bootPlugin('hideSplashGif')?.hideSplashGif();
    facts.animation =
      answer === undefined ? NO_ANIMATION : { ...(answer ?? facts.animation), splashGifDone: 1 };
  } catch {
    facts.animation = NO_ANIMATION;
  }
}

export async function pollAnimation(facts: SplashFacts): Promise<void> {
  try {
    const answer = await bootPlugin('getSplashGif')?.getSplashGif();
    if (answer === undefined) facts.animation = NO_ANIMATION;
    // While the shell still looks for an animation it tells of none.
    const isEarly = facts.animationPlayN && answer && answer.splashGifN < 1 && answer.splashGifDone !== 1;
    // Once play was asked for, a count of 0 with splashGifDone 0 is dropped and the earlier facts
    // stay; with splashGifDone 1 it is taken.
    if (answer && !isEarly) facts.animation = answer;
  } catch {
    facts.animation = NO_ANIMATION;
  }
}

/**
 * Tells whether the animation needs no more waiting. A count of -1 gives false and starts a poll,
 * whose answer counts at a later call; 0 gives true; 2 gives true only with splashGifDone 1.
 */
export function animationMayEnd(facts: SplashFacts): boolean {
  const { splashGifN, splashGifDone } = facts.animation;
  if (splashGifN < 0) void pollAnimation(facts);
  return splashGifN === 0 || (splashGifN > 0 && splashGifDone === 1);
}
