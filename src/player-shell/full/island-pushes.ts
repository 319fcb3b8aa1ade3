import { declareIsland, feedIsland } from '../../kernel/open-island';

/** What an island's bridge takes; each has the members that its island needs. */
interface IslandBridge {
  setPlayLabel?(label: string): void;
  setText?(text: string): void;
  setLabel?(label: string): void;
  setSrc?(source: string): void;
  setPair?(first: string, second: string): void;
}

/** Controls of the page that an island may draw: its label in the developer panel, and its view's file. */
const ISLANDS = {
  player: ['播放页播放钮', 'player-island'],
  act: ['播放页互动钮', 'player-act-view'],
  transport: ['播放页上一首下一首', 'player-transport-view'],
  loop: ['播放页循环钮', 'player-loop-view'],
  duration: ['播放页总时长', 'player-duration-view'],
  title: ['播放页标题', 'player-title-view'],
  cover: ['播放页封面', 'player-cover-view'],
  comment: ['播放页评论钮', 'player-comment-view'],
  playlist: ['播放页列表钮', 'player-playlist-view'],
  progress: ['播放页进度文案', 'player-progress-view'],
} as const;

/** These mount only when they are switched on. */
const OFF_BY_DEFAULT = ['cover', 'comment', 'playlist', 'progress'];

export function declarePageIslands(): void {
  for (const [name, [label, file]] of Object.entries(ISLANDS)) {
    declareIsland({ key: `lmr-view-${name}`, label, file, defaultOn: !OFF_BY_DEFAULT.includes(name) });
  }
}

/** Opens the island where it is switched on, and tells it what the page's own control shows. */
export function pushToIsland(name: keyof typeof ISLANDS, feed?: (bridge: IslandBridge) => void): void {
  const global = `LmrView${name[0]!.toUpperCase()}${name.slice(1)}`;
  const island = {
    key: `lmr-view-${name}`,
    script: 'player-host',
    host: `${global}Host`,
  };
  void feedIsland(island, () => {
    const bridge = (window as unknown as Record<string, IslandBridge | undefined>)[`${global}Bridge`];
    if (bridge) feed?.(bridge);
  });
}
