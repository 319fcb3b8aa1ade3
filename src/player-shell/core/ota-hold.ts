import { readText, removeStored } from '../../kernel/storage/storage';
import { HOLD_PLAY_KEY } from '../../kernel/storage/stored-keys';

/** After an update has reloaded the page nothing sounds until the user asks for it. */
export function otaHoldPlay(): boolean {
  return readText(HOLD_PLAY_KEY, '', 'session') === '1';
}

export function releaseOtaHoldPlay(): void {
  removeStored(HOLD_PLAY_KEY, 'session');
}
