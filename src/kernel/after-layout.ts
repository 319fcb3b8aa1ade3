/** Settles once the page has laid the element out, and before it is drawn: then measuring costs nothing. */
export function afterLayout(element: Element): Promise<void> {
  return new Promise(resolve => {
    const observer = new ResizeObserver(() => {
      observer.disconnect();
      resolve();
    });
    observer.observe(element);
  });
}
