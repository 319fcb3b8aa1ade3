/** Which addresses are the app's own servers: only they are told about the phone and its session. */
function originOf(address: string | undefined): string {
  // Data can be megabytes long, and belongs to nobody.
  if (!address || address.startsWith('data:')) return '';
  try {
    return new URL(address, location.href).origin;
  } catch {
    return '';
  }
}

/** Whether a request to the address, relative to the page or absolute, reaches a server of ours. */
export function isOwnServer(address: string): boolean {
  const config = window.LMR_CONTENT_CONFIG;
  const own = [
    location.href,
    window.LmrNativeConfig?.apiBase() ?? config?.apiBase,
    config?.contentApiBase,
    window.LmrNativeConfig?.syncApiBase(),
    config?.mediaBase,
  ];
  const origin = originOf(address);
  return origin !== '' && own.map(originOf).includes(origin);
}

/** "1" in the shell, else "0"; requests for sounds and updates say "1" in a browser too. */
export const APP_HEADER = 'X-Lumora-App';
export const SESSION_HEADER = 'X-Lumora-Session';

const isSessionHeader = (name: string) => name.toLowerCase() === SESSION_HEADER.toLowerCase();

/** Audio also lies on hosts of others, and the session is none of their business. */
export function headersFor(url: string, headers: Record<string, string>): Record<string, string> {
  if (isOwnServer(url)) return headers;
  return Object.fromEntries(Object.entries(headers).filter(([name]) => !isSessionHeader(name)));
}
