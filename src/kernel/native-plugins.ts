/**
 * The contracts of the shell's plugins: what each is called with, answers and tells.
 * Every call gives a promise. A missing plugin or call means an older shell.
 */

/** Flags arrive as true, 1 or "1", whichever the shell's own language gives. */
export type NativeFlag = boolean | 0 | 1 | '0' | '1';

/** A calls-only view of a record whose fields differ from shell to shell. */
export type Loose = Record<string, unknown>;

type Ask<Answer = void, Args extends unknown[] = []> = (...args: Args) => Promise<Answer>;

// Standard services of the phone

export interface SplashService {
  show: Ask<void, [options: { autoHide: boolean; fadeMs: number }]>;
  hide: Ask<void, [options: { fadeMs: number }]>;
}

export interface PreferencesService {
  get: Ask<{ value: string | null }, [at: { key: string }]>;
  set: Ask<void, [entry: { key: string; value: string }]>;
  remove: Ask<void, [at: { key: string }]>;
}

export interface LifecycleService {
  exit: Ask;
  /** The installed shell: version name and build number. */
  info: Ask<{ version: string; build?: string; versionCode?: number | string }>;
}

/** Paths lie in the app's data directory: "lumora-audio/12.mp3". */
export interface FilesService {
  readText: Ask<{ data: string }, [at: { path: string }]>;
  readBase64: Ask<{ data: string }, [at: { path: string }]>;
  /** Creates missing folders. */
  write: Ask<{ uri: string }, [file: { path: string; text: string } | { path: string; base64: string }]>;
  /** With its parents; settles also when the folder is there. */
  makeFolder: Ask<void, [at: { path: string }]>;
  /** A file, or a folder with its content. */
  remove: Ask<void, [at: { path: string }]>;
  list: Ask<{ entries: { name: string; type: 'file' | 'folder' }[] }, [folder: { path: string }]>;
  /** One file. Creates missing folders. */
  copy: Ask<void, [file: { from: string; to: string }]>;
  /** Moves a file or a whole folder at one stroke. Creates missing folders, and replaces a file but no folder. */
  rename: Ask<void, [move: { from: string; to: string }]>;
  /** Rejects when nothing lies at the path. The size may come as decimal text. */
  stat: Ask<{ size: number | string; type: 'file' | 'folder' }, [at: { path: string }]>;
  /** The `file:` address of a path, whether or not something lies there. */
  uri: Ask<{ uri: string }, [at: { path: string }]>;
  /** Creates missing folders. Rejects when the server refuses. */
  download: Ask<
    { path: string; size?: number },
    [from: { url: string; path: string; headers?: Record<string, string> }]
  >;
}

export interface NetworkService {
  status: Ask<NetworkStatus>;
}

export interface NetworkStatus {
  connected: boolean;
  /** "wifi", "ethernet", "cellular", "none" or "unknown". */
  connectionType: string;
}

export interface CookiesService {
  set: Ask<void, [cookie: { url: string; key: string; value: string; path: string }]>;
  remove: Ask<void, [cookie: { url: string; key: string; path: string }]>;
}

export interface ClipboardService {
  read: Ask<{ value?: string; text?: string }>;
  write: Ask<void, [text: { text: string }]>;
}

export interface BrowserService {
  /** Opens an address outside the app. */
  open: Ask<void, [at: { url: string }]>;
}

/** Encrypted at rest with a key of the phone's key store. */
export interface VaultService {
  get: Ask<{ value: string | null }, [at: { key: string }]>;
  set: Ask<void, [entry: { key: string; value: string }]>;
  remove: Ask<void, [at: { key: string }]>;
}

// The app's own plugins

export interface SplashAnimation extends Loose {
  /** 0: none; above: an animation has started. */
  splashGifN: number;
  splashGifDone: 0 | 1;
  splashGifOn?: 0 | 1;
  splashGifAsset: string;
}

export interface BootPlugin {
  /** Opens the app page in place of the boot page. */
  openLivingRoom: Ask;
  playSplashGif: Ask<SplashAnimation | null>;
  hideSplashGif: Ask<SplashAnimation | null>;
  getSplashGif: Ask<SplashAnimation | null>;
  getBootClock: Ask<{ elapsedMs: number; segs: string }>;
  getEntry: Ask<{ localPath: string; source: string; revision: string }>;
  unzipOtaZip: Ask<
    { n: number },
    [archive: { zipPath: string; destDir: string; sha256: string; bytes: number }]
  >;
}

export interface CrashLogPlugin {
  writePending: Ask<unknown, [row: object]>;
  drainPending: Ask<{ raw?: string; items?: unknown[] }>;
}

/** In CSS px. */
export interface Insets {
  top: number;
  bottom: number;
  ime: number;
}

/** What became of a package that the shell was asked to download and install. */
export interface PackageDownload {
  /** Older packages that it removed. */
  purged?: number;
  browser?: boolean;
  queued?: boolean;
  inProgress?: boolean;
  installing?: boolean;
  headLen?: number;
}

export interface StatusBarPlugin {
  /** Draws the page under the status bar. */
  overlay: Ask<Partial<Insets>>;
  setLightIcons: Ask<void, [icons: { light: boolean }]>;
  readBundledFont: Ask<{ b64: string }, [font: { name: string }]>;
  notificationPermissionState: Ask<{ enabled: boolean }>;
  openNotificationSettings: Ask;
  openExternalUrl: Ask<
    PackageDownload | undefined,
    [at: { url: string; filename: string; fallbackUrl: string }]
  >;
}

export interface EngineTrack {
  /** `https:`, `file:` or `content:`. */
  url: string;
  trackId: string;
  title?: string;
  artist?: string;
  genre?: string;
  coverUrl?: string;
  favorited?: boolean;
  /** When the address expires, in seconds or milliseconds. */
  expiresAt?: number;
}

export interface EngineState {
  trackId: string;
  url: string;
  ready: boolean;
  /** Told to play, whether or not it sounds yet. */
  playing: boolean;
  playWhenReady: boolean;
  /** Audible now. */
  isPlaying: boolean;
  currentTime: number;
  duration: number;
  /** Where the buffer ends, in seconds. */
  buffered: number;
  buffering: boolean;
  ended: boolean;
  itemN: number;
  nextId: string;
  pendingSkip: '' | 'next' | 'prev' | 'ended';
  /** HTTP status of the last refused request, 0 for none. */
  http: number;
  // Of the native player screen, while it is drawn:
  showing?: NativeFlag;
  cue0?: string;
  paintCue0?: string;
  visibleLyrics?: number;
  lyricsCount?: number;
}

export interface PlaybackPlugin {
  /** Makes the track the current item; settles before it is ready. */
  prepare: Ask<unknown, [track: EngineTrack]>;
  addNext: Ask<unknown, [track: EngineTrack]>;
  /** What older shells call `addNext`. */
  prepareStandby: Ask<unknown, [track: EngineTrack]>;
  seekToTrack: Ask<
    { ok: NativeFlag; trackId: string },
    [to: { trackId: string; url?: string; play?: boolean }]
  >;
  /** False: not started. */
  play: Ask<unknown>;
  pause: Ask<unknown>;
  seek: Ask<unknown, [to: { seconds: number }]>;
  setGain: Ask<unknown, [level: { gain: number }]>;
  getState: Ask<EngineState>;
  submitQueue: Ask<unknown, [queue: { json: string }]>;
  setQueueSnapshot: Ask<unknown, [queue: { json: string }]>;
  /** Whether the page listens. */
  setQueueLive: Ask<unknown, [page: { live: boolean }]>;
  ackSkip: Ask<unknown>;
  ackPendingSkip: Ask<unknown>;
  setChrome: Ask<
    unknown,
    [chrome: { title?: string; artist?: string; genre?: string; coverUrl?: string; favorited?: boolean }]
  >;
  /** Readies a track in the second player. */
  warmOther: Ask<unknown, [track: EngineTrack]>;
  takeOther: Ask<{ ok: NativeFlag; ready: NativeFlag; sameId: NativeFlag }, [of: { trackId: string }]>;
  restoreKept: Ask<{ ok: NativeFlag; native: NativeFlag }, [how?: { play?: boolean }]>;
  /** Keeps the app alive while the page itself sounds. */
  start: Ask<unknown>;
  stop: Ask<unknown>;
  stopEngine: Ask<unknown>;
  removeAllListeners: Ask<unknown>;
}

export interface EngineError extends Loose {
  errorCode?: number | string;
  errorCodeName?: string;
  message?: string;
  stack?: string;
  cause?: string;
  url?: string;
  title?: string;
  expiresAt?: number;
  trackId?: string;
  prepareSeq?: number;
  http?: number;
  stale?: NativeFlag;
  standbyFail?: NativeFlag;
  android_release?: string;
  device?: string;
}

export interface EngineEnded {
  trackId: string;
  last: NativeFlag;
  /** The engine went on by itself. */
  javaNext: NativeFlag;
  stale: NativeFlag;
  sameTrack: NativeFlag;
  hasUrl: NativeFlag;
  itemN: number;
  randomLive: NativeFlag;
  queueLive: NativeFlag;
}

export interface EngineSkip {
  dir: 'next' | 'prev' | 'ended';
  nativeAdvanced: NativeFlag;
  trackId: string;
}

export interface EnginePlaying {
  playing: NativeFlag;
  trackId: string;
  /** The engine's own clock, in ms. */
  at: number;
}

export interface EnginePcm {
  rms: number;
  /** Bytes around 128. */
  samples: number[];
}

export type ScreenLayout = 'short' | 'long' | 'land';

/** A row of lyrics. Times in seconds; rows without them run from 0 to 999999. */
export interface ScreenCue {
  start: number;
  end: number;
  text: string;
  /** A title or author row. */
  meta: boolean;
  /** Syllables joined by spaces. */
  py: string;
  yi: string;
  align: 'center' | 'left';
  breakLines: string[];
}

export interface ScreenLyrics {
  timed: boolean;
  cues: ScreenCue[];
  /** The same cues, for shells that take no lists. */
  cuesJson: string;
  hasPinyin: boolean;
  hasTrans: boolean;
}

export interface ScreenTrack extends ScreenLyrics {
  title: string;
  artist: string;
  coverUrl: string;
  trackId: string;
  /** The user's two switches. */
  pinyin: boolean;
  translation: boolean;
  noSrtHint: boolean;
  modeId: string;
  immersive: boolean;
  chromeLayout: ScreenLayout;
  coverHex: string;
  scenicUrl: string;
  sheet: boolean;
  /** The opening follows a tap on the mini player. */
  miniExpand?: boolean;
}

/** How a mode is drawn. */
export interface ScreenSpec {
  id: string;
  nativeUi: boolean;
  chrome: string;
  bg: string;
  lyric: string;
  vinyl: boolean;
  extras: Record<'hasAudio' | 'hasEffect' | 'paperInk', boolean> &
    Record<'audioAsset' | 'effectId' | 'bgAsset' | 'vinylDisc' | 'vinylArm', string> &
    Record<'seekFill' | 'seekTrack' | 'seekText', string>;
}

export interface ScreenMode {
  id: string;
  label: string;
  immersive: boolean;
  spec: ScreenSpec;
}

/** Without `spec` only the colour changes; with `warmUrl` a picture is loaded ahead and nothing changes. */
export interface ScreenVisual {
  id: string;
  immersive?: boolean;
  coverHex?: string;
  scenicUrl?: string;
  spec?: ScreenSpec;
  specJson?: string;
  warmUrl?: string;
}

/** `queueJson` holds rows of `id`, `title` and `artist`. */
export interface ScreenQueue {
  queueJson: string;
  queueIndex: number;
  count: number;
}

/** The state of the screen's keys. The screen merges what it is sent. */
export type ScreenActions = Partial<
  Record<
    'favorited' | 'liked' | 'downloaded' | 'study' | 'myRead' | 'myReadPlaying' | 'myReadLock',
    boolean
  > &
    Record<'followRead' | 'followRec' | 'followArmed' | 'followPause' | 'followAloud', boolean> &
    Record<'commentCount' | 'followCount' | 'likeN' | 'favN', number> & { pickLabel: string }
>;

export type ScreenFx = Record<'hasEffect' | 'hasAudio' | 'effectOn' | 'audioOn', boolean>;

/** The native player screen. Its state records differ from shell to shell. */
export interface PlayerUiPlugin {
  isAvailable: Ask<unknown>;
  /** Settles once the screen shows. It reads clock and play state from the engine. */
  open: Ask<Loose | undefined, [track: ScreenTrack]>;
  /** `closed` follows within 400 ms, unless a newer `open` was taken. */
  close: Ask<unknown, [how?: { sheet?: boolean }]>;
  updateTrack: Ask<unknown, [track: ScreenTrack]>;
  bindCover: Ask<unknown, [cover: { coverUrl: string; coverHex: string }]>;
  setVisual: Ask<unknown, [visual: ScreenVisual]>;
  setQueue: Ask<unknown, [queue: ScreenQueue]>;
  setModes: Ask<unknown, [modes: { modesJson: string; modes: ScreenMode[]; activeId: string }]>;
  setLoop: Ask<unknown, [loop: { label: string; mode: string }]>;
  setSleep: Ask<unknown, [sleep: { label: string; active: boolean }]>;
  setActionChrome: Ask<unknown, [chrome: ScreenActions]>;
  setSuspended: Ask<unknown, [suspended: { on: boolean }]>;
  setChromeLayout: Ask<unknown, [chrome: { layout: ScreenLayout }]>;
  setFxChrome: Ask<unknown, [chrome: ScreenFx]>;
  toggleEffect: Ask<{ on: NativeFlag }>;
  getEffect: Ask<{ on: NativeFlag }>;
  toggleAmbient: Ask<{ on: NativeFlag; error?: string }>;
  getAmbient: Ask<{ on: NativeFlag; error?: string }>;
  stopAmbient: Ask<unknown>;
  toast: Ask<unknown, [toast: { message: string; duration?: number }]>;
  getChromeState: Ask<Loose, [of: { kind: 'layout' | 'lyrics' | 'fog'; hits?: boolean }]>;
  getLyricsState: Ask<Loose>;
  getQueueState: Ask<{ count: number }>;
  skinEngine: Ask<{ engine: number; disk: NativeFlag }>;
  /** Writes `lumora-skins/<id>/<path>` in the app's data directory. */
  saveSkinFile: Ask<{ ok: NativeFlag }, [file: { id: string; path: string; base64: string }]>;
  /** The next four reject with "no-wechat" or "UNIMPLEMENTED" in the text. */
  shareToWeChat: Ask<unknown, [link: { url: string }]>;
  savePdf: Ask<unknown, [file: { name: string; base64: string }]>;
  sharePdfToWeChat: Ask<unknown, [file: { name: string; base64: string }]>;
  exportAudio: Ask<
    unknown,
    [audio: { url: string; name: string; mode: 'save' | 'wechat'; headers: Record<string, string> }]
  >;
}

export interface FollowReadUpload {
  url: string;
  session: string;
  workId: string | number;
  cueCount: number;
  durationMs: number;
  cueMs: unknown;
  kind: string;
  wavPath?: string;
  clientKey?: string;
}

export interface FollowReadSaved extends Loose {
  ok: NativeFlag;
  takeId?: string | number;
  take_id?: string | number;
  wavPath?: string;
}

export interface FollowReadPlugin {
  isAvailable: Ask<unknown>;
  requestMic: Ask<unknown>;
  begin: Ask<unknown, [work: { workId: string | number }]>;
  pauseStart: Ask<Loose, [part: { cueI: number; durationMs: number; gen: number }]>;
  pauseStop: Ask<Loose, [part: { gen: number }]>;
  hasParts: Ask<{ n: number }>;
  discard: Ask<unknown>;
  /**
   * Writes the take to a file that is found by its `clientKey`, also after the app has ended, and only then uploads it.
   * It is as long as `cueMs` says. From the call on `begin` may start the next one. `ok` 0: the file waits for `uploadPending`.
   */
  save: Ask<FollowReadSaved, [take: FollowReadUpload]>;
  /** Without a `wavPath` it looks for the `clientKey`. Rejects with "no-wav" when the phone has no such file. */
  uploadPending: Ask<FollowReadSaved, [take: FollowReadUpload]>;
  discardPending: Ask<unknown, [take: { clientKey?: string; wavPath?: string }]>;
}

export interface VideoState {
  positionMs: number;
  durationMs: number;
  playing: boolean;
  ended: boolean;
}

export interface VideoPlugin {
  prepare: Ask<unknown, [video: { url: string; title: string; workId: string }]>;
  play: Ask<unknown>;
  pause: Ask<unknown>;
  seek: Ask<unknown, [to: { ms: number }]>;
  getState: Ask<VideoState>;
  preload: Ask<unknown, [video: { url: string }]>;
  takePreload: Ask<{ ready: boolean }>;
  setLandscape: Ask<unknown, [landscape: { on: boolean }]>;
  detach: Ask<unknown>;
}

/** The layer that the phone draws behind the page. */
export interface GlBgPlugin {
  setActive: Ask<{ on: NativeFlag }, [layer: { on: boolean; kind: 'cloud' | 'off'; base?: string }]>;
  concealWeb: Ask<unknown, [none: Record<string, never>]>;
  revealWeb: Ask<unknown, [none: Record<string, never>]>;
}

export interface SkinZipPlugin {
  download: Ask<{ http: number; len: number }, [pack: { url: string; id: string; knownBytes: number }]>;
  readChunk: Ask<
    { n: number; b64: string; eof: NativeFlag },
    [part: { id: string; offset: number; max: number }]
  >;
}

export interface WxLoginPlugin {
  /** Settles once WeChat is open; the outcome comes to `LmrWxBind.onNativeResult` on resume. */
  startLogin: Ask<unknown, [purpose: { mode: 'login' | 'bind' | 'rebind' }]>;
}

export interface NativePlugins {
  Splash: SplashService;
  Preferences: PreferencesService;
  Lifecycle: LifecycleService;
  Files: FilesService;
  Network: NetworkService;
  Cookies: CookiesService;
  Clipboard: ClipboardService;
  Browser: BrowserService;
  Vault: VaultService;
  LumoraBoot: BootPlugin;
  LumoraCrashLog: CrashLogPlugin;
  LumoraStatusBar: StatusBarPlugin;
  LumoraPlayback: PlaybackPlugin;
  LumoraPlayerUi: PlayerUiPlugin;
  LumoraFollowRead: FollowReadPlugin;
  LumoraVideo: VideoPlugin;
  LumoraGlBg: GlBgPlugin;
  LmrSkinZip: SkinZipPlugin;
  LmrWxLogin: WxLoginPlugin;
}

/** What each plugin tells, by event name. */
export interface NativeEvents {
  Lifecycle: {
    backButton: { canGoBack: boolean };
    appStateChange: { isActive: boolean };
    pause: undefined;
    resume: undefined;
  };
  Network: { statusChange: NetworkStatus };
  LumoraStatusBar: { insets: Partial<Insets> };
  LumoraPlayback: {
    engineError: EngineError;
    engineEnded: EngineEnded;
    engineSkip: EngineSkip;
    enginePlaying: EnginePlaying;
    enginePcm: EnginePcm;
    engineFavorite: undefined;
  };
  LumoraPlayerUi: {
    opened: undefined;
    sheetOut: undefined;
    closed: undefined;
    lyricChrome: { pinyin?: boolean; translation?: boolean };
    lyricViewToggle: undefined;
    queuePick: { index: number };
    modeSheet: undefined;
    modePick: { id: string };
    lock: { locked: boolean };
    lockChrome: { locked: boolean; autoHidden: boolean; layout: string; shown: boolean };
    orient: { rotated: boolean };
    loopCycle: undefined;
    sleepPick: { seconds: number };
    action: { kind: string };
  };
  LumoraVideo: { progress: VideoState };
  LmrSkinZip: { progress: { id: string; loaded: number; total: number } };
}
