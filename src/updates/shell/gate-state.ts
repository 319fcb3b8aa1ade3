import { readNumber, removeStored, writeText } from '../../kernel/storage/storage';
import { APK_FTP_HREF, DEFAULT_FILE_NAME } from './package-links';

const INSTALL_ACK_KEY = 'lmr_apk_install_ack';

export type GateState = ReturnType<typeof createGateState>;

/** All that the page knows about the installed shell and the newest one. Codes are build numbers, 0 for none. */
export function createGateState() {
  return {
    checked: false,
    /** The server did not answer the last check. What is known from before stays. */
    unanswered: false,
    /** The server no longer serves the installed build. */
    required: false,
    /** There is a newer build, and it may wait. */
    optional: false,
    waiting: null as Promise<boolean> | null,
    minSupportedCode: 0,
    remoteCode: 0,
    localCode: 0,
    localName: '',
    remoteName: '',
    releaseChannel: '',
    betaName: '',
    betaOta: '',
    stableName: '',
    stableOta: '',
    apkUrl: APK_FTP_HREF,
    /** The package on the site, for when the object storage fails. */
    apkFtpUrl: APK_FTP_HREF,
    apkFileName: DEFAULT_FILE_NAME,
    dlStartedCode: 0,
    dlToastCode: 0,
    installAck: 0,
    uiOn: false,
    uiEnsureReason: '',
  };
}

/** The user has agreed to install the newest build, and is not asked again until the app starts anew. */
export function isAcknowledged(state: GateState): boolean {
  state.installAck ||= readNumber(INSTALL_ACK_KEY, 0, 'session');
  return state.remoteCode > 0 && state.installAck === state.remoteCode;
}

export function acknowledge(state: GateState, code: number): void {
  state.installAck = code;
  if (code) writeText(INSTALL_ACK_KEY, String(code), 'session');
  else removeStored(INSTALL_ACK_KEY, 'session');
}

export const isDownloading = ({ remoteCode, dlStartedCode }: GateState): boolean =>
  remoteCode > 0 && remoteCode === dlStartedCode;
