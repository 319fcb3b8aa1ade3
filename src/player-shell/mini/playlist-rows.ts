/** Where the rows of a tab come from: what the phone keeps, and what the server knows. */
import { isMember } from '../../kernel/account';
import { messageOf, sentenceOf } from '../../kernel/request/message-of';
import { NO_NETWORK } from '../../kernel/request/request';
import type { WorkTrack } from '../../kernel/work';
import { isAbort } from '../../lanes/fetch-abort';
import { demand } from '../../sync/ask';
import { loadSquareMine, type SquareStates } from '../../sync/square-share';
import { onceSounding } from '../core/once-sounding';
import { storedAround } from './catalog-index';
import { askAround, type RowsAnswer, rowsOf, type SheetRow, type Side } from './catalog-window';
import { isShelf, OWN_LISTS, type OwnList, type SheetTab } from './playlist-tabs';

export interface TabRows {
  items: SheetRow[];
  /** What the page says when there are none. */
  empty: string;
  /** As the phone keeps them. The server may know better. */
  isStored?: boolean;
  /** Ends of a shelf beyond which there is nothing more. */
  ended: Set<Side>;
  /** How the user's recordings stand with the square, once the server has told. */
  squares?: SquareStates;
}

const NOTHING = '暂无内容';
const SIGN_IN = /登录|401/;

const tabRows = (items: SheetRow[], more?: Partial<TabRows>): TabRows => ({
  items,
  empty: NOTHING,
  ended: new Set(),
  ...more,
});

/** What can be shown without asking the server. */
export function rowsAtHand({ type }: SheetTab, track: WorkTrack | null): TabRows | undefined {
  if (type === 'tingdan') return tabRows(window.__LMR_TINGDAN__?.items ?? []);
  const items = isShelf(type)
    ? storedAround(type, track!)
    : isMember()
      ? rowsOf({ items: OWN_LISTS[type].stored().read() as SheetRow[] })
      : [];
  return items.length ? tabRows(items, { isStored: true }) : undefined;
}

/** Rejects with a sentence for the user, or because somebody cancelled the request. */
export async function askRows(
  tab: SheetTab,
  track: WorkTrack | null,
  isWaitedFor: boolean,
): Promise<TabRows> {
  const { type } = tab;
  if (type === 'tingdan') return rowsAtHand(tab, track)!;
  if (!isWaitedFor) await onceSounding();
  return isShelf(type) ? askShelf(tab, track!, isWaitedFor) : askOwnList(type, isWaitedFor);
}

async function askShelf(tab: SheetTab, track: WorkTrack, isWaitedFor: boolean): Promise<TabRows> {
  const answer = await askAround(tab, track, isWaitedFor).catch(error => {
    throw isAbort(error) ? error : new Error(NO_NETWORK);
  });
  if (!answer?.success) throw new Error(sentenceOf(answer?.message, '加载失败'));
  return tabRows(rowsOf(answer));
}

async function askOwnList(type: OwnList, isWaitedFor: boolean): Promise<TabRows> {
  const { url, empty, guest, failed } = OWN_LISTS[type];
  const start = () => demand<RowsAnswer>(url, undefined, isMember() ? failed : guest);
  const [priority, scope] = isWaitedFor ? [2, 'player'] : [0, 'prefetch'];
  try {
    const [answer, squares] = await Promise.all([
      window.LmrFetchLane!.run(url, priority, start, scope).fresh,
      type === 'myread' ? loadSquareMine() : undefined,
    ]);
    return tabRows(rowsOf(answer), { empty, squares });
  } catch (error) {
    if (SIGN_IN.test(messageOf(error))) return tabRows([], { empty: guest });
    throw isAbort(error) ? error : new Error(sentenceOf(error, failed));
  }
}
