/*
 * Hands runList the home shell, then the video pager and home video.
 */
import { installHomeShell } from '../home/home-shell';
import { runList } from '../kernel/run-list';
import { installHomeVideo, installVideoPager } from '../video-pager/pager-facade';

runList([installHomeShell, installVideoPager, installHomeVideo]);
