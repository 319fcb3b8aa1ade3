import { isPlainObject } from '../kernel/is-plain-object';
import { readAnswer, writeJson } from '../kernel/storage/storage';

/** Answers by name, for as long as the app runs, also across a reload when the phone can store them. */
export interface AnswerMemory<Answer> {
  get(name: string): Answer | undefined;
  put(name: string, answer: Answer): void;
}

export function createAnswerMemory<Answer>(key: string): AnswerMemory<Answer> {
  let answers: Record<string, Answer> | undefined;
  const all = () => {
    answers ??= readAnswer<Record<string, Answer>>(key, {}, isPlainObject, 'session');
    return answers;
  };

  // Copies, for the player writes into the rows that it plays.
  return {
    get: name => structuredClone(all()[name]),
    put(name, answer) {
      all()[name] = structuredClone(answer);
      writeJson(key, all(), 'session');
    },
  };
}
