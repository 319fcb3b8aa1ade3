/**
 * Sessions of the accounts remembered on this phone, by account id. The phone keeps them encrypted;
 * the page reads its own copy, which is all there is where the phone has no such store.
 */
import { nativePlugin } from '../kernel/native-bridge';
import { probe } from '../kernel/probe';

export interface ProtectedStore {
  get(id: number): string;
  set(id: number, session: string): void;
  remove(id: number): void;
}

const keyOf = (id: number) => `lumora_account_session_${id}`;

function report(error: Error): void {
  probe('account.switch', { reason: 'vault-fail', key: 'vault', msg: error?.message });
}

export function openProtectedStore(ids: number[]): ProtectedStore {
  const copy = new Map<number, string>();
  const vault = nativePlugin('Vault', 'get');

  for (const id of ids) {
    // What has been written meanwhile is newer.
    vault?.get({ key: keyOf(id) }).then(({ value }) => {
      if (value && !copy.has(id)) copy.set(id, value);
    }, report);
  }

  return {
    get: id => copy.get(id) ?? '',
    set(id, session) {
      copy.set(id, session);
      vault?.set?.({ key: keyOf(id), value: session }).catch(report);
    },
    remove(id) {
      copy.set(id, '');
      vault?.remove?.({ key: keyOf(id) }).catch(report);
    },
  };
}
