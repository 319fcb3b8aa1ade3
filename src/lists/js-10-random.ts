import { runList } from '../kernel/run-list';
import { installActCounts } from '../random/act-count';
import { installHomeWarm } from '../random/home-warm';
import { installLikeButton } from '../random/like-button';

runList([installActCounts, installLikeButton, installHomeWarm]);
