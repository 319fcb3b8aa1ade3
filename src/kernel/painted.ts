const nextFrame = () => new Promise(requestAnimationFrame);

/** Settles once the page has drawn what stands in it now: a frame later that is still under way. */
export async function painted(): Promise<void> {
  await nextFrame();
  await nextFrame();
}
