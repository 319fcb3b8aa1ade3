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
  pauseStart(cue: number, durationMs: number, gen: number): Promise<object>;
  pauseStop(gen: number): Promise<object>;
  hasParts(): Promise<{ n: number }>;
  discard(): Promise<unknown>;
  save(take: FollowReadUpload): Promise<SavedTake>;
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
  discard(): void;
}

const READY_MS = 4000;

export function createRecorder(): Recorder {
  const web = createWebRecorder();
  const device = () => (listedPlugin('LumoraFollowRead') && window.LumoraNativeApp?.followReadRec) || web;
  let gen = 0;

  function reportPart(reason: string, facts: object): void {
    probe('follow-read.part', { reason, ...facts, gen, key: `${reason}:${gen}` });
  }

  return {
    async arm(workId) {
      try {
        // Whoever thinks about the phone's question may begin meanwhile.
        const answer = await Promise.race([device().requestMic(), pause(READY_MS)]);
        if (answer && !isOn(answer.granted)) throw new Error('deny');
        await within(READY_MS, device().begin(workId), 'begin-timeout');
        return true;
      } catch (error) {
        probe('follow-read.mic', { reason: messageOf(error), workId, key: `mic:${workId}` });
        return false;
      }
    },
    async start(cueI, durationMs) {
      try {
        reportPart('start', { durationMs, ...(await device().pauseStart(cueI, durationMs, ++gen)) });
        return true;
      } catch (error) {
        reportPart('start-fail', { cueI, err: messageOf(error) });
        return false;
      }
    },
    stop() {
      device()
        .pauseStop(++gen)
        .then(part => reportPart('stop', part))
        .catch(error => reportPart('stop-fail', { err: messageOf(error) }));
    },
    count: async () => (await within(READY_MS, device().hasParts())).n,
    discard: () => void device().discard(),
    save: take => device().save(take),
  };
}
