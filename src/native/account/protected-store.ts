/**
 * Sessions of the accounts remembered on this phone, by account id. The phone keeps them encrypted;
 * the page reads its own copy, which is all there is where the phone has no such store.
 */
import { nativePlugin } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import { within } from '../../kernel/request/within';

export interface ProtectedStore {
  /** Settles once the phone has handed over what it keeps, or doesn't answer. */
  ready: Promise<unknown>;
  get(id: number): string;
  set(id: number, session: string): void;
  remove(id: number): void;
}

const ANSWER_MS = 2000;

const keyOf = (id: number) => `lumora_account_session_${id}`;

function report(error: Error): void {
  probe('account.switch', { reason: 'vault-fail', key: 'vault', msg: error?.message });
}

export function openProtectedStore(ids: number[]): ProtectedStore {
  const copy = new Map<number, string>();
  const readings = ids.map(id => {
    const reading = nativePlugin('Vault', 'get')?.get({ key: keyOf(id) });
    // What has been written meanwhile is newer.
    return reading?.then(({ value }) => void (value && !copy.has(id) && copy.set(id, value)), report);
  });
  return {
    ready: within(ANSWER_MS, Promise.all(readings)).catch(report),
    get: id => copy.get(id) ?? '',
    set(id, session) {
      copy.set(id, session);
      nativePlugin('Vault', 'set')
        ?.set({ key: keyOf(id), value: session })
        .catch(report);
    },
    remove(id) {
      copy.set(id, '');
      nativePlugin('Vault', 'remove')
        ?.remove({ key: keyOf(id) })
        .catch(report);
    },
  };
}
