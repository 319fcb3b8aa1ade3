import type { BrowserContext } from 'playwright-core';

/** Collects every error that a page reports, so that a journey can't pass over one. */
export class ErrorWatch {
  private readonly seen: string[] = [];
  private readonly expected: RegExp[] = [];

  watch(context: BrowserContext): void {
    context.on('weberror', error => this.seen.push(`uncaught: ${error.error().stack ?? error.error()}`));
    context.on('console', message => {
      if (message.type() !== 'error') return;
      const { url, lineNumber } = message.location();
      this.seen.push(`console: ${message.text()} (${url}:${lineNumber})`);
    });
  }

  /** Announces errors that belong to the journey, such as those of a server made to fail. */
  expect(...patterns: RegExp[]): void {
    this.expected.push(...patterns);
  }

  check(): void {
    const surprises = this.seen.filter(text => !this.expected.some(pattern => pattern.test(text)));
    if (surprises.length) throw new Error(`The page reported errors:\n${surprises.join('\n')}`);
  }
}
