/*
 * Starts the social pages by calling their installer once at load.
 */
import { installSocialPages } from '../personal-home/social-pages';

installSocialPages();
