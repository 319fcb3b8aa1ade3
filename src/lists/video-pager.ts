/*
 * Starts the video pager by calling its installer once at load.
 */
import { installPager } from '../video-pager/pager';

installPager();
