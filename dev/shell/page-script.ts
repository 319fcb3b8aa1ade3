import { installShell } from './shell';

// Frames within the app are pages of their own and get no shell.
if (window === top || window.parent.__phone) installShell();
