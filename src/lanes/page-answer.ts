/** The answer to a page's request: the one that was kept from last time, and the server's own. */
export class PageAnswer<T> implements PromiseLike<T> {
  constructor(
    /** The server's own. */
    readonly fresh: Promise<T>,
    readonly kept?: T,
  ) {
    fresh.catch(() => {});
  }

  /** The kept answer, or else the server's own. */
  first(): Promise<T> {
    return this.kept === undefined ? this.fresh : Promise.resolve(this.kept);
  }

  /** Other pages know a request as a promise. It gives the first answer, and only that. */
  // biome-ignore lint/suspicious/noThenProperty: it is meant to be one.
  then: PromiseLike<T>['then'] = (done, failed) => this.first().then(done, failed);

  catch<Other>(failed: (error: unknown) => Other): Promise<T | Other> {
    return this.first().catch(failed);
  }

  /**
   * Paints the kept answer at once, and the server's own when it comes. Settles as soon as the page
   * shows one. When the server fails later, the page keeps what it shows, and only `fresh` tells.
   */
  async show(paint: (answer: T) => unknown, failed?: (error: unknown) => unknown): Promise<void> {
    const shown = this.first().then(paint, failed);
    if (this.kept !== undefined) this.fresh.then(paint, () => {});
    await shown;
  }
}
