import { onTestFinished } from 'vitest';

const STYLES = '/lumora/css/lumora.css';

let styles: Promise<void> | undefined;

/** The app's whole style sheet, once for the test file. */
export function loadStyles(): Promise<void> {
  styles ??= new Promise((resolve, reject) => {
    const link = document.createElement('link');
    link.rel = 'stylesheet';
    link.href = STYLES;
    link.onload = () => resolve();
    link.onerror = () => reject(new Error('The style sheet does not build'));
    document.head.append(link);
  });
  return styles;
}

/**
 * Puts a room's piece of the page into the document, styled as in the app, and takes it out
 * again when the test ends: `await mountMarkup('home/home.html')`. Its scripts don't run.
 */
export async function mountMarkup(path: string): Promise<HTMLElement> {
  const [answer] = await Promise.all([fetch(`/lumora/markup/${path}`), loadStyles()]);
  if (!answer.ok) throw new Error(`No markup ${path}: ${await answer.text()}`);
  const page = new DOMParser().parseFromString(await answer.text(), 'text/html');
  const host = document.createElement('div');
  // A template that stands first is taken for a part of the head.
  host.append(...page.head.childNodes, ...page.body.childNodes);
  document.body.append(host);
  onTestFinished(() => host.remove());
  return host;
}
