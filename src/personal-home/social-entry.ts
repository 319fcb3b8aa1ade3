import { installMediaAddresses } from '../kernel/assets/media-address';
import { installSocialCore } from '../native/account/social-core';
import { installViewerContext } from '../native/account/viewer-context';
import { installAvatarHelper } from './avatar-helper';
import { installDeletedMoments } from './deleted-moments';
import { installMessageRoot } from './message-root';
import { installMomentPlay } from './moment-play';
import { installPageSwitcher } from './page-switcher';
import { installSocialChrome } from './social-chrome';
import { installSocialLayers } from './social-layers';
import { installSocialRegistry } from './social-registry';

/** The social shell, in the order in which its modules need one another. */
export const socialShell = [
  installSocialCore,
  installMediaAddresses,
  installViewerContext,
  installSocialRegistry,
  installSocialLayers,
  installDeletedMoments,
  installMessageRoot,
  installMomentPlay,
  installPageSwitcher,
  installSocialChrome,
  installAvatarHelper,
];
