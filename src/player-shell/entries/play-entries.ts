import { isMember } from '../../kernel/account';
import { probe } from '../../kernel/probe';
import { fillRow, idOf, sameWork, type WorkId, type WorkTrack } from '../../kernel/work';
import type { LmrRandomOpenContext } from '../../random/page-open';
import { chooseList } from '../core/next-track';
import type { PhoneEngine } from '../engine/phone-engine';
import type { PlayWorkApi, PlayWorkContext } from './play-work';
import type { ArmOptions } from './press-arm';

const SLOW_MS = 500;

/** Where a list that is played comes from. */
export interface PlayQueueSource {
  /** "myread": the user's own recordings. */
  from?: string;
  /** "tingdan": a listening list, with its id and name. */
  type?: string;
  id?: WorkId;
  name?: string;
  /** The whole list was started, not one of its works. */
  playAll?: boolean;
  /** The listening list that is playing stays the one on show. */
  keepTingdan?: boolean;
  /** A pick in the playlist sheet. */
  listPick?: boolean;
  /** One work beside the list that goes on, and that "next" leads back to. */
  beside?: boolean;
}

export interface ListeningList {
  id?: WorkId;
  name?: string;
  items: WorkTrack[];
}

/** What the entries use of the content app, looked up when a finger asks for it. */
export interface PlayHost
  extends Pick<LmrRandomOpenContext, 'shell' | 'isAppLoggedIn' | 'openLogin' | 'openFullPlayer'>,
    Pick<
      PlayWorkContext,
      'player' | 'state' | 'fillTrackLyrics' | 'guestMustLogin' | 'openLoginForOtherWork'
    > {
  setTingdanCtx(list: ListeningList | null): void;
  playWorkApi?: PlayWorkApi;
}

/** What they add to it. */
export interface PlayEntries {
  /** The finger is down on a work. */
  prefetchWork(track: WorkTrack, options?: ArmOptions): void;
  playHomeWork(track: WorkTrack): Promise<boolean> | undefined;
  playQueue(items: WorkTrack[], index: number, source?: PlayQueueSource): Promise<boolean>;
  playWork(track: WorkTrack, index?: number): Promise<boolean>;
  playFromList(index: number): void;
  playRandom(): unknown;
  /** Fills a list's row with what the server knows of the work. */
  mergeWorkDetail(row: WorkTrack | null, full: WorkTrack | null, index: number): void;
}

declare global {
  interface Window {
    LmrContentPlay?: { install(box: PlayHost & Partial<PlayEntries>): void };
    /** 1: the playlist sheet opens on the listening list. */
    __LMR_TINGDAN_FOCUS?: 0 | 1;
  }
}

function createEntries(box: PlayHost, engine: () => PhoneEngine | null): PlayEntries {
  /** Works of its kind are to follow. Until they are known, nothing of an earlier list does. */
  const activate = (track: WorkTrack) => {
    chooseList('', []);
    const { player } = box;
    // Nothing else is a guest's to hear.
    if (!isMember() && window.LumoraAudioAccess?.isWechatSharePlay(track.id)) return;
    window.LmrQueueActivate?.fromHomePlay(track, player, { activateTok: player._homeActivateTok });
  };

  function showList(items: WorkTrack[], source: PlayQueueSource): void {
    if (source.type !== 'tingdan') {
      if (!source.keepTingdan) box.setTingdanCtx(null);
      return;
    }
    box.setTingdanCtx({ id: source.id, name: source.name, items });
    window.__LMR_TINGDAN_FOCUS = 1;
    box.player.setLoopMode('list');
    if (!source.playAll) return;
    const told = { reason: 'ok', qN: items.length, loop: 'list', tab: source.name ?? '' };
    probe('list.play-all', { ...told, key: `playall-${source.id ?? 0}` });
  }

  /** The slot that is current already: its list stays the queue. */
  function playSlot(track: WorkTrack, index: number): Promise<boolean> {
    const { player } = box;
    player.stateSource(track.square_share_id ? 'square' : 'work');
    player.stampClick(track);
    box.fillTrackLyrics(track, index);
    return player.playAt(index);
  }

  function notePick(track: WorkTrack, ok: boolean, totalMs: number): void {
    const { _lastSeekHit: hit, _usingNative: native } = box.player;
    if (ok && totalMs < SLOW_MS && !(native && hit === 0)) return;
    const trackId = idOf(track);
    const reason = !ok ? 'fail' : hit === 0 ? 'seek-miss' : 'slow';
    const how = { seekHit: hit === 0 ? 0 : 1, totalMs, native: native ? 1 : 0 };
    probe('playlist.pick', { reason, ...how, trackId, key: `pick-${trackId}` });
  }

  const playWork: PlayWorkApi['playWork'] = async (track, index, from) =>
    box.playWorkApi?.playWork(track, index, from) ?? false;

  return {
    prefetchWork(track, options) {
      void engine()?.arm.start(track, options);
    },

    playHomeWork(track) {
      if (!idOf(track)) return undefined;
      if (box.guestMustLogin(track)) return box.openLoginForOtherWork(track);
      box.setTingdanCtx(null);
      box.state.items = [track];
      const playing = playWork(track, 0);
      // A queue of one work would play it for ever.
      activate(track);
      return playing;
    },

    async playQueue(items, index, source = {}) {
      const track = items?.[index];
      if (!track || !idOf(track)) return false;
      if (box.guestMustLogin(track)) return box.openLoginForOtherWork(track);
      const own = source.from === 'myread';
      const asked = Date.now();
      // The work takes its place in this list, whoever else draws the given one.
      box.state.items = [...items];
      showList(items, source);

      const { queue } = box.player;
      // The list that goes on is told already.
      const keepsList = source.listPick || (source.beside && (window.__lmrUserQueueItems?.length ?? 0) > 1);
      const isChosen = own || source.type === 'tingdan' || keepsList;
      const isQueue = items.length === queue.length && items.every((row, i) => sameWork(row, queue[i]));
      const queued = !own && sameWork(queue[index], track) && (isQueue || !isChosen);
      const playing = queued ? playSlot(track, index) : playWork(track, index, own ? 'myread' : undefined);
      if (!queued && !isChosen) activate(track);
      if (isChosen && !keepsList) chooseList(own ? 'myread' : 'tingdan', items);
      const ok = await playing;
      if (source.listPick) notePick(track, ok, Date.now() - asked);
      return ok;
    },

    playWork: (track, index) => playWork(track, index),

    playFromList(index) {
      const track = box.state.items[index];
      if (idOf(track)) playWork(track!, index);
    },

    playRandom() {
      box.player.outdateLists();
      return window.LmrRandomPage!.play(box);
    },

    mergeWorkDetail(row, full, index) {
      if (!row || !full || !sameWork(row, full)) return;
      fillRow(row, full);
      if (sameWork(box.state.items[index], row)) box.state.items[index] = row;
      if (sameWork(box.player.track, row)) box.player.emit('trackchange', box.player.track);
    },
  };
}

export function installPlayEntries(engine: () => PhoneEngine | null): void {
  window.LmrContentPlay = { install: box => void Object.assign(box, createEntries(box, engine)) };
}
