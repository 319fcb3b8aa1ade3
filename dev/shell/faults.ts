type Fault = 'missing' | 'silent' | { error: string };

const KEY = 'lumora-phone-faults';

/**
 * What this phone lacks or does badly: a plugin ("LmrSkinZip") or one call of it
 * ("LumoraPlayback.seekToTrack"). It holds from the boot page on to the app page.
 */
export class Faults {
  private readonly faults: Record<string, Fault>;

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
