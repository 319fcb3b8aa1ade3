/** For probes: whether a page that has just opened really covers the screen and the bottom bar. */
export function coverFacts(page: HTMLElement) {
  const { position } = getComputedStyle(page);
  const { top, width, height } = page.getBoundingClientRect();
  const bar = document.getElementById('bottom-nav');
  const botVis = bar ? getComputedStyle(bar).visibility : 'none';
  const covers = !page.hidden && position === 'fixed' && top <= 1 && botVis === 'hidden';
  const box = { top: Math.round(top), width: Math.round(width), height: Math.round(height) };
  return { reason: covers ? 'ok' : 'ui-miss', position, botVis, ...box };
}
