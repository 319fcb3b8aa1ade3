/*
 * Looks over the page once, when called, and reports what it finds through `accept`, with at most
 * one report per check. The checks for addresses send how many they found and only the first as a
 * sample, cut to `SAMPLE_LENGTH`. Their reasons must stay out of the noise list, or the reports
 * would not be kept.
 */
import type { PartRegistry } from '../part-registry';
import { isPageAddress } from './crash-facts';
import type { ProbeChannel } from './probe-channel';

type Accept = ProbeChannel['accept'];

const SAMPLE_LENGTH = 180;

/** Packaged files have no query: an address with one misses the bundle. */
function checkScriptAddresses(accept: Accept): void {
  const elements = [...document.querySelectorAll('script[src], link[rel~="stylesheet"]')];
  // Addresses are tested as the markup has them, not as the browser resolves them.
  const found = elements
    .map(element => element.getAttribute('src') || element.getAttribute('href') || '')
    .filter(address => /[?#]/.test(address) && !address.includes('sw.js'));
  if (found.length === 0) return;
  accept('native-boot.script-query', {
    reason: 'query',
    count: found.length,
    sample: found[0]!.slice(0, SAMPLE_LENGTH),
  });
}

function checkListenPulse(accept: Accept, parts: PartRegistry): void {
  const logger = parts.part<{ attach?: unknown }>('appShell.behaviorLogger');
  if (!logger?.attach) accept('native-boot.listen-pulse', { reason: 'missing' });
}

/** A picture whose source is the page itself loads the whole page once more. */
function checkPictures(accept: Accept): void {
  const found = [...document.images]
    .map(image => {
      const written = (image.getAttribute('src') ?? '').trim();
      const resolved = image.currentSrc || image.src;
      // An empty or `data:` source can't name the page, so then only the resolved address is
      // tested and sampled.
      const noAddress = !written || written.startsWith('data:');
      const isPage = isPageAddress(resolved) || (!noAddress && isPageAddress(written));
      return isPage ? (noAddress ? resolved : written) : '';
    })
    .filter(Boolean);
  if (found.length === 0) return;
  accept('native-boot.page-as-img', {
    reason: 'index-html',
    count: found.length,
    sample: found[0]!.slice(0, SAMPLE_LENGTH),
  });
}

export function runStartProbes(accept: Accept, parts: PartRegistry): void {
  checkScriptAddresses(accept);
  checkListenPulse(accept, parts);
  checkPictures(accept);
}
