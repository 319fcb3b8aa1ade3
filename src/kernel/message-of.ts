/** What a caught error says; empty when it says nothing. */
export function messageOf(error: unknown): string {
  const said = typeof error === 'object' ? (error as Partial<Error> | null)?.message : error;
  return String(said ?? '');
}
