/**
 * Sessions of the accounts remembered on this phone, by account id. The phone keeps them encrypted;
 * the page reads its own copy. A browser has no such store: there the tab keeps them until it closes.
 */
import { nativePlugin } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import { within } from '../../kernel/request/within';
import { readText, removeStored, writeText } from '../../kernel/storage/storage';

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
    get: id => copy.get(id) ?? readText(keyOf(id), '', 'session'),
    set(id, session) {
      copy.set(id, session);
      const vault = nativePlugin('Vault', 'set');
      if (vault) vault.set({ key: keyOf(id), value: session }).catch(report);
      else writeText(keyOf(id), session, 'session');
    },
    remove(id) {
      copy.set(id, '');
      removeStored(keyOf(id), 'session');
      nativePlugin('Vault', 'remove')
        ?.remove({ key: keyOf(id) })
        .catch(report);
    },
  };
}
