/**
 * Installs what is missing, so that one command is enough on a fresh machine.
 * Plain JavaScript without imports of packages: it runs before there are any.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { findChromium } from './chromium.mjs';

const ROOT = join(dirname(fileURLToPath(import.meta.url)), '..');
const whole = process.argv.includes('--whole-browser');
const DEBIAN_PACKAGES = { chromium: whole ? 'chromium' : 'chromium-headless-shell', fonts: 'fonts-noto-cjk' };

/** @param {string} file */
const changedAt = file => (existsSync(file) ? statSync(file).mtimeMs : 0);

/**
 * npm writes the inner lock file when it installs, so its time tells when that last happened. A
 * lock file changed since then leads to a new install.
 */
function installPackages() {
  const installed = changedAt(join(ROOT, 'node_modules/.package-lock.json'));
  // A missing file has the time 0. Without the first condition two missing files would compare as
  // 0 >= 0 and pass for installed.
  if (installed && installed >= changedAt(join(ROOT, 'package-lock.json'))) return;
  console.log('Installing the npm packages …');
  execFileSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], { cwd: ROOT, stdio: 'inherit' });
}

/** Without `fc-list` there are no fonts that Chromium could find either. */
function hasChineseFonts() {
  // `spawnSync` doesn't throw when the program is missing; `stdout` is then null, which counts as
  // no fonts.
  const found = spawnSync('fc-list', [':lang=zh-cn', 'family'], { encoding: 'utf8' });
  return Boolean(found.stdout?.trim());
}

function missingForBrowser() {
  const missing = [];
  if (!findChromium({ whole })) missing.push(DEBIAN_PACKAGES.chromium);
  if (!hasChineseFonts()) missing.push(DEBIAN_PACKAGES.fonts);
  return missing;
}

function installBrowser() {
  const missing = missingForBrowser();
  if (!missing.length) return;
  // Only root can use apt-get, and `getuid` doesn't exist on Windows. Whoever has set CHROMIUM
  // gets the message below and no package.
  const canInstall = process.getuid?.() === 0 && existsSync('/usr/bin/apt-get') && !process.env.CHROMIUM;
  if (canInstall) {
    console.log(`Installing the Debian packages ${missing.join(' and ')} …`);
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
    // Drops what apt-get prints, but lets its errors through.
    const quiet = /** @type {const} */ (['ignore', 'ignore', 'inherit']);
    spawnSync('apt-get', ['update', '-qq'], { env, stdio: quiet });
    spawnSync('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...missing], {
      env,
      stdio: quiet,
    });
  }
  // The exit codes of apt-get are not read: looking again tells whether the install helped, and
  // covers the case where none was tried.
  const still = missingForBrowser();
  if (!still.length) return;
  console.error(
    `This needs ${still.join(' and ')}: install with "apt-get install ${still.join(' ')}", ` +
      'or name another Chromium in the setting CHROMIUM.',
  );
  process.exit(1);
}

// Comes first: a failing `npm ci` throws, and the browser is then not looked for.
installPackages();
if (whole || process.argv.includes('--browser')) installBrowser();
