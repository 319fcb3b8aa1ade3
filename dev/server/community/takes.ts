import { FIRST_TAKES } from '../../library/talk';
import type { Accounts } from '../accounts';
import type { Library } from '../library/library';
import type { Store } from '../store';
import { hoursAgo, now } from '../times';

/** "" until it is offered to the square. */
type TakeStatus = '' | 'pending' | 'approved' | 'rejected';

export interface Take {
  id: number;
  userId: number;
  workId: number;
  time: string;
  /** Name of the uploaded file; sample members have none and borrow the library's voice. */
  file: string;
  seconds: number;
  kind: 'follow' | 'aloud';
  status: TakeStatus;
  /** Why the square did not take it. */
  reason: string;
}

/** Works that members have read themselves, the newest first. */
export class Takes {
  private readonly data: { nextId: number; takes: Take[] };

  constructor(store: Store, accounts: Accounts, library: Library) {
    this.data = store.part('takes', () => ({ nextId: 1, takes: [] }));
    if (this.data.nextId > 1) return;
    for (const { by, work, hours, status = '', reason = '' } of [...FIRST_TAKES].reverse()) {
      const workId = library.titled(work).id;
      const fields = { userId: accounts.byName(by)!.id, workId, file: '', seconds: library.seconds(workId) };
      Object.assign(this.add({ ...fields, kind: 'follow' }), { time: hoursAgo(hours), status, reason });
    }
  }

  get all(): readonly Take[] {
    return this.data.takes;
  }

  find(id: number): Take | undefined {
    return this.data.takes.find(take => take.id === id);
  }

  add(fields: Pick<Take, 'userId' | 'workId' | 'file' | 'seconds' | 'kind'>): Take {
    const take: Take = { id: this.data.nextId++, time: now(), status: '', reason: '', ...fields };
    this.data.takes.unshift(take);
    return take;
  }

  remove(take: Take): void {
    this.data.takes = this.data.takes.filter(other => other !== take);
  }
}
