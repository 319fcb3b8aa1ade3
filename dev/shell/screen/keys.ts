/*
 * Works out from the model how each key of the player looks and which hint is shown. Neither
 * function keeps state, so both can be asked again after any change. Most keys depend on three
 * conditions: `bare` strips the screen down, `random` leaves a smaller set of keys, and `full`
 * holds when neither does.
 */
import { layoutOf, lookOf, type Model } from './model';
import { badgeText } from './reports';

export interface KeyLook {
  /**
   * Left open in type so that a condition such as `full && track?.hasTrans` can stand here as it
   * is, without being made a boolean.
   */
  shown: unknown;
  on?: boolean;
  icon?: string;
  label?: string;
  /** A count or a word beside the icon. */
  note?: string;
  disabled?: boolean;
}

/**
 * A mode that isn't listed gets the list icon.
 */
const LOOP_ICONS: Record<string, string> = { single: 'loop-one', once: 'loop-once', keep: 'loop-keep' };

/** What each key shows, by its name. */
export function keyLooks(model: Model, playing: boolean): Record<string, KeyLook> {
  const { track, actions, fx, loop, sleep, locked } = model;
  const { chrome } = lookOf(model);
  const [immersive, random] = [chrome === 'immersive', chrome === 'random'];
  /** Only the words, and the keys to turn and to lock. */
  const bare = immersive && layoutOf(model) !== 'short';
  // The immersive look with the short layout isn't bare and so counts as full; `download`
  // therefore excludes immersive by itself.
  const full = !bare && !random;
  // A missing flag counts as false, which keeps `on` a boolean for these two keys.
  const { followRead, favorited = false, liked = false } = actions;
  // One key ends both kinds of reading, so its words follow the kind that is running.
  const exit = actions.followAloud ? '关闭朗读' : '关闭跟读';
  return {
    close: { shown: !bare },
    search: { shown: full },
    mode: { shown: full },
    translation: { shown: full && track?.hasTrans, on: model.translation },
    pinyin: { shown: full && track?.hasPinyin, on: model.pinyin },
    like: { shown: !bare, on: liked, icon: liked ? 'like-on' : 'like', note: badgeText(actions.likeN) },
    favorite: {
      shown: !bare,
      on: favorited,
      icon: favorited ? 'heart-on' : 'heart',
      note: badgeText(actions.favN),
    },
    tingdan: { shown: full },
    comments: { shown: full, note: badgeText(actions.commentCount) },
    share: { shown: full },
    loop: { shown: full, icon: LOOP_ICONS[loop.mode] ?? 'loop-list', label: `循环：${loop.label}` },
    lyricPrev: { shown: full && track?.timed },
    lyricNext: { shown: full && track?.timed },
    prev: { shown: !bare, disabled: followRead },
    next: { shown: !bare, disabled: followRead },
    play: {
      shown: !locked,
      icon: actions.followRec ? 'mic' : playing ? 'pause' : 'play',
      label: playing ? '暂停' : '播放',
    },
    queue: { shown: full },
    rotate: { shown: bare && !locked, on: model.rotated },
    lock: {
      shown: bare && model.lockShown,
      icon: locked ? 'lock' : 'unlock',
      label: locked ? '解锁' : '锁定',
    },
    sleep: { shown: full && !followRead, note: sleep.label },
    followOff: { shown: followRead && !locked, label: exit, note: exit },
    randomPick: { shown: random, note: actions.pickLabel || '随机' },
    download: {
      shown: full && !immersive,
      on: Boolean(actions.downloaded),
      icon: actions.downloaded ? 'check' : 'download',
    },
    effect: {
      shown: fx.hasEffect && !bare,
      on: Boolean(fx.effectOn),
      icon: fx.effectOn ? 'star-on' : 'star',
    },
    audio: { shown: fx.hasAudio && !bare, on: Boolean(fx.audioOn), icon: fx.audioOn ? 'volume' : 'mute' },
    myRead: {
      shown: full && (actions.myRead || actions.followCount),
      icon: actions.myReadPlaying ? 'pause' : 'mic',
      note: badgeText(actions.followCount),
    },
    study: { shown: full && actions.study },
  };
}

/**
 * The order of the checks matters. Outside follow reading only the note on missing subtitles can
 * appear. Reading aloud comes next and ignores `playing`, as it has no part to listen to. After
 * that a pause outranks `playing`: with `followPause` and `followRec` set the user is told that
 * recording runs, with `followPause` alone just to repeat, and without a pause `playing` chooses
 * between listening and pressing play.
 */
export function hintOf({ actions, track }: Model, playing: boolean): string {
  const { followRead, followAloud, followPause, followRec } = actions;
  if (!followRead) return track?.noSrtHint ? '无字幕，请手动滚屏' : '';
  if (followAloud) return followPause ? '正在录音，请朗读' : '请点击播放，开始朗读';
  if (followPause) return followRec ? '正在录音，请跟读' : '请跟读';
  return playing ? '请听示范' : '请点击播放，开始跟读';
}
