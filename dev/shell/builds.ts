/** The shells that the stand-in phone can have installed. The development server demands `OLDEST_SERVED`. */
export const SHELLS = {
  newest: { version: '1.3.6', build: '400' },
  older: { version: '1.3.2', build: '390' },
  retired: { version: '1.2.8', build: '382' },
};

export const OLDEST_SERVED = 385;
export const SHELL_KEY = 'lumora-phone-shell';

export const installedShell = () =>
  SHELLS[localStorage.getItem(SHELL_KEY) as keyof typeof SHELLS] ?? SHELLS.newest;
