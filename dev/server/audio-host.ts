/**
 * Host of the sound addresses given to the native shell, whose engine takes only https. The stand-in
 * engine asks this server instead.
 */
export const AUDIO_HOST = 'https://audio.lumora.invalid';
/** Marks the requests from inside the shell, which get such addresses. */
export const SHELL_HEADER = 'x-stand-in-shell';
