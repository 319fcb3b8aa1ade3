/**
 * Declares the seeded SVG drawers for TypeScript callers; each takes one object of optional fields
 * and returns markup.
 */
export function coverSvg(work: { id?: number; title?: string; author?: string }): string;
export function avatarSvg(person: { id?: number; name?: string }): string;
export function sceneSvg(scene: { id?: number; scene?: string; side?: -1 | 1 }): string;
export function landscapeSvg(landscape: { id?: number; height?: number }): string;
