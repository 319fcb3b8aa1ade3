/*
 * Publishes the engine3d module on window, then announces it with an event.
 */
import * as ENGINE3D from '../engine3d/engine3d';

window.ENGINE3D = ENGINE3D;
// Sent after the global is set, so a listener may read either the global or the detail.
window.dispatchEvent(new CustomEvent('engine3d-loaded', { detail: { ENGINE3D } }));
// A truthy mark set earlier is kept.
window.__ENGINE3D__ ||= ENGINE3D.REVISION;
