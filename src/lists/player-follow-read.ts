/*
 * Publishes createReader on window as create; no reader is made until a caller asks.
 */
import { createReader } from '../player-shell/follow-read/reader';

window.LmrFullPlayerFollow = { create: createReader };
