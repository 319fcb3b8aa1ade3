/*
 * Keeps the preferences as kept values under their own prefix.
 */
import type { MakePlugin } from '../context';
import { keptValues } from '../kept-values';

export const preferences: MakePlugin<'Preferences'> = () => keptValues('lumora-phone-preferences:');
