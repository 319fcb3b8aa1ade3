import { runList } from '../kernel/run-list';
import { installActCounts } from '../random/act-count';
import { installLikeButton } from '../random/like-button';

runList([installActCounts, installLikeButton]);
