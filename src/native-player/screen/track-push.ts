/** Sends the work, its cover, the queue and the loop mode to the screen. */

import type { ScreenTrack } from '../../kernel/native-bridge';
import { isScreenOpen } from '../../kernel/player-phase';
import { flag, probe } from '../../kernel/probe';
import { readText } from '../../kernel/storage/storage';
import { idOf, trackArtworkUrl, type WorkTrack } from '../../kernel/work';
import { currentCore } from '../../player-shell/core/current-core';
import { noteLyricsPushed } from '../lyrics/lyric-traces';
import { resolveColorHex, resolveFogHex, specPaintHex } from './cover-colour';
import { nativeCloudChromeId } from './immersive-chrome';
import { FIRST_CUES, type NativeLyricsPack, nativePlayerCuesPayload } from './lyrics-payload';
import { currentFullModeId, isClassicShellMode, nativeModeSpec, offers, tell } from './screen-reads';
import { env } from './screen-state';
import { artistOf, isBlank, nativeQueueSnapshot, scenicUrlForTrack } from './track-snapshot';

export interface PushOptions {
  /** The first rows only. */
  lite?: boolean;
  /**
   * Lines made ready by the caller. They are used as they are, and lite then no longer decides how
   * many go out.
   */
  lyricsPack?: NativeLyricsPack;
  /** The first word of a cut: it goes out whatever went before. */
  cutHead?: boolean;
  /**
   * Sends the work even when its key equals that of the last push.
   */
  forceRepush?: boolean;
}

const SLOW_COLOUR_MS = 2000;

/** The work that the screen was sent last. A colour that comes late for another one is dropped. */
let pushedId = '';

const hasNoText = (track: WorkTrack) => isBlank(track.srt) && isBlank(track.yuanwen);

/**
 * Builds the fields both for opening the screen and for later updates, so the two carry the same
 * shape. Each build also writes a probe record through reportFields, whether or not the fields are
 * sent afterwards.
 */
export function nativePlayerUiFields(track: WorkTrack, { lite, lyricsPack }: PushOptions = {}): ScreenTrack {
  const pack = lyricsPack ?? nativePlayerCuesPayload(track, lite ? FIRST_CUES : 0);
  const { timed, cues, cuesJson, hasPinyin, hasTrans } = pack;
  const modeId = currentFullModeId();
  const { chrome, bg } = nativeModeSpec(modeId);
  const coverUrl = trackArtworkUrl(track);
  const chromeLayout = nativeCloudChromeId();
  // Empty text counts as wordless only once the lyric sources are marked ready; before that it may
  // simply not have come yet, and the hint would be premature.
  const isWordless = track.lyricSourcesReady === 1 && !cues.length && hasNoText(track);
  const fields = {
    title: track.title ?? '',
    artist: artistOf(track),
    coverUrl,
    trackId: idOf(track),
    timed,
    cues,
    cuesJson,
    hasPinyin,
    hasTrans,
    pinyin: readText('pinyinMode') === 'true',
    translation: readText('translationMode') === 'true',
    noSrtHint: isWordless && Number(track.yinduiyi) === 1 && chromeLayout === 'short' && isClassicShellMode(),
    modeId,
    immersive: chrome === 'immersive',
    chromeLayout,
    coverHex: specPaintHex(modeId, track),
    scenicUrl: bg === 'image' ? scenicUrlForTrack(track) : '',
    sheet: true,
  };
  reportFields(track, fields, Boolean(lite));
  return fields;
}

function reportFields(track: WorkTrack, { cues, timed, noSrtHint }: ScreenTrack, lite: boolean): void {
  // A light build without lines is recorded as deferred and not as empty, since the lines are
  // still to follow.
  const deferred = lite && !cues.length;
  // Counts a mark by the pieces it cuts the text into: "a?b?" gives three pieces, so two marks.
  // Missing text gives one empty piece, so none.
  const count = (mark: string) => String(track.yuanwen ?? '').split(mark).length - 1;
  const untimed = noSrtHint ? 'yin' : 'plain';
  probe('lyric.yinduiyi', {
    via: lite ? 'overlay' : 'js',
    reason: deferred ? 'defer' : timed && !cues.length ? 'timed-empty' : 'ok',
    status: deferred ? 'defer' : timed ? 'timed' : untimed,
    timed: flag(timed),
    yin: flag(Number(track.yinduiyi) === 1),
    nCue: cues.length,
    srtN: track.srt?.trim().length ?? 0,
    parseN: timed ? cues.length : 0,
    hint: flag(noSrtHint),
    qFw: count('？'),
    qAsc: count('?'),
    deferred: flag(deferred),
    skipLitePaint: flag(deferred),
  });
}

/** The first lines that a list's row brings stand in until the text has come. */
function takeHead(track: WorkTrack): void {
  // Writes into the track itself, and only when both full texts are blank, so real text is never
  // replaced by its first lines. The mark _lmrLyricsHead tells that what the track holds is only a
  // beginning.
  const [srt, yuanwen] = [track.srt_head?.trim(), track.yuanwen_head?.trim()];
  if (hasNoText(track) && (srt || yuanwen)) Object.assign(track, { srt, yuanwen, _lmrLyricsHead: 1 });
}

/**
 * Finds the colour that suits the mode's background, then sends it by setVisual for paper or by
 * bindCover for the rest. pushNativePlayerUi doesn't wait for it, so the text isn't held up by a
 * slow cover.
 */
async function pushNativeCover(track: WorkTrack, fields: ScreenTrack): Promise<void> {
  const { modeId, coverUrl, trackId } = fields;
  const { bg } = nativeModeSpec(modeId);
  const since = Date.now();
  const isPaper = bg === 'color' && offers('setVisual');
  // Paper takes its colour from the cover, fog from the track, and other backgrounds give false
  // and keep fields.coverHex. A 'color' mode in a shell without setVisual isn't paper either, so
  // it keeps that colour and goes out through bindCover.
  const finding = isPaper ? resolveColorHex(coverUrl) : bg === 'fog' && resolveFogHex(track);
  const coverHex = (finding && (await finding)) || fields.coverHex;
  // Finding the colour may have taken a while. The screen may have closed, another work may have
  // been pushed or the mode changed meanwhile, and painting now would put an old colour on the new
  // picture.
  if (!isScreenOpen() || pushedId !== trackId || modeId !== currentFullModeId()) return;
  if (!isPaper) return void tell('bindCover', { coverUrl, coverHex });
  const colorMs = Date.now() - since;
  const reason = colorMs >= SLOW_COLOUR_MS ? 'slow' : 'ok';
  probe('lyric.yinduiyi', { status: 'color-hex', reason, colorMs, nCue: fields.cues.length });
  void tell('setVisual', { id: modeId, immersive: false, coverHex });
}

/** A cut may send title and id alone first, so artist and cover count as news too. */
const pushKey = (fields: ScreenTrack) =>
  (['trackId', 'title', 'artist', 'coverUrl', 'cuesJson', 'hasPinyin', 'hasTrans', 'noSrtHint'] as const)
    .map(field => fields[field])
    .join('\n');

/** What the open screen has already isn't sent again. */
export async function pushNativePlayerUi(track: WorkTrack, options: PushOptions = {}): Promise<void> {
  if (!offers('updateTrack')) return;
  // Must come before the fields are built, since they take their lines from the texts that this
  // fills in.
  takeHead(track);
  const fields = nativePlayerUiFields(track, options);
  noteLyricsPushed(track, fields.cues);
  // Set before the cover is started, so that a colour still being sought for the previous work
  // finds another id here and is dropped.
  pushedId = fields.trackId;
  // While the screen is closed the fields go out without a cover and without touching the stored
  // key, which describes only pushes to an open screen.
  if (!isScreenOpen()) return void (await tell('updateTrack', fields));

  void pushNativeCover(track, fields);
  const key = pushKey(fields);
  // The mode isn't part of the key. A push after a change of mode alone, with the key's fields the
  // same, stops below, but its cover and colour have been started already.
  const isKnown = key === env.lastNativeUiPushKey && !options.cutHead && !options.forceRepush;
  if (isKnown || !(fields.title || fields.trackId || fields.cues.length)) return;
  // Stored before the call is awaited, so that a second push of the same content is dropped while
  // the first is still under way.
  env.lastNativeUiPushKey = key;
  if (await tell('updateTrack', fields)) env.checks?.settleNativeSeekColorAccept();
}

export async function pushNativePlayerQueue(): Promise<void> {
  // Nothing is queued up for a closed screen: furnish calls this again once the opening has
  // succeeded.
  if (isScreenOpen()) await tell('setQueue', nativeQueueSnapshot());
}

export function pushNativeLoop(): void {
  const loop = currentCore()?.getLoopMeta();
  // An empty label falls through to the next as a missing one does, so the screen gets some text
  // even without a core.
  const label = loop?.shortLabel || loop?.label || '循环';
  if (isScreenOpen()) void tell('setLoop', { label, mode: loop?.id ?? 'list' });
}
