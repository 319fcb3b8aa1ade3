/** What a caught error says; empty when it says nothing. */
export function messageOf(error: unknown): string {
  const said = typeof error === 'object' ? (error as Partial<Error> | null)?.message : error;
  return String(said ?? '');
}

/** The same if it is a sentence for the user, not the browser's own words. */
export function sentenceOf(error: unknown, otherwise: string): string {
  const message = messageOf(error);
  return /\p{Script=Han}/u.test(message) ? message : otherwise;
}
