/*
 * Publishes the like and page checks on window, without running them.
 */
import { checkLikeKeys } from '../random/like-checks';
import { checkPage } from '../random/web-page-check';

const checks = { checkLikeKeys, checkPage };

declare global {
  interface Window {
    /**
     * Optional, because the global is missing until this script has run.
     */
    LmrRandomChecks?: typeof checks;
  }
}

window.LmrRandomChecks = checks;
