import { installShell } from './shell';

declare const __SCREEN_STYLES__: string;

// Frames within the app are pages of their own and get no shell.
if (window === top || window.parent.__phone) installShell(window, __SCREEN_STYLES__);
