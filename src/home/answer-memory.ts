import { keepForAccount } from '../kernel/account';
import { isPlainObject } from '../kernel/is-plain-object';

/** Answers by name, for as long as the app runs with one account, also across a reload when the phone can store them. */
export interface AnswerMemory<Answer> {
  get(name: string): Answer | undefined;
  put(name: string, answer: Answer): void;
}

export function createAnswerMemory<Answer>(key: string): AnswerMemory<Answer> {
  const kept = keepForAccount<Record<string, Answer>>(key, () => ({}), isPlainObject);
  // Copies, for the player writes into the rows that it plays.
  return {
    get: name => structuredClone(kept.read()[name]),
    put: (name, answer) => kept.write({ ...kept.read(), [name]: structuredClone(answer) }),
  };
}
