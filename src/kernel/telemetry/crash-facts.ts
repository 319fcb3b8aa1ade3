import { isPlainObject } from '../is-plain-object';
import { isNativeBridge } from '../native-bridge';
import type { PartRegistry } from '../part-registry';
import { readJson, readText, writeText } from '../storage/storage';
import { ENGINE_KEY, ENTRY_META_KEY, REVISION_KEY } from '../storage/stored-keys';

/** What the crash log knows about the phone, the app and the run. */
export interface CrashFacts {
  appVersion(): string;
  otaRevision(): string;
  nativeEngineOn(): boolean;
  /** Marks that tie the rows of one run together; those that are there stay. */
  addCrumbs(extra: Record<string, unknown>): void;
}

/** What the crash log uses of the native runtime facade, once that has registered itself. */
export interface NativeAppPart {
  nativeRequestHeaders?(extra: Record<string, string>): Record<string, string>;
  isNativeEngineFlagOn?(): boolean;
}

const OPEN_KEY = 'lmr_crash_open_v1';

/** Versions and revisions that stand for "not known". */
export const known = (value: unknown): string =>
  value === null || value === undefined || value === '' || String(value) === '0' ? '' : String(value);

function appVersion(): string {
  const gate = window.LmrNativeApk?.apkGate;
  const name = String(gate?.localName ?? '').replace(/^v/i, '');
  const code = Number(gate?.localCode);
  if (name && name !== '1.0' && name !== '1.0.0' && !/^\d+$/.test(name)) return name;
  return name === '1.0' && Number.isInteger(code) && code > 0 ? `1.0.${code}` : '';
}

function openId(): string {
  const stored = readText(OPEN_KEY, '', 'session');
  if (stored) return stored;
  const start = `o${Date.now().toString(36)}`;
  const id = start + Math.random().toString(36).slice(2, 8);
  return writeText(OPEN_KEY, id, 'session') ? id : start;
}

export function createCrashFacts(parts: PartRegistry): CrashFacts {
  let rows = 0;
  return {
    appVersion,
    otaRevision() {
      const entry = () => readJson<{ revision?: unknown }>(ENTRY_META_KEY, {}, isPlainObject, 'session');
      return known(parts.part('ota.revision')) || known(readText(REVISION_KEY)) || known(entry().revision);
    },
    nativeEngineOn() {
      if (parts.part<NativeAppPart>('native.app')?.isNativeEngineFlagOn?.() === true) return true;
      return isNativeBridge() && !['0', 'off'].includes(readText(ENGINE_KEY));
    },
    addCrumbs(extra) {
      extra.open ||= openId();
      extra.seq = extra.seq === undefined || extra.seq === null || extra.seq === '' ? ++rows : extra.seq;
    },
  };
}

const MODEL = '[A-Za-z0-9][A-Za-z0-9-]{2,31}';
const LAST_WORD = new RegExp(`(?:^|\\s)(${MODEL})$`);
const MODEL_OF_AGENT = new RegExp(`;\\s*(${MODEL})\\s+Build/`, 'i');

/** The short model code of a phone, from what a plugin tells or from the user agent. */
export function deviceModelCode(given: string, userAgent = navigator.userAgent): string {
  const device = given.trim();
  if (device && !/^Mozilla\//i.test(device)) {
    if (!/\s/.test(device) && device.length <= 32) return device;
    const word = LAST_WORD.exec(device)?.[1];
    if (word) return word;
  }
  return MODEL_OF_AGENT.exec(userAgent || device)?.[1] ?? '';
}

/** An empty picture source resolves to the page itself. */
export function isPageAddress(url: string): boolean {
  return /\/index\.html($|[?#])/i.test(url) || url === location.href;
}
