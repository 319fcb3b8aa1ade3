/** Records the reader: with the phone's own recorder where there is one, else with the page's. */

import { accountId } from '../../kernel/account';
import {
  type FollowReadSaved,
  type FollowReadUpload,
  isOn,
  listedPlugin,
  type NativeFlag,
} from '../../kernel/native-bridge';
import { pause } from '../../kernel/pause';
import { flag, probe } from '../../kernel/probe';
import { messageOf } from '../../kernel/request/message-of';
import { within } from '../../kernel/request/within';
import { wholeNumber } from '../../kernel/text/whole-number';
import type { WorkId } from '../../kernel/work';
import { reportParts } from './gap-report';
import { isSilent } from './wav';
import { createWebRecorder } from './web-recorder';

/** Starts and stops carry one growing number, by which a start that comes too late is told. */
export interface RecordingDevice {
  requestMic(): Promise<{ granted?: NativeFlag }>;
  /** A new take, without the parts of the one before. */
  begin(workId: WorkId): Promise<unknown>;
  pauseStart(cue: number, durationMs: number, gen: number): Promise<StartedPart>;
  pauseStop(gen: number): Promise<RecordedPart>;
  hasParts(): Promise<HeldParts>;
  discard(): Promise<unknown>;
  save(take: FollowReadUpload): Promise<SavedTake>;
}

export interface HeldParts {
  n: number;
  /** For the log: their sizes, order and loudness, and where they lie. */
  lens?: string;
  order?: string;
  wave?: string;
  dir?: string;
  sort?: string;
}

interface StartedPart {
  granted?: NativeFlag;
  /** It came too late. */
  skipped?: NativeFlag;
}

interface RecordedPart {
  cueI?: number;
  /** Its loudest sample, of 32,768. Not every phone tells. */
  peak?: number;
  /** Samples that were lost while the microphone was away. Not every phone tells either. */
  missed?: number;
}

/** `ok` is 0 when the phone keeps the take to upload it later. */
export interface SavedTake extends Partial<FollowReadSaved> {
  pending?: NativeFlag;
  /** The server has kept the take, but could not compare it. */
  compare_fail?: string;
  /** How the phone has joined the parts, and how loud each part and each second is. */
  order?: string;
  slots?: string;
  wavSeg?: string;
  silent?: string;
  wavSec?: string;
  secSilent?: string;
}

/** It also holds the takes that could not be uploaded. */
export interface PhoneRecorder extends RecordingDevice {
  uploadPending(take: FollowReadUpload): Promise<FollowReadSaved>;
  discardPending(take: { clientKey?: string }): Promise<unknown>;
}

export interface Recorder {
  /** Gets ready for a new take. False when nothing will be recorded. */
  arm(workId: WorkId): Promise<boolean>;
  /** Whose voice the take is: they may have signed out since. */
  speaker(): number;
  /** Theirs too, which may have run out since. */
  session(): string;
  /** The phone stores what can't be uploaded. */
  keepsTakes(): boolean;
  /** One part, for as long as the reader's turn. False when it doesn't begin. */
  start(cue: number, durationMs: number): Promise<boolean>;
  stop(): void;
  /** How many parts there are to save. */
  count(): Promise<number>;
  /** In how many of them somebody spoke. */
  heard(): number;
  /** The microphone was away while somebody read. */
  hasGap(): boolean;
  /** The last that isn't known to be silence. */
  lastPart(): number;
  /** False when every part is known to be silence. */
  hasSound(): boolean;
  discard(): void;
  /** Rejects unless the server or the phone has it. */
  save(take: FollowReadUpload, isAgain?: boolean): Promise<SavedTake>;
}

export const COUNT_TIMEOUT = 'hasParts-timeout';
const READY_MS = 4000;
/** The loudest sample of somebody who speaks is above that, a quiet room below. */
const VOICE = 1000;

interface Listeners {
  /** How loud the reader is right now, 0 to 1. */
  onVoice(level: number): void;
  /** The microphone was refused after the reading had begun. */
  onRefused(): void;
}

export function createRecorder({ onVoice, onRefused }: Listeners): Recorder {
  const web = createWebRecorder({ onVoice, onSilenced: refuse });
  const phone = () =>
    (listedPlugin('LumoraFollowRead') && window.LumoraNativeApp?.followReadRec) || undefined;
  const device = (): RecordingDevice => phone() ?? web;
  const spoken = new Set<number>();
  const broken = new Set<number>();
  /** Parts count as sound until they are measured: not every phone does. */
  const sounding = new Set<number>();
  let turn = 0;
  let gen = 0;
  let speaker = 0;
  let session = '';
  /** The phone asks its user only once. */
  let isGranted = false;

  function discard(): void {
    device()
      .discard()
      .catch(() => {});
  }

  function reportPart(reason: string, facts: object): void {
    probe('follow-read.part', { reason, ...facts, gen, key: `${reason}:${gen}` });
  }

  function reportFailure(reason: string, cueI: number, error: unknown): void {
    const err = messageOf(error);
    probe('follow-read.rec', { phase: 'fail', reason, cueI, err, gen, key: `fail:${reason}` });
  }

  const reportPhase = (phase: string, facts: object = {}) =>
    probe('follow-read.rec', { phase, reason: phase, ...facts, gen, key: `${phase}:${gen}` });

  function refuse(): void {
    isGranted = false;
    reportFailure('perm', turn, 'deny');
    onRefused();
  }

  return {
    async arm(workId) {
      const startedAt = Date.now();
      const skipReq = flag(isGranted);
      const report = (reason: string, err?: string) => {
        const wall = Date.now();
        const about = { workId, skipReq, granted: flag(isGranted), ms: wall - startedAt, wall };
        probe('follow-read.mic', { reason, ...about, err, key: `mic:${gen}:${wall}` });
      };
      report('start');
      if (accountId()) {
        speaker = accountId();
        session = window.LumoraNativeApp!.readNativeSession();
      }
      spoken.clear();
      broken.clear();
      sounding.clear();
      try {
        let isAnswered = true;
        if (!isGranted) {
          const request = device().requestMic();
          const answer = await Promise.race([request, pause(READY_MS)]);
          // Whoever thinks about the phone's question may begin meanwhile.
          if (!answer) {
            isAnswered = false;
            report('request-timeout');
            request.then(late => isOn(late?.granted) || refuse(), refuse);
          } else if (!isOn(answer.granted)) throw new Error('deny');
          isGranted = true;
        }
        if (isAnswered) report('granted');
        await within(READY_MS, device().begin(workId), 'begin-timeout');
        report('begin');
        probe('follow-read.rec', {
          phase: 'arm',
          reason: 'ok',
          granted: 1,
          workId,
          via: 'mic',
          key: `arm:${workId}`,
        });
        return true;
      } catch (error) {
        isGranted = false;
        const err = messageOf(error).slice(0, 80);
        report(['deny', 'begin-timeout'].includes(err) ? err : 'throw', err);
        if (err !== 'begin-timeout') reportFailure('perm', -1, err);
        discard();
        return false;
      }
    },
    async start(cueI, durationMs) {
      spoken.delete(cueI);
      broken.delete(cueI);
      turn = cueI;
      const own = ++gen;
      reportPhase('pause', { cueI, durationMs });
      try {
        const part = (await device().pauseStart(cueI, durationMs, own)) ?? {};
        reportPart(part.skipped ? 'start-skip' : 'start', { durationMs, ...part });
        if (part.granted !== undefined && !isOn(part.granted)) {
          refuse();
          return false;
        }
        if (own === gen) sounding.add(cueI);
        return true;
      } catch (error) {
        reportFailure('start', cueI, error);
        return false;
      }
    },
    stop() {
      const cueI = turn;
      gen++;
      reportPhase('play');
      device()
        .pauseStop(gen)
        .then(part => {
          const peak = part.peak ?? Infinity;
          if (peak > VOICE) spoken.add(cueI);
          if (part.missed) broken.add(cueI);
          if (isSilent({ peak })) sounding.delete(cueI);
          else sounding.add(cueI);
          reportPart('stop', part);
        })
        .catch(error => reportFailure('stop', -1, error));
    },
    async count() {
      const held = (await within(READY_MS, device().hasParts(), COUNT_TIMEOUT)) ?? { n: 0 };
      reportParts(held);
      return wholeNumber(held.n);
    },
    speaker: () => speaker,
    session: () => session,
    keepsTakes: () => phone() !== undefined,
    lastPart: () => Math.max(0, ...sounding),
    hasSound: () => sounding.size > 0,
    heard: () => spoken.size,
    hasGap: () => broken.size > 0,
    discard,
    async save(take, isAgain) {
      // The phone may have written it before it failed.
      const kept =
        isAgain &&
        (await phone()
          ?.uploadPending(take)
          .catch(() => null));
      return kept || device().save(take);
    },
  };
}
