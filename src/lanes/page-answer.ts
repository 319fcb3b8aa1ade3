/**
 * The answer to a page's request. When an earlier answer was kept, the first callback attached to
 * this object runs twice: at once with the kept answer, then with the server's. So paint in a first
 * `.then(paint)`, and bear a second call. `await` sees the kept answer only: who needs the server's
 * own awaits `fresh`.
 */
export class PageAnswer<T> implements PromiseLike<T> {
  private waitsForFresh: boolean;

  constructor(
    readonly fresh: Promise<T>,
    private readonly kept?: T,
  ) {
    this.waitsForFresh = kept !== undefined;
    fresh.catch(() => {});
  }

  // biome-ignore lint/suspicious/noThenProperty: painters attach to it as to a promise.
  then<Done = T, Failed = never>(
    onAnswer?: ((answer: T) => Done | PromiseLike<Done>) | null,
    onFailure?: ((error: unknown) => Failed | PromiseLike<Failed>) | null,
  ): Promise<Done | Failed> {
    if (this.kept === undefined) return this.fresh.then(onAnswer, onFailure);
    const first = Promise.resolve(this.kept).then(onAnswer, onFailure);
    if (this.waitsForFresh) {
      this.waitsForFresh = false;
      // Without the server the page keeps what it shows.
      this.fresh.then(onAnswer, () => {});
    }
    return first;
  }

  catch<Failed>(onFailure: (error: unknown) => Failed | PromiseLike<Failed>): Promise<T | Failed> {
    return this.then(null, onFailure);
  }
}
