type Fault = 'missing' | 'silent' | { error: string };

const KEY = 'lumora-phone-faults';

/**
 * What this phone lacks or does badly: a plugin ("LmrSkinZip") or one call of it
 * ("LumoraPlayback.seekToTrack"). It holds from the boot page on to the app page.
 */
export class Faults {
  private readonly faults: Record<string, Fault>;

  /** An app that starts anew finds its session storage empty, but the phone is the same. */
  static keepAlone(store: Storage): void {
    for (const key of Object.keys(store)) if (key !== KEY) store.removeItem(key);
  }

  constructor(private readonly store: Storage) {
    this.faults = JSON.parse(store.getItem(KEY) ?? '{}');
  }

  of(name: string): Fault | undefined {
    return this.faults[name];
  }

  set(names: string[], fault: Fault | undefined): void {
    for (const name of names) {
      if (fault) this.faults[name] = fault;
      else delete this.faults[name];
    }
    this.store.setItem(KEY, JSON.stringify(this.faults));
  }

  clear(): void {
    this.set(Object.keys(this.faults), undefined);
  }
}
