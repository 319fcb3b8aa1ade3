/** A code as it reached the phone or the mailbox. */
export interface SentCode {
  /** Phone number or e-mail address. */
  to: string;
  purpose: string;
  code: string;
}

const LIFETIME_MS = 5 * 60_000;

/** Sends six digits by "SMS" and "e-mail": into the console and a list that tests read. */
export class Codes {
  readonly sent: SentCode[] = [];
  private readonly open = new Map<string, { code: string; until: number }>();

  constructor(private readonly print: (line: string) => void) {}

  send(to: string, purpose: string): void {
    const code = String(Math.floor(100_000 + Math.random() * 900_000));
    this.open.set(`${to}|${purpose}`, { code, until: Date.now() + LIFETIME_MS });
    this.sent.push({ to, purpose, code });
    this.print(`Code for ${to} (${purpose}): ${code}`);
  }

  fits(to: string, purpose: string, code: string): boolean {
    const wanted = this.open.get(`${to}|${purpose}`);
    return wanted !== undefined && wanted.code === code.trim() && wanted.until > Date.now();
  }

  /** True once for the right code. */
  take(to: string, purpose: string, code: string): boolean {
    return this.fits(to, purpose, code) && this.open.delete(`${to}|${purpose}`);
  }
}
