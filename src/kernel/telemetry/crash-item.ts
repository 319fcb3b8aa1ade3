import { isPlainObject } from '../is-plain-object';
import { type CrashFacts, deviceModelCode } from './crash-facts';

/** A row of the crash log, as it is stored, handed to the shell and uploaded. */
export interface CrashItem {
  source: string;
  level: string;
  message: string;
  stack: string;
  page_url: string;
  app_version: string;
  ota_revision: string;
  android_release: string;
  device: string;
  native_engine: boolean;
  /** JSON text of an object. */
  extra: string;
}

/** What a reporter gives: any of the fields, and `extra` as an object or as JSON text. */
export type CrashReport = { [Field in keyof CrashItem]?: unknown };
export type Extra = Record<string, unknown>;

const EXTRA_LIMIT = 8000;
export const STACK_LIMIT = 12_000;
export const MESSAGE_LIMIT = 512;

const IGNORED =
  /ResizeObserver loop|crash-log\.php|ERR_BLOCKED_BY_CLIENT|chrome-extension:|moz-extension:|favicon\.ico|Script error\.?$/i;

const SECRETS = new Set(
  'token access_token refresh_token session session_id phone mobile tel password passwd secret cookie authorization api_key apikey'.split(
    ' ',
  ),
);

export const isIgnored = (text: string): boolean => IGNORED.test(text);

/** Hides secret-named fields, also those of the objects directly inside. */
export function mask(extra: Extra, depth = 1): Extra {
  const entries = Object.entries(extra).map(([name, value]) => {
    if (SECRETS.has(name.toLowerCase())) return [name, (value ?? '') === '' ? value : '***'];
    return [name, depth > 0 && isPlainObject(value) ? mask(value, depth - 1) : value];
  });
  return Object.fromEntries(entries);
}

/** JSON within the limit that is still JSON: the longest field is halved until all of it fits. */
function toLimitedJson(extra: Extra): string {
  let text = JSON.stringify(extra);
  const fields: Extra = text.length > EXTRA_LIMIT ? JSON.parse(text) : {};
  while (text.length > EXTRA_LIMIT) {
    const sizes = Object.entries(fields).map(
      ([name, value]) => [JSON.stringify(value).length, name] as const,
    );
    const [size, name] = sizes.reduce((longest, next) => (next[0] > longest[0] ? next : longest));
    if (size < 32) return JSON.stringify({ open: fields.open, seq: fields.seq });
    const value = fields[name];
    const written = typeof value === 'string' ? value : JSON.stringify(value);
    fields[name] = written.slice(0, written.length / 2);
    text = JSON.stringify(fields);
  }
  return text;
}

function toObject(extra: unknown): Extra {
  if (isPlainObject(extra)) return extra;
  try {
    const parsed: unknown = typeof extra === 'string' ? JSON.parse(extra) : null;
    return isPlainObject(parsed) ? parsed : {};
  } catch {
    return {};
  }
}

/** Completes a report. The marks of the run land in the reporter's own `extra`. */
export function enrich(report: CrashReport, facts: CrashFacts): CrashItem {
  const text = (value: unknown, fallback: string, limit = Infinity) =>
    String(value || fallback).slice(0, limit);
  const extra = toObject(report.extra);
  facts.addCrumbs(extra);
  let extraText = '';
  try {
    extraText = toLimitedJson(mask(extra));
  } catch {
    // A circular extra can't be written; the row goes without it.
  }
  return {
    source: text(report.source, 'js'),
    level: text(report.level, 'error'),
    message: text(report.message, 'unknown', MESSAGE_LIMIT),
    stack: text(report.stack, '', STACK_LIMIT),
    page_url: text(report.page_url, location.href, 512),
    app_version: text(report.app_version, facts.appVersion(), 32),
    ota_revision: text(report.ota_revision, facts.otaRevision(), 32),
    android_release: text(report.android_release, '', 16),
    device: deviceModelCode(text(report.device, '')).slice(0, 32),
    native_engine: report.native_engine === true || report.native_engine === 1 || facts.nativeEngineOn(),
    extra: extraText,
  };
}
