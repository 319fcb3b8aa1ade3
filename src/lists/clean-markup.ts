/*
 * Runs the clean-markup installer once, as soon as the script is evaluated.
 */
import { installCleanMarkup } from '../personal-home/page/clean-markup';

installCleanMarkup();
