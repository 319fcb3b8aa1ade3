import type { NativeEvents, NativePlugins } from '../../src/kernel/native-bridge';
import type { Natives } from './natives';
import type { Phone } from './phone';
import type { PlayerScreen } from './screen/player-screen';

/** What a plugin of the stand-in works with. */
export interface Context {
  phone: Phone;
  natives: Natives;
  screen?: PlayerScreen;
  tell<Plugin extends keyof NativeEvents, Event extends keyof NativeEvents[Plugin] & string>(
    plugin: Plugin,
    event: Event,
    payload: NativeEvents[Plugin][Event],
  ): void;
}

/** A plugin has those calls that the stand-in can honestly make; the app degrades for the others. */
export type MakePlugin<Name extends keyof NativePlugins> = (context: Context) => Partial<NativePlugins[Name]>;
