import type { WorkId, WorkTrack } from '../../kernel/work';
import type { LoopMode, LoopRow } from './loop-modes';

/** Where the address of the next load comes from: the model reading, the user's own, a member's. */
export type PlaybackSource = 'work' | 'myRead' | 'square';

/** Who fills the queue: an ordinary list, or random listening. */
export type QueueOwner = 'play' | 'random';

export interface LoadOptions {
  /** False: ready the track, but don't start it. */
  autoplay?: boolean;
  /** Load again, also when the engine holds the track. */
  force?: boolean;
  /** Where it begins, in seconds, or the search for that. Without it the core's `dueStart` counts. */
  from?: number | Promise<number>;
  /** Its address, when that was signed beforehand. */
  address?: string;
  /** The switch to this work is under way: don't begin another. */
  _cutDone?: boolean;
}

/** How to go on with what an engine holds. */
export interface GoOn {
  /** Also when it hasn't ended. */
  fromStart?: boolean;
  /** What the user reads when it stays silent and doesn't say why. */
  otherwise: string;
}

/** Who keeps the player silent. "reading": the pause between two sentences that are read along. */
export type Pauser = 'user' | 'timer' | 'sound' | 'reading';

/** Everything the player tells, with its arguments. Listeners run inside the step that tells it. */
export interface PlayerEvents {
  queue: [queue: WorkTrack[], index: number];
  trackchange: [track: WorkTrack | null];
  'engine-track': [id: string];
  /** In seconds, like all times of the player. */
  timeupdate: [time: number, duration: number];
  playstate: [playing: boolean];
  seek: [time: number, duration: number];
  ended: [];
  /** So many seconds have sounded on the phone's engine since it told so last, in the dark too. */
  listened: [seconds: number];
  /** A sentence for the user. */
  error: [message: string];
  loopchange: [mode: LoopMode, row: LoopRow];
  /** A track ended while the sleep timer waited for it. */
  sleephalt: [];
  /** On a phone with an engine of its own, the page's audio element plays in its place. */
  'html-fallback': [what: { reason: string; trackId: string }];
  nativeFavorite: [];
}

export interface PlayerState {
  track: WorkTrack | null;
  queue: WorkTrack[];
  index: number;
  currentTime: number;
  duration: number;
  buffered: number;
  playing: boolean;
  /** Only on the native engine: when, and on which work, it last began to sound. */
  startedAt?: number;
  startedId?: string;
  src?: string;
}

/** Server timings of a signing answer in ms, -1 for what it doesn't tell. */
export interface ServerTimes {
  id: string;
  boot: number;
  user: number;
  track: number;
  perm: number;
  sign: number;
  rest: number;
  total: number;
}

/** How long it took to get one play address, and from where. Times in ms. */
export interface AuthBag {
  /** 1 once a signing request was set up with this record. */
  measured?: 1;
  sessMs?: number;
  startDelayMs?: number;
  fetchMs?: number;
  http?: number;
  abort?: 0 | 1;
  laneMs?: number;
  srv?: ServerTimes | null;
  delivery?: string;
  /** 1 when another request's answer served. */
  joined?: 1;
  offlineMs?: number;
  offlineTimedOut?: 1;
}

/** What the server answers when asked for the address of a work's reading. */
export interface PlayUrlReply {
  success?: boolean;
  url: string;
  /** The same sound through the server's proxy, which lets the page analyse it. */
  proxy_url?: string;
  work_id?: WorkId;
  title?: string;
  access?: unknown;
  /** Seconds, or milliseconds when above 10^12. */
  expires_at?: number;
  delivery?: string;
  timing?: Record<string, unknown>;
  code?: string;
  message?: string;
}

/** Timings of one load in ms since `t0`. */
export interface LoadMark {
  t0: number;
  auth: number;
  prep: number;
  play: number;
  native: 0 | 1;
  nativeWait?: number;
  authBag?: AuthBag;
  authRetry?: number;
}

/** One attempt to make a track sound. A newer one has a newer token. */
export interface LoadRun {
  track: WorkTrack;
  token: number;
  from: number;
  mark: LoadMark;
}

declare module '../../kernel/work' {
  interface WorkTrack {
    /** Some lists call the name of the genre so. */
    genre?: string;
    /** Written only through `LmrStateWrite`, like its expiry. */
    playback_url?: string;
    /** Seconds, or milliseconds when above 10^12. */
    _audioExpiresAt?: number | string;
    _audioAccess?: unknown;
    _audioProxyUrl?: string;
    /** The work that `playback_url` was signed for. */
    _audioWorkId?: string;
    _authBag?: AuthBag;
    _authRetry?: number;
    ypf_id?: WorkId;
    ypfId?: WorkId;
    audio_index?: number;
    square_share_id?: WorkId;
    share_id?: WorkId;
    take_id?: WorkId;
    follow_take_id?: WorkId;
  }
}
