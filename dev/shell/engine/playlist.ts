import type { EngineTrack } from '../../../src/kernel/native-bridge';
import type { Item } from './item';

/** Older items than these are let go. */
const KEPT_BEHIND = 10;

/** The engine's items in order, each id once, and which of them is current. */
export class Playlist {
  current: Item | null = null;
  private items: Item[] = [];

  constructor(private readonly create: (track: EngineTrack) => Item) {}

  get size(): number {
    return this.items.length;
  }

  find(trackId: string): Item | null {
    return this.items.find(item => item.id === String(trackId)) ?? null;
  }

  beside(step: 1 | -1): Item | null {
    return this.current ? (this.items[this.items.indexOf(this.current) + step] ?? null) : null;
  }

  /** Puts a track right after the current one. A held item serves as long as its address is the same. */
  hold(track: EngineTrack): Item {
    const held = this.find(track.trackId);
    const item = held?.track.url === track.url && !held.broken ? held : this.create(track);
    if (item === this.current) return item;
    if (held && held !== item && held !== this.current) held.release();
    const others = this.items.filter(other => other === this.current || (other !== item && other !== held));
    others.splice(this.current ? others.indexOf(this.current) + 1 : others.length, 0, item);
    this.items = others;
    return item;
  }

  /** Makes an item current and silences the one before it. */
  moveTo(item: Item): void {
    const left = this.current;
    this.current = item;
    if (left && left !== item) {
      left.audio.pause();
      // The same track under a new address.
      if (left.id === item.id) {
        this.items = this.items.filter(other => other !== left);
        left.release();
      }
    }
    const behind = this.items.splice(0, Math.max(0, this.items.indexOf(item) - KEPT_BEHIND));
    for (const old of behind) old.release();
    void item.load();
    void this.beside(1)?.load();
  }

  clear(): void {
    for (const item of this.items) item.release();
    this.items = [];
    this.current = null;
  }
}
