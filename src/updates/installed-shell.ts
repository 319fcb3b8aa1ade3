import { nativePlugin } from '../kernel/native-bridge';
import { withinOrNull } from '../kernel/request/within';
import { wholeNumber } from '../kernel/text/whole-number';
import { cleanShellName } from './revision';

export interface InstalledShell {
  code: number;
  name: string;
}

const ANSWER_MS = 3000;

/** Null in a browser, and when the shell doesn't say. */
export async function askInstalledShell(): Promise<InstalledShell | null> {
  const info = await withinOrNull(ANSWER_MS, nativePlugin('Lifecycle', 'info')?.info());
  return info && { code: wholeNumber(info.build ?? info.versionCode), name: cleanShellName(info.version) };
}

export const localVersionCode = async (): Promise<number> => (await askInstalledShell())?.code ?? 0;

/** The query by which the server chooses what fits this shell. */
export const shellQuery = (code: number): string => `?t=${Date.now()}${code > 0 ? `&apk_code=${code}` : ''}`;
