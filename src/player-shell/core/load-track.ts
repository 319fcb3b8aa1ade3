import { probe } from '../../kernel/probe';
import { messageOf } from '../../kernel/request/message-of';
import { idOf, type WorkTrack } from '../../kernel/work';
import { isUnsignedYpUrl, toNativeEngineUrl } from './address/play-address';
import { isNativeEngineFlagOn } from './engine-flag';
import { heldBy, shareOf, takeOf } from './held-track';
import { loadElement, stripHtmlAudio } from './html-engine';
import { noteFailedStart, noteRecordingPlayed } from './play-probes';
import type { PlayerCore } from './player-core';
import type { LoadOptions, LoadRun } from './player-types';
import { goOn, NOT_BY_ITSELF, OVER_MS, silence, wantSound } from './transport';

const PLUGIN_WAIT_MS = 1200;

/**
 * The one road from a track to sound. Goes on with what the engine holds, switches from another work,
 * or asks for an address and starts one engine with it.
 */
export async function load(
  core: PlayerCore,
  track: WorkTrack | null,
  options: LoadOptions = {},
): Promise<boolean> {
  if (!track || !(idOf(track) || track.playback_url)) return unload(core);

  const asked = core._wantOpen ? core._loadWantId : '';
  const before = asked || core._nativeTrackId || core._htmlTrackId || idOf(core.track);
  const another = Boolean(before && idOf(track) && before !== idOf(track));
  chooseSource(core, track, another);
  if (another && !options._cutDone) {
    core.dueStart = null;
    return core.engine.openCut(track, options);
  }
  if (!options.force && heldBy(core, track) !== 'no') return resume(core, track, options);
  return loadAnew(core, track, options);
}

function unload(core: PlayerCore): boolean {
  // A load whose address is still on its way must not bring the work back.
  core._loadToken++;
  core.inFlight = 0;
  core.track = null;
  // The next work may come to wait there.
  core._wantPlaying = false;
  if (core._usingNative) core.engine.leave();
  // An engine that is left tells nothing more, and its keys would go on showing a sound.
  void silence(core);
  stripHtmlAudio(core.audio);
  core.emit('trackchange', null);
  return false;
}

/** In a list of the user's own recordings the source stays; elsewhere each track brings its own. */
function chooseSource(core: PlayerCore, track: WorkTrack, another: boolean): void {
  const share = shareOf(track);
  const orphan = core.playbackSource === 'square' && !share;
  if (core._queueFromMyRead && another && track.take_id) core.playbackSource = 'myRead';
  if (core._queueFromMyRead && !orphan) return;
  if (another || orphan || share !== core._squareShareId) core.playbackSource = share ? 'square' : 'work';
}

async function resume(core: PlayerCore, track: WorkTrack, { autoplay }: LoadOptions): Promise<boolean> {
  core.track = track;
  core.emit('trackchange', track);
  if (autoplay === false) return true;
  return goOn(core, { otherwise: NOT_BY_ITSELF });
}

async function loadAnew(core: PlayerCore, track: WorkTrack, options: LoadOptions): Promise<boolean> {
  const run: LoadRun = {
    track,
    token: ++core._loadToken,
    from: 0,
    mark: { t0: Date.now(), auth: 0, prep: 0, play: 0, native: 0 },
  };
  const due = core.dueStart?.track === track ? core.dueStart.from : 0;
  const from = options.from ?? due;
  core.dueStart = { track, from };
  core.track = track;
  core.inFlight = run.token;
  core._lastLoadMark = { token: run.token, trackId: idOf(track), mark: run.mark };
  track._authRetry = 0;
  if (options.autoplay !== false) wantSound(core);
  core.emit('trackchange', track);

  const overtaken = () => core._loadToken !== run.token;
  const isNewest = core.wishes.watch();
  let outcome = false;
  try {
    const address = options.address ?? core.failure.address(track);
    const [url, second] = await Promise.all([address, from]).finally(() => {
      // The page may have slept meanwhile. A failure, too, would begin again with the connection.
      if (!overtaken() && isNewest() && Date.now() - run.mark.t0 > OVER_MS) core._wantPlaying = false;
    });
    outcome = await playResolved(core, { ...run, from: second }, url);
  } catch (error) {
    run.mark.auth ||= Date.now() - run.mark.t0;
    run.mark.authBag = track._authBag;
    if (overtaken()) return false;
    core.failure.noAddress(run, error);
  }
  if (overtaken()) return false;
  core.inFlight = 0;
  if (!outcome) noteFailedStart(track, run.mark);
  return outcome;
}

async function playResolved(core: PlayerCore, run: LoadRun, url: string): Promise<boolean> {
  const { track, mark } = run;
  const overtaken = () => core._loadToken !== run.token;
  mark.auth = Date.now() - mark.t0;
  if (overtaken()) return false;
  mark.authBag = track._authBag;
  if (track._authRetry) mark.authRetry = track._authRetry;
  if (!url || isUnsignedYpUrl(url)) return core.failure.unusable(url);

  noteSource(core, track, url);
  if (isNativeEngineFlagOn() && !core._nativePlug() && toNativeEngineUrl(url)) {
    const asked = Date.now();
    if (await core.engine.waitForPlug(PLUGIN_WAIT_MS)) mark.nativeWait = Date.now() - asked;
    if (overtaken()) return false;
  }
  if (idOf(track) === core._htmlFallbackFor || !core.engine.canUse(url)) return loadElement(core, run, url);
  mark.native = 1;
  try {
    return await core.engine.load(run, url);
  } catch (error) {
    if (overtaken() || messageOf(error).includes('已切换作品')) return false;
    return core.failure.engineRefused(run, url, error);
  }
}

/** What the address was asked for, so that a press knows whether it may go on with it. */
function noteSource(core: PlayerCore, track: WorkTrack, url: string): void {
  const source = core.playbackSource;
  core._playUrlKind = source;
  core._squareShareId = shareOf(track);
  core._heldTakeId = source === 'myRead' ? takeOf(core, track) : 0;
  if (source === 'work') {
    const key = `${idOf(track)}:model-ready`;
    const native = core._usingNative ? 1 : 0;
    probe('follow-read.model-ready', { reason: 'ok', urlKind: 'get_audio', gen: 0, native, key });
  }
  noteRecordingPlayed(core, track, url);
}
