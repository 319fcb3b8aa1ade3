/** Where the layers of the backgrounds go, and how large they are. */
import { isTurned } from './page-marks';

export interface StageSize {
  width: number;
  height: number;
}

type MountLayer = <Layer extends HTMLElement | null | undefined>(
  layer: Layer,
  zIndex?: number | string | null,
) => Layer;

declare global {
  interface Window {
    /** The player replaces this and `mountDivineLayer`: look both up at each call. */
    getDivineMountParent?(): HTMLElement | null;
    mountDivineLayer?: MountLayer;
    getDivineStageSize?(): StageSize;
  }
  interface WindowEventMap {
    'divine-screen-rotated': CustomEvent<StageSize & { isRotated: boolean }>;
  }
}

export function announceStage(isRotated: boolean, size: StageSize): void {
  window.dispatchEvent(new CustomEvent('divine-screen-rotated', { detail: { isRotated, ...size } }));
}

function getDivineStageSize(): StageSize {
  const host = window.getDivineMountParent?.();
  if (host && host !== document.body && host.clientWidth && host.clientHeight) {
    const { clientWidth: width, clientHeight: height } = host;
    return isTurned() && height > width ? { width: height, height: width } : { width, height };
  }
  return isTurned() ? { width: innerHeight, height: innerWidth } : { width: innerWidth, height: innerHeight };
}

function fillParent({ style }: HTMLElement, hosted: boolean, zIndex?: number | string | null): void {
  style.position = hosted ? 'absolute' : style.position || 'fixed';
  style.top ||= '0';
  style.left ||= '0';
  style.width ||= '100%';
  style.height ||= '100%';
  style.pointerEvents ||= 'none';
  if (zIndex !== undefined && zIndex !== null) style.zIndex = String(zIndex);
  // Below zero it would lie behind the host's own ground.
  else if (hosted && !(Number.parseInt(style.zIndex, 10) >= 0)) style.zIndex = '0';
}

/** With `keepPlace`, a layer that is mounted already isn't moved to the front. */
export function publishMounting(findParent: () => HTMLElement | null, keepPlace: boolean): void {
  window.getDivineMountParent = findParent;
  window.mountDivineLayer = (layer, zIndex) => {
    const parent = findParent();
    if (!layer || !parent) return layer;
    fillParent(layer, parent !== document.body, zIndex);
    if (!keepPlace || layer.parentElement !== parent) parent.append(layer);
    return layer;
  };
  window.LmrPlayerWebDoor!.register('web.mountParentFn', findParent);
  window.LmrPlayerWebDoor!.register('web.mountLayer', window.mountDivineLayer);
}

export function installStage(): void {
  const door = window.LmrPlayerWebDoor!;
  window.getDivineStageSize = getDivineStageSize;
  door.register('web.stageSize', getDivineStageSize);
  // The player has its own, which never falls back to the body.
  if (window.mountDivineLayer) return;
  publishMounting(() => door.part<HTMLElement>('web.mountParent') ?? document.body, false);
}
