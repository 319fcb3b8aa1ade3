import { readText, removeStored } from '../../kernel/storage';

const HOLD_KEY = 'lmr_ota_hold_play';

/** After an update has reloaded the page nothing sounds until the user asks for it. */
export function otaHoldPlay(): boolean {
  return readText(HOLD_KEY, '', 'session') === '1';
}

export function releaseOtaHoldPlay(): void {
  removeStored(HOLD_KEY, 'session');
}
