import type { MakePlugin } from '../context';
import { keptValues } from '../kept-values';

/** A phone encrypts these. Here they lie open, so only made-up accounts belong in them. */
export const vault: MakePlugin<'Vault'> = () => keptValues('lumora-phone-vault:');
