import { installSocialPages } from '../moments/social-pages';

installSocialPages();
