/** Tells a fresh install from a relaunch and from a new shell over an old one. It serves only the reports. */
import { savePreference } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import { wholeNumber } from '../../kernel/text/whole-number';
import { localVersionCode } from '../installed-shell';
import { readPreference } from '../records';
import { disk } from './folders';

const INSTALL_STAMP_PREF = 'lmr_install_stamp_v1';
const INSTALL_STAMP_FILE = 'lmr-install-stamp.json';

interface Stamp {
  id: string;
  firstCode: number;
  lastCode: number;
}

export interface InstallKind {
  installKind: 'wipe' | 'same' | 'overlay';
  code: number;
}

/**
 * A failed read, text that is not JSON and a stamp without an id all end as null, so callers have
 * one kind of absence to handle.
 */
async function toStamp(text: Promise<string>): Promise<Stamp | null> {
  const stamp = await text.then(JSON.parse).catch(() => null);
  return stamp?.id ? stamp : null;
}

async function readInstallStamp(): Promise<Stamp | null> {
  const inFile = disk()
    .readText({ path: INSTALL_STAMP_FILE })
    .then(file => file.data);
  // The preference is a second copy, read only when the file yields no usable stamp.
  return (await toStamp(inFile)) ?? toStamp(readPreference(INSTALL_STAMP_PREF));
}

export async function resolveInstallKind(): Promise<InstallKind> {
  const [code, stamp] = await Promise.all([localVersionCode(), readInstallStamp()]);
  const lastCode = wholeNumber(stamp?.lastCode);
  // No stamp gives "wipe". A stamp with lastCode 41 gives "same" under shell 41 and "overlay"
  // under shell 42.
  const installKind = !stamp ? 'wipe' : lastCode === code ? 'same' : 'overlay';
  const id = String(stamp?.id ?? `s${Date.now().toString(36)}${Math.random().toString(36).slice(2, 8)}`);
  const firstCode = stamp?.firstCode || code;
  // The id and the first code are carried over from the old stamp. A code of 0 means that the
  // shell did not say, so the last known code is kept instead.
  const text = JSON.stringify({ id, firstCode, lastCode: code || lastCode });
  // Nobody waits for these writes, and allSettled absorbs their failures, so storage can neither
  // delay nor fail the run that asked.
  void Promise.allSettled([
    disk().write({ path: INSTALL_STAMP_FILE, text }),
    savePreference(INSTALL_STAMP_PREF, text),
  ]);
  const key = `install-${installKind}`;
  probe('ota.install.kind', {
    reason: installKind,
    key,
    installKind,
    code,
    firstCode,
    lastCode,
    stamp: id.slice(0, 12),
  });
  return { installKind, code };
}
