/** Outcomes that are expected. They prove that the app is in use and are not kept. */
const NOISE = new Set(
  `
  ok ok-ui ok-store boot-sweep dl-sweep snap none queued force-ui force-store skip-store shown hide show
  empty skip-refresh overlay skip-shell latest apply painted paint remember restore native-skip-closed
  opened same-ver closer denied disk-applied hearth-ok all kicked tag ready close off prefetch-skip
  want-off picked hint native click vert parallel detail on home profile cache skip under short start once
  dm continue search ready-stay recommend hid ota-refresh tap typed clear-hot font-size cover reveal btn
  hybrid same tester fog-run hit boot held gif color image study check in reload apk cut-ok sleep-shown
  defer purged ftp-ok open stable prefetch-ok net-ok after-ok unauth hidden dead work-slow fog-hollow
  fog-hard-top too-dim fog-mottle fog-egg fog-static fog-full-screen layout-zero hold-fly want-silent
  heard-alien sign-fail cachehit empty-copy no-home wait-yuanwen wait abort tick
  `
    .trim()
    .split(/\s+/),
);

/**
 * The whole reason has to match an entry once it is lower-cased and trimmed, so " OK-UI " is noise
 * and "ok-ui-2" is not. Entries are split at white space and compared as they stand: one with a
 * capital letter would never match, and "check in" makes two entries, so a reason with a space
 * inside is never noise.
 */
export function isNoise(reason: string): boolean {
  return NOISE.has(reason.toLowerCase().trim());
}
