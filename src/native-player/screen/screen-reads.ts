/** Calls to the screen and looks at the page. Nothing is kept here, so every script may import it. */
import {
  isOn,
  type Loose,
  type NativeFlag,
  nativePlugin,
  type PlayerUiPlugin,
} from '../../kernel/native-bridge';
import { isScreenOpen } from '../../kernel/player-phase';
import { flag, probe } from '../../kernel/probe';
import { within } from '../../kernel/request/within';
import type { NativeModeSpec } from '../../player-shell/mode/mode-spec';
import type { ScreenState } from './screen-state';

type Call = keyof PlayerUiPlugin;

/** A call that never answers must not hold up the change of modes, which waits for it. */
export const PATIENCE_MS = 2500;

export const offers = (call: Call) => nativePlugin('LumoraPlayerUi', call) !== null;

type Answer<Name extends Call> = Awaited<ReturnType<PlayerUiPlugin[Name]>> | undefined;

/** The call itself, however long it takes; undefined when this shell lacks it. */
export async function call<Name extends Call>(
  name: Name,
  ...args: Parameters<PlayerUiPlugin[Name]>
): Promise<Answer<Name>> {
  const screen = nativePlugin('LumoraPlayerUi', name);
  return screen ? Reflect.apply(screen[name], screen, args) : undefined;
}

/** The screen's answer. Rejects when the call fails or keeps silent. */
export const ask = <Name extends Call>(name: Name, ...args: Parameters<PlayerUiPlugin[Name]>) =>
  within(PATIENCE_MS, call(name, ...args));

/** For calls whose failure changes nothing. True when the screen has taken it. */
export async function tell<Name extends Call>(
  call: Name,
  ...args: Parameters<PlayerUiPlugin[Name]>
): Promise<boolean> {
  if (!offers(call)) return false;
  return ask(call, ...args).then(
    () => true,
    () => false,
  );
}

/** What the screen reports of itself. Shells differ in which fields they have, and in how they write them. */
export interface Report {
  raw: Loose;
  has(field: string): boolean;
  n(field: string, absent?: number): number;
  text(field: string): string;
  upper(field: string): string;
  on(field: string): boolean;
  /** The fields of these names, separated by spaces, for a probe. */
  numbers(fields: string, absent?: number): Loose;
  texts(fields: string): Loose;
  flags(fields: string): Loose;
}

export function readReport(raw: Loose): Report {
  const has = (field: string) => raw[field] !== undefined && raw[field] !== null;
  const n = (field: string, absent = 0) =>
    has(field) && Number.isFinite(Number(raw[field])) ? Number(raw[field]) : absent;
  const text = (field: string) => String(raw[field] ?? '');
  const on = (field: string) => isOn(raw[field] as NativeFlag) || n(field) > 0;
  const copy = (fields: string, read: (field: string) => unknown) =>
    Object.fromEntries(
      fields
        .trim()
        .split(/\s+/)
        .map(field => [field, read(field)]),
    );
  return {
    raw,
    has,
    n,
    text,
    on,
    upper: field => text(field).toUpperCase(),
    numbers: (fields, absent) => copy(fields, field => n(field, absent)),
    texts: fields => copy(fields, text),
    flags: fields => copy(fields, field => flag(on(field))),
  };
}

export type ReportKind = 'layout' | 'lyrics' | 'fog';

export async function nativeChromeState(kind: ReportKind = 'layout', hits = false): Promise<Report | null> {
  const raw = await ask('getChromeState', hits ? { kind, hits } : { kind });
  return raw ? readReport(raw) : null;
}

export async function nativeChromeLayoutAndLyrics(): Promise<Report> {
  const layout = await nativeChromeState('layout');
  return readReport({ ...layout?.raw, ...(await nativeChromeState('lyrics'))?.raw });
}

/** The layout, with those fields that only the fog's own report has right. */
export async function layoutWithFog(hasFog: boolean): Promise<Report | null> {
  const layout = await nativeChromeState('layout');
  const fog = layout && hasFog ? await nativeChromeState('fog') : null;
  if (!fog) return layout;
  const { glOn, fogShown, fogRun, glParent } = fog.raw;
  return readReport({ ...layout!.raw, glOn, fogShown, fogRun, glParent });
}

/** Views report 0 for visible, 4 for invisible and 8 for gone. */
export const isUnseen = (code: number) => code === 4 || code === 8;
export const isOverlayGone = ({ on, n }: Report) => !on('showing') || isUnseen(n('overlayVis'));

export const layerFacts = (report: Report | null) => ({
  showing: flag(report?.on('showing')),
  overlayVis: report?.n('overlayVis') ?? -1,
  webAbove: report ? flag(report.on('webAbove')) : -1,
});

export const fullPlayerApi = () => window.LmrFullPlayerView?.active;
export const currentFullModeId = (): string => fullPlayerApi()?.getModeId() ?? '';

/** Before the player's own script has run, no mode wants the screen. */
const NO_SPEC = { nativeUi: false, chrome: '', bg: 'none', lyric: '', vinyl: false, extras: {} };

export const nativeModeSpec = (id = ''): NativeModeSpec =>
  window.LmrPlayerModeRegistry?.nativeModeSpec(id || currentFullModeId()) ?? (NO_SPEC as NativeModeSpec);
export const nativeUsesFog = (id = '') => nativeModeSpec(id).bg === 'fog';
export const usesNativeImmersiveChrome = (id = '') => nativeModeSpec(id).chrome === 'immersive';
export const isClassicShellMode = () => ['color', 'image', 'minimal'].includes(currentFullModeId());

export const find = (selector: string) => document.querySelector<HTMLElement>(selector);
export const playerPanel = () => find('#panel-player');
export const rootHas = (name: string) => document.documentElement.classList.contains(name);
export const bodyHas = (name: string) => document.body.classList.contains(name);
export const panelHas = (name: string) => playerPanel()?.classList.contains(name) ?? false;

/** Empty without the element. */
export function styleOf(selector: string, property: string): string {
  const element = find(selector);
  return element ? getComputedStyle(element).getPropertyValue(property) : '';
}

export async function afterFrame(env: ScreenState, frames = 1): Promise<void> {
  for (let frame = 0; frame < frames; frame++) await new Promise(requestAnimationFrame);
  if (!isScreenOpen()) return;
  const openMs = Date.now() - env.nativePerfOpenAt;
  probe('native-perf.tick', { reason: 'tick', key: 'perf-tick', openMs, jankMs: 0 });
}
