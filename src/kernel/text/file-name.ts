import type { WorkTrack } from '../work';

const REFUSED = /[\\/:*?"<>|]/g;

/** A work's title as every system takes it for a file. */
export function fileNameOf({ full_title, title }: WorkTrack, untitled: string): string {
  return (full_title || title || '').replace(REFUSED, '').trim() || untitled;
}
