/** Lets staff put what is open on the home page, or take it off. The server decides who may. */
import { neededElement } from '../kernel/element';
import { probe } from '../kernel/probe';
import { sentenceOf } from '../kernel/request/message-of';
import type { ServerAnswer } from '../kernel/request/request';
import type { ProbeExtra } from '../kernel/telemetry/probe-channel';
import type { Catalog } from './catalog-panel';
import { levelOf } from './guji-book';
import { postLibraryForm } from './home-requests';
import type { Home } from './home-state';

const FAILED = '操作失败';

/** The field that names the entity, and its kind in file names and reports. */
const KINDS: Record<string, { field: string; mark: string; key: string }> = {
  author: { field: 'author_id', mark: 'author', key: 'rec-toggle-author' },
  collection: { field: 'collection_id', mark: 'heji', key: 'rec-toggle-heji' },
  type: { field: 'type_id', mark: 'type', key: 'rec-toggle-type' },
  genre: { field: 'genre_id', mark: 'ticai', key: 'rec-toggle-ticai' },
  ancient: { field: 'guji_id', mark: 'guji', key: 'rec-toggle' },
};

/**
 * Any kind but 'ancient' needs only an id and the server's leave. A book must be of level 2 or
 * deeper as well, so one of level 1 shows no button.
 */
function canRecommend({ kind, entity }: Catalog): boolean {
  if (!KINDS[kind] || !entity?.id || !entity.can_recommend) return false;
  return kind !== 'ancient' || levelOf(entity) >= 2;
}

const report = (fields: ProbeExtra) => probe('catalog.home-rec', fields);

/**
 * Holds no page of its own: `shown` is called anew for each sync and toggle, so the panel has to
 * call sync() whenever its screen changes.
 */
export function createRecommendButton(home: Home, shown: () => Catalog) {
  const button = neededElement<HTMLButtonElement>('btn-catalog-recommend');

  function sync(): void {
    const catalog = shown();
    const on = catalog.entity?.is_home_rec ? 1 : 0;
    button.hidden = !canRecommend(catalog);
    button.textContent = on ? '已推荐' : '推荐';
    if (button.hidden) report({ reason: 'hid', on: 0, hid: 1, key: 'rec-btn' });
    else report({ reason: on ? 'on' : 'off', on, hid: 0, key: 'rec-btn' });
  }

  // A book stands in two places, and both are loaded again. Collections, types and genres share
  // one load.
  function reloadStrips(kind: string): void {
    if (kind === 'author') void home.strips.load('author');
    else if (kind === 'ancient') {
      void home.guji.loadHomeGujiRec();
      void home.guji.loadAncientGujiRec();
    } else void home.strips.loadGroups();
  }

  async function toggle(): Promise<void> {
    // Read once, before the wait: if another page is shown meanwhile, the change still goes to the
    // entity that was tapped.
    const { kind, entity } = shown();
    const spec = KINDS[kind];
    if (!spec || !entity) return;
    const { field, mark, key } = spec;
    // As a number it also gives the state after: from 0 the action is 'recommend' and 1 - 0 is
    // reported.
    const before = entity.is_home_rec ? 1 : 0;
    // Keeps a second tap from sending the opposite action before the first is answered.
    button.disabled = true;
    try {
      const fields = { action: before ? 'unrecommend' : 'recommend', [field]: entity.id };
      const answer = await postLibraryForm<ServerAnswer>(home.state, `home-${mark}.php`, fields);
      // A refusal by the server joins failed requests in the catch below, and the entity keeps its
      // old flag.
      if (answer?.success !== true) throw new Error(answer?.message || FAILED);
      // This is the object that the page itself holds, so the new state is still there when Back
      // paints the page again.
      entity.is_home_rec = !before;
      sync();
      home.state.ctx.toast(answer.message || (before ? '已移出首页推荐' : '已加入首页推荐'));
      report({ reason: before ? 'off' : 'on', on: 1 - before, hid: 0, key });
      reloadStrips(kind);
    } catch (error) {
      report({ reason: 'fail', on: before, hid: 0, key });
      home.state.ctx.toast(sentenceOf(error, FAILED));
    } finally {
      button.disabled = false;
    }
  }

  button.addEventListener('click', () => void toggle());
  return { sync };
}
