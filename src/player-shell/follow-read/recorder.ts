/** Records the reader: with the phone's own recorder where there is one, else with the page's. */

import { messageOf } from '../../kernel/message-of';
import {
  type FollowReadSaved,
  type FollowReadUpload,
  isOn,
  listedPlugin,
  type NativeFlag,
} from '../../kernel/native-bridge';
import { pause } from '../../kernel/pause';
import { probe } from '../../kernel/probe';
import { within } from '../../kernel/within';
import type { WorkId } from '../../kernel/work';
import { createWebRecorder } from './web-recorder';

/** Starts and stops carry one growing number, by which a start that comes too late is told. */
export interface RecordingDevice {
  requestMic(): Promise<{ granted?: NativeFlag }>;
  /** A new take, without the parts of the one before. */
  begin(workId: WorkId): Promise<unknown>;
  pauseStart(cue: number, durationMs: number, gen: number): Promise<StartedPart>;
  pauseStop(gen: number): Promise<RecordedPart>;
  hasParts(): Promise<{ n: number }>;
  discard(): Promise<unknown>;
  save(take: FollowReadUpload): Promise<SavedTake>;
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
}

/** `ok` is 0 when the phone keeps the take to upload it later. */
export interface SavedTake extends Partial<FollowReadSaved> {
  pending?: NativeFlag;
  /** The server has kept the take, but could not compare it. */
  compare_fail?: string;
}

/** It also holds the takes that could not be uploaded. */
export interface PhoneRecorder extends RecordingDevice {
  uploadPending(take: FollowReadUpload): Promise<FollowReadSaved>;
  discardPending(take: { clientKey?: string }): Promise<unknown>;
}

export interface Recorder extends Pick<RecordingDevice, 'save'> {
  /** Gets ready for a new take. False when nothing will be recorded. */
  arm(workId: WorkId): Promise<boolean>;
  /** One part, for as long as the reader's turn. False when it doesn't begin. */
  start(cue: number, durationMs: number): Promise<boolean>;
  stop(): void;
  /** How many parts there are to save. */
  count(): Promise<number>;
  /** In how many of them somebody spoke. */
  heard(): number;
  discard(): void;
}

const READY_MS = 4000;
/** The loudest sample of somebody who speaks is above that, a quiet room below. */
const VOICE = 1000;

export function createRecorder(onVoice: (level: number) => void): Recorder {
  const web = createWebRecorder(onVoice);
  const device = () => (listedPlugin('LumoraFollowRead') && window.LumoraNativeApp?.followReadRec) || web;
  const spoken = new Set<number>();
  let gen = 0;
  /** The phone asks its user only once. */
  let isGranted = false;

  function reportPart(reason: string, facts: object): void {
    probe('follow-read.part', { reason, ...facts, gen, key: `${reason}:${gen}` });
  }

  function reportFailure(reason: string, cueI: number, error: unknown): void {
    const err = messageOf(error);
    probe('follow-read.rec', { phase: 'fail', reason, cueI, err, gen, key: `fail:${reason}` });
  }

  return {
    async arm(workId) {
      const startedAt = Date.now();
      const report = (reason: string, err?: string) => {
        const ms = Date.now() - startedAt;
        probe('follow-read.mic', { reason, workId, ms, err, key: `mic:${startedAt}` });
      };
      spoken.clear();
      try {
        if (!isGranted) {
          const answer = await Promise.race([device().requestMic(), pause(READY_MS)]);
          // Whoever thinks about the phone's question may begin meanwhile.
          if (!answer) report('request-timeout');
          else if (!isOn(answer.granted)) throw new Error('deny');
          isGranted = true;
        }
        await within(READY_MS, device().begin(workId), 'begin-timeout');
        return true;
      } catch (error) {
        isGranted = false;
        const err = messageOf(error).slice(0, 80);
        report(['deny', 'begin-timeout'].includes(err) ? err : 'throw', err);
        device()
          .discard()
          .catch(() => {});
        return false;
      }
    },
    async start(cueI, durationMs) {
      spoken.delete(cueI);
      try {
        const part = await device().pauseStart(cueI, durationMs, ++gen);
        reportPart(part.skipped ? 'start-skip' : 'start', { durationMs, ...part });
        return true;
      } catch (error) {
        reportFailure('start', cueI, error);
        return false;
      }
    },
    stop() {
      device()
        .pauseStop(++gen)
        .then(part => {
          const { cueI, peak = Infinity } = part;
          if (cueI !== undefined && peak > VOICE) spoken.add(cueI);
          reportPart('stop', part);
        })
        .catch(error => reportFailure('stop', -1, error));
    },
    count: async () => (await within(READY_MS, device().hasParts())).n,
    heard: () => spoken.size,
    discard: () => void device().discard(),
    save: take => device().save(take),
  };
}
