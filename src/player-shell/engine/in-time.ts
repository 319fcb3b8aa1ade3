/** An answer of the engine, or null when it fails or takes too long. */
export async function inTime<Answer>(asked: Promise<Answer> | undefined, ms: number): Promise<Answer | null> {
  if (!asked) return null;
  let timer = 0;
  const tooLate = new Promise<null>(resolve => {
    timer = window.setTimeout(resolve, ms, null);
  });
  const answer = await Promise.race([asked.catch(() => null), tooLate]);
  clearTimeout(timer);
  return answer;
}
