/** Covers come as paths of the media host; styles and requests need the whole address. */
const COMPLETE = /^(https?:\/\/|\/\/|data:|blob:)/i;
/** Folders of the media host, whatever host the page itself comes from. */
const MEDIA_FOLDER = /^\/(images|tu|avasuiji|yp|avatar)\//i;

export function fullAddress(path: string): string {
  const { mediaBase } = window.LMR_CONTENT_CONFIG!;
  if (!path.trim()) return '';
  if (COMPLETE.test(path)) return path;
  if (MEDIA_FOLDER.test(path)) return mediaBase + path;
  try {
    return new URL(path, document.baseURI).href;
  } catch {
    return `${mediaBase}/${path.replace(/^\/+/, '')}`;
  }
}

/** The address as a value of a style, whatever characters it holds. */
export function cssUrl(address: string): string {
  const text = address
    .replace(/["\\]/g, '\\$&')
    .replace(/[\n\r\f]/g, sign => `\\${sign.charCodeAt(0).toString(16)} `);
  return `url("${text}")`;
}
