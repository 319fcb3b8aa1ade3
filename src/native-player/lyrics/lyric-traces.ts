/** What was last done with the lyrics, kept on the window for whoever inspects a phone. */
import type { ScreenCue } from '../../kernel/native-bridge';
import { idOf, type WorkTrack } from '../../kernel/work';

interface Rows {
  firstText: string;
  activeText: string;
  count: number;
  drawn: number;
}

declare global {
  interface Window {
    __lmrLyricFillLog?: object[];
    __lmrNativeLyric?: Rows & { at: number; trackId: string; firstBody: string };
  }
}

/**
 * One entry goes in per call and at most one comes out, so a single `shift` is enough to hold the
 * log at 80, with the oldest step leaving first.
 */
const MOST_STEPS = 80;

export function logFill(ev: string, track: WorkTrack, facts: object = {}): void {
  const log = (window.__lmrLyricFillLog ??= []);
  log.push({
    at: Date.now(),
    id: idOf(track),
    ev,
    yw: track.yuanwen?.length ?? 0,
    srt: track.srt?.length ?? 0,
    ...facts,
  });
  if (log.length > MOST_STEPS) log.shift();
}

/**
 * The check for an empty title matters: every string includes '', so without it an untitled work
 * would have no body line at all.
 */
const isBody = (text: string, title: string) => text.trim() !== '' && !(title && text.includes(title));

export function noteLyricsPushed(track: WorkTrack, cues: ScreenCue[]): void {
  // Brackets go before the split into lines, so a note that runs over a line break disappears
  // whole. `<b>春眠</b>（注）不觉晓` becomes `春眠不觉晓`.
  const plain = (track.yuanwen ?? '').replace(/<[^>]*>|[（(][^）)]*[）)]/g, '').trim();
  const line = plain
    .split(/[\r\n]/, 1)[0]!
    .trim()
    .slice(0, 48);
  const firstBody = line || (cues.find(({ text }) => isBody(text, track.title ?? ''))?.text ?? '');
  // Nothing has been read back at this point, so `drawn` is -1 for unknown and `count` is merely
  // what was sent.
  const rows = { firstText: cues[0]?.text ?? '', activeText: '', count: cues.length, drawn: -1 };
  window.__lmrNativeLyric = { at: Date.now(), trackId: idOf(track), firstBody, ...rows };
}

/** Some screens take the title for the first line. */
export function noteLyricsRead(trackId: string, title: string, firstBodyText: string, rows: Rows): void {
  const before = window.__lmrNativeLyric;
  // A body line noted at the push survives a read of the same work that finds none; one from
  // another work is dropped.
  const kept = before?.trackId === trackId ? before.firstBody : '';
  const firstBody = [firstBodyText, rows.activeText].find(text => isBody(text, title)) ?? kept;
  window.__lmrNativeLyric = { at: Date.now(), trackId, firstBody, ...rows };
}
