import { installShell } from './shell';

installShell();
