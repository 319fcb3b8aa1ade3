/** What every native module asks first: which server, which platform; and the table in which they find each other. */

import { buildSettings } from '../kernel/build-settings';
import { isNativeApp } from '../kernel/native-bridge';
import { createPartRegistry } from '../kernel/part-registry';
import { withoutEndSlashes } from '../kernel/request/address';
import { mendAnswer } from '../kernel/request/mend-answer';
import { toast } from '../kernel/toast';
import type { UserBootstrap } from '../kernel/user';

export interface NativeConfig {
  /** When the native modules came to life, in ms. */
  livingAtMs: number;
  /** The configuration in force: of the updater once it has one, else of the page. */
  cfg(): { apiBase?: string };
  /** Without a slash at the end, like all bases. */
  apiBase(): string;
  syncApiBase(): string;
  isNative(): boolean;
  /** The full address of a path on the server. */
  absApi(path: string): string;
  /** Where the session cookie belongs. */
  cookieOriginUrl(): string;
  parseJsonResponse<T = unknown>(response: Response): Promise<T | null>;
  nativeToast(message: string): void;
  isOfflineNow(): boolean;
  nativePart<T = unknown>(name: string): T | null;
  nativePartRegister(name: string, api: unknown): void;
}

/** Why an answer could not be used. */
export interface AnswerError extends Error {
  httpStatus: number;
  /** Length and beginning of a body that is no JSON. */
  nBody?: number;
  head?: string;
}

declare global {
  interface Window {
    LmrNativeConfig?: NativeConfig;
    lmrAbsApi?: NativeConfig['absApi'];
  }
}

const HEAD_LENGTH = 80;

function answerError(message: string, fields: Omit<AnswerError, keyof Error>): AnswerError {
  return Object.assign(new Error(message), fields);
}

async function parseJsonResponse<T>(response: Response): Promise<T | null> {
  const text = await response.text();
  const httpStatus = response.status || 0;
  let body: unknown = null;
  try {
    if (text) body = mendAnswer(JSON.parse(text));
  } catch {
    const head = text.replace(/\s+/g, ' ').slice(0, HEAD_LENGTH);
    throw answerError('服务器响应异常', { httpStatus, nBody: text.length, head });
  }
  const { success, message } = (body ?? {}) as { success?: boolean; message?: string };
  // An error page of the server's own may still carry a good answer.
  if (response.ok || success === true) return body as T | null;
  throw answerError(message || `HTTP ${httpStatus}`, { httpStatus });
}

export function createNativeConfig(): NativeConfig {
  const parts = createPartRegistry();

  const cfg = () => parts.part<{ apiBase?: string }>('native.appConfig') ?? window.LMR_CONTENT_CONFIG ?? {};
  const apiBase = () => withoutEndSlashes(cfg().apiBase || buildSettings.apiBase);

  function bootstrapData(): Partial<UserBootstrap> {
    return (
      parts.part<UserBootstrap>('native.bootstrapData') ?? window.LmrNativeBootstrap?.readBootstrap() ?? {}
    );
  }

  return {
    livingAtMs: Date.now(),
    cfg,
    apiBase,
    syncApiBase() {
      // Every request asks for it, also the one that would correct the stored record.
      const { sync_api_base: own } = bootstrapData();
      return withoutEndSlashes(own && typeof own === 'string' ? own : `${apiBase()}/sync/api`);
    },
    isNative: isNativeApp,
    absApi(path) {
      const rest = String(path ?? '').replace(/^(\.\/|\/)/, '');
      return /^https?:\/\//i.test(rest) ? rest : `${apiBase()}/${rest}`;
    },
    cookieOriginUrl() {
      try {
        return new URL(apiBase()).origin;
      } catch {
        return new URL(buildSettings.apiBase, location.href).origin;
      }
    },
    parseJsonResponse,
    nativeToast: toast,
    isOfflineNow: () => navigator.onLine === false,
    nativePart: parts.part,
    nativePartRegister: parts.register,
  };
}

export function installNativeConfig(): void {
  window.LmrNativeConfig = createNativeConfig();
  window.lmrAbsApi = window.LmrNativeConfig.absApi;
}
