/** Sees to it that the work on the screen has all of its text: fetches what is missing, sends it, reads it back. */
import { isScreenOpen } from '../../kernel/player-phase';
import { flag, probe } from '../../kernel/probe';
import { idOf, sameWork, type WorkTrack } from '../../kernel/work';
import { currentCore } from '../../player-shell/core/current-core';
import { markSourcesReady } from '../lyrics/lyric-sources';
import { dropStaleFetch, wantsOther } from '../lyrics/wanted-work';
import { nativeCloudChromeId } from './immersive-chrome';
import {
  cuesBodyPyMissing,
  FIRST_CUES,
  type NativeLyricsPack,
  nativePlayerCuesPayload,
} from './lyrics-payload';
import { ask, fullPlayerApi, offers, readReport, usesNativeImmersiveChrome } from './screen-reads';
import { env } from './screen-state';
import { type PushOptions, pushNativePlayerQueue, pushNativePlayerUi } from './track-push';
import { currentPlayerTrack, hasTitlePinyin, isBlank, trackExpectsSrt } from './track-snapshot';
import { pinHeldGifVisual } from './visual-effects';

/** The road that led here, for the probes. */
type Phase = 'open' | 'skip' | 'prefetch';

/**
 * The fields a fetched work may fill in on the work being played.
 */
const TEXTS = [
  'srt',
  'yuanwen',
  'yiwen',
  'zhuyintxt',
  'biaotizhuyin',
  'dynasty_pinyin',
  'full_title',
  'yinduiyi',
] as const;

/** The work whose untimed rows were shown ahead of its fetch. */
let lyricsPaintId = '';

/** How the rest of the app tells the screen that the work or its text has changed. */
export async function updateNativePlayerUi(
  track: WorkTrack | null,
  options: PushOptions = {},
): Promise<void> {
  if (!track) return;
  // Started first but awaited last: the lyrics, the queue and the page's notice needn't wait for
  // the bridge.
  const pushing = pushNativePlayerUi(track, options);
  if (!options.forceRepush) void ensureNativePlayerLyrics(track, 'skip');
  if (isScreenOpen()) {
    void pushNativePlayerQueue();
    fullPlayerApi()?.notifyTrack(track);
  }
  await pushing;
}

/**
 * Decides whether a fetch can be spared. Two rows without `zhuyintxt` are not complete, since the
 * second may be a line that lacks its pinyin. Where the body rows have no pinyin, both `zhuyintxt`
 * and `yuanwen` must be there.
 */
function isComplete(track: WorkTrack, pack: NativeLyricsPack): boolean {
  const lacksPinyin = isBlank(track.zhuyintxt);
  if (!pack.cues.length || track._lmrLyricsHead) return false;
  if (lacksPinyin && (trackExpectsSrt(track) || hasTitlePinyin(track) || pack.cues.length > 1)) return false;
  return !(cuesBodyPyMissing(pack) && (lacksPinyin || isBlank(track.yuanwen)));
}

export async function ensureNativePlayerLyrics(given: WorkTrack, phase: Phase): Promise<void> {
  // The work being played goes before the one handed in, which may be out of date by now.
  const track = currentPlayerTrack() ?? given;
  const id = idOf(track);
  if (!id) return;
  // Without a screen nothing is sent or asked for; the web player only needs to hear that the text is whole.
  if (!offers('updateTrack')) return noteSources(track, track._lmrLyricsLoaded === true);
  const isAsked = env.lyricsFetchId === id;
  // One fetch per work in a row: while it runs, a second call does nothing, as the end of the
  // fetch sends the text. After it, the call only sends and checks what is there.
  if (isAsked) return env.lyricsFetchWait ? undefined : settleNativeLyricsAccept(track, phase, true);
  const pack = nativePlayerCuesPayload(track);
  if (pack.timed && isComplete(track, pack)) return settleNativeLyricsAccept(track, phase, true);
  // Untimed rows are shown at once, but still fetched for, as timed ones may come. The remembered
  // id keeps repeated calls from showing them again ahead of the fetch.
  if (!pack.timed && pack.cues.length && isScreenOpen() && lyricsPaintId !== id) {
    lyricsPaintId = id;
    void settleNativeLyricsAccept(track, phase, true);
  }
  await fetchLyrics(track, phase, id);
}

async function fetchLyrics(asked: WorkTrack, phase: Phase, id: string): Promise<void> {
  env.lyricsFetchId = id;
  env.lyricsFetchWait = true;
  let track = asked;
  let fetchOk = true;
  try {
    const work = await window.LmrFillTrackLyrics!.fetchWork(id);
    // Read again after the wait, since the player may have moved on. The merge then refuses a work
    // that doesn't match.
    track = currentPlayerTrack() ?? asked;
    if (work && mergeWorkLyricsIntoTrack(track, work)) pushFirstRows(track);
  } catch {
    fetchOk = false;
    probe('play.open.cues', { reason: 'fetch', http: 0, key: `fetch-${id}` });
  }
  // Runs after a failure too, or the waiting flag would stay set and later calls for this work
  // would return without doing anything.
  await finishNativeLyricsFetch(track, phase, id, fetchOk);
}

function mergeWorkLyricsIntoTrack(track: WorkTrack, work: WorkTrack): boolean {
  if (!sameWork(track, work)) {
    probe('play.open.cues', { reason: 'id-miss', persist: false, key: 'hold-pack' });
    return false;
  }
  // Compared before the fields are copied; afterwards the difference would be gone. Only these two
  // texts count as news, though the others are copied as well.
  const isNews = track.srt !== work.srt || track.yuanwen !== work.yuanwen;
  // An empty field never overwrites: if the track has an `srt` and the fetched work brings '', the
  // track keeps its own.
  const given = TEXTS.filter(field => (work[field] ?? '') !== '');
  Object.assign(track, Object.fromEntries(given.map(field => [field, work[field]])));
  return isNews;
}

/** A long text shows its beginning while the rest is laid out. */
function pushFirstRows(track: WorkTrack): void {
  if (isOwed(track)) return;
  const lyricsPack = nativePlayerCuesPayload(track, FIRST_CUES);
  // A text that fits into the first rows isn't sent here, because the settling after the fetch
  // sends it whole anyway.
  if (!lyricsPack.full) void pushNativePlayerUi(track, { lyricsPack });
}

function noteSources(track: WorkTrack, fetchOk: boolean): void {
  if (markSourcesReady(track, fetchOk) && isScreenOpen()) fullPlayerApi()?.syncUi();
}

export async function finishNativeLyricsFetch(
  track: WorkTrack,
  phase: Phase,
  wantId: string,
  fetchOk: boolean,
): Promise<void> {
  if (!offers('updateTrack')) return noteSources(track, fetchOk);
  // If work B was asked for while A was still loading, A's late end must not clear the flag that
  // now belongs to B.
  if (env.lyricsFetchId === wantId) env.lyricsFetchWait = false;
  if (dropStaleFetch(currentCore(), { currentPlayerTrack, pinHeldGifVisual }, track, wantId)) return;
  // Once the sources are ready the earlier verdict stands, so a later failed fetch doesn't turn it
  // into a failure.
  if (track.lyricSourcesReady !== 1) track.lyricFetchOk = flag(fetchOk || track._lmrLyricsLoaded);
  noteSources(track, fetchOk);
  await settleNativeLyricsAccept(track, phase, track.lyricFetchOk === 1);
}

/** During a cut, or for a work that is no longer wanted, the end of the cut sends the lyrics. */
function isOwed(track: WorkTrack): boolean {
  const core = currentCore();
  if (!core || !(core._cutPending || wantsOther(core, idOf(track)))) return false;
  core.oweLyrics();
  return true;
}

async function settleNativeLyricsAccept(given: WorkTrack, phase: Phase, fetchOk: boolean): Promise<void> {
  const track = currentPlayerTrack() ?? given;
  if (isOwed(track)) return;
  const pack = nativePlayerCuesPayload(track);
  // An empty pack is sent too once the sources are ready: then it is the final answer, not a gap.
  if (pack.cues.length || pack.hasPinyin || pack.hasTrans || track.lyricSourcesReady === 1) {
    await pushNativePlayerUi(track, { lyricsPack: pack });
    if (isScreenOpen()) await verifyNativeLyricsDrawn(track, phase, pack);
  } else if (trackExpectsSrt(track)) {
    // Tells three cases apart: the fetch failed, it brought no `srt`, or there is an `srt` that
    // gave no rows.
    const unread = isBlank(track.srt) ? 'srt-missing' : 'srt-unparsed';
    reportNativeLyricsAccept(track, phase, pack, { fetchOk, reason: fetchOk ? unread : 'fetch-fail' });
  }
}

async function verifyNativeLyricsDrawn(
  track: WorkTrack,
  phase: Phase,
  pack: NativeLyricsPack,
): Promise<void> {
  if (usesNativeImmersiveChrome()) return fullPlayerApi()?.syncUi();
  // A failed question becomes an empty report, so this check can't make the sending of lyrics
  // fail.
  const state = readReport((await ask('getLyricsState').catch(() => null)) ?? {});
  // The screen may have closed while it was asked, and rows that aren't showing can't be judged.
  if (!isScreenOpen() || !state.on('showing')) return;
  if (nativeCloudChromeId() === 'short') env.checks?.settleNativeChromeAccept(idOf(track), pack, state);
  // Twelve rows sent and none drawn is reported below; none sent and none drawn is as it should
  // be.
  if (state.n('drawn') > 0 || !pack.cues.length) return;
  const facts = { reason: 'java-empty', fetchOk: true, javaCues: state.n('count'), javaDrawn: 0 };
  reportNativeLyricsAccept(track, phase, pack, facts);
}

function reportNativeLyricsAccept(
  track: WorkTrack,
  phase: Phase,
  pack: NativeLyricsPack,
  outcome: object,
): void {
  const name = `native-lyrics.${phase}`;
  probe(name, {
    probe: name,
    trackId: idOf(track),
    srtLen: track.srt?.length ?? 0,
    hasSrt: Boolean(track.has_srt),
    timed: pack.timed,
    cuesLen: pack.cues.length,
    pushed: pack.cues.length > 0,
    fetchWait: env.lyricsFetchWait,
    phase,
    panel: Boolean(window.LmrLyricsPanel),
    bodyPyGap: flag(cuesBodyPyMissing(pack)),
    zhuyinLen: track.zhuyintxt?.length ?? 0,
    yuanLen: track.yuanwen?.length ?? 0,
    align0: pack.cues[0]?.align ?? '',
    align1: pack.cues[1]?.align ?? '',
    ...outcome,
  });
}
