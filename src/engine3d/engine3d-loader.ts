/*
 * Fetches the 3D script on demand and hands out the engine it leaves on `window`, or null before
 * that.
 */
import { loadScript } from '../kernel/load-script';
import { within } from '../kernel/request/within';

export type Engine3d = typeof import('./engine3d');

declare global {
  interface Window {
    ENGINE3D?: Engine3d;
    __ENGINE3D__?: string;
  }
}

const PATIENCE_MS = 5100;

/**
 * Tests for `Renderer`, so a global without it counts as not loaded.
 */
export const getEngine3d = () => (window.ENGINE3D?.Renderer ? window.ENGINE3D : null);

/** Rejects when the script fails or is late; the next call tries again. */
export async function loadEngine3d(): Promise<true> {
  if (getEngine3d()) return true;
  await within(PATIENCE_MS, loadScript(window.resolveZanferAsset!('/js/engine3d/engine3d-core-wrapper.js')));
  // A script can load without error and still not set the global.
  if (!getEngine3d()) throw new Error('The 3D script brought no renderer');
  return true;
}
