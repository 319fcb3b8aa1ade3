/** The address as it is joined with a path. */
export const withoutEndSlashes = (address: string): string => address.replace(/\/+$/, '');

/** Where recordings go, from the page itself or from the shell's recorder, at once or later. */
export const TAKE_UPLOAD_PATH = 'api/follow-read/upload.php';
