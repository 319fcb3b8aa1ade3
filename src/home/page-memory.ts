import { isAccountUnknown, isMember, ownKey } from '../kernel/account';
import { isPlainObject } from '../kernel/is-plain-object';
import { type Area, readAnswer, writeJson } from '../kernel/storage/storage';

/** What a part of the home page showed last, so that it shows at once the next time. */
export interface PageMemory<Page> {
  read(): Page | null;
  write(page: Page): void;
}

interface Rule {
  /**
   * Made for one member, and kept under their own key. What is the same for all shows before the page
   * knows who is signed in.
   */
  isPersonal?: boolean;
  /** The first that has something is read. */
  areas?: Area[];
}

export function createPageMemory<Page>(
  name: string,
  accept: (page: unknown) => boolean,
  { isPersonal = false, areas = ['local', 'session'] }: Rule = {},
): PageMemory<Page> {
  const key = () => (isPersonal && isMember() ? ownKey(name) : name);
  return {
    read() {
      for (const area of areas) {
        const page = readAnswer<Page | null>(key(), null, accept, area);
        if (page) return page;
      }
      return null;
    },
    write(page) {
      if (isPersonal && isAccountUnknown()) return;
      for (const area of areas) writeJson(key(), page, area);
    },
  };
}

/** Many answers by name, for as long as the app runs. */
export function createAnswerMemory<Answer>(key: string, rule?: Pick<Rule, 'isPersonal'>) {
  const memory = createPageMemory<Record<string, Answer>>(key, isPlainObject, {
    ...rule,
    areas: ['session'],
  });
  return {
    get: (name: string): Answer | undefined => memory.read()?.[name],
    put: (name: string, answer: Answer) => memory.write({ ...memory.read(), [name]: answer }),
  };
}
