/**
 * All checks and all tests: what `npm test` runs. The last line alone tells the outcome. With words
 * (`npm test -- messages`) only the tests whose path holds one of them.
 */
import { spawn } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from './build';

const ROOT = resolve(dirname(fileURLToPath(import.meta.url)), '..');
const WORDS = process.argv.slice(2);
/**
 * The build and the report go to a folder of this run's own, so two runs at once don't overwrite
 * each other's.
 */
const scratch = await mkdtemp(join(tmpdir(), 'lumora-test-'));
const dist = join(scratch, 'dist');
const results = join(scratch, 'results.json');

interface Outcome {
  failed: boolean;
  output: string;
}

/** They share the processor's cores. */
const CHECKS: Record<string, () => Promise<Outcome>> = {
  types: () => run(['tsc', '--noEmit']),
  'format and lint': () => run(['biome', 'check', '--diagnostic-level=error', '.']),
  // Runs in this process and has no exit code, so a rejection is turned into a failed outcome.
  build: () =>
    build({ outdir: dist }).then(
      () => ({ failed: false, output: '' }),
      error => ({ failed: true, output: String(error) }),
    ),
};

/**
 * A command that fails still resolves, with `failed` set; only one that can't be started rejects.
 * With `live` the output goes straight to the terminal, and `output` stays empty.
 */
function run(command: string[], { live = false } = {}): Promise<Outcome> {
  const [name, ...args] = command;
  const child = spawn(join(ROOT, 'node_modules/.bin', name!), args, {
    cwd: ROOT,
    env: { ...process.env, LUMORA_DIST: dist },
    stdio: ['ignore', live ? 'inherit' : 'pipe', live ? 'inherit' : 'pipe'],
  });
  let output = '';
  child.stdout?.on('data', data => (output += data));
  child.stderr?.on('data', data => (output += data));
  return new Promise((settle, fail) => {
    child.on('error', fail);
    // `close` comes after the streams have ended, so `output` is complete. A process ended by a
    // signal has the code null and counts as failed.
    child.on('close', code => settle({ failed: code !== 0, output }));
  });
}

/**
 * The checks run side by side and report in the order they finish. Nothing is awaited between a
 * check's line and its output, so those of two checks don't mix.
 */
async function runChecks(): Promise<string[]> {
  const failures: string[] = [];
  await Promise.all(
    Object.entries(CHECKS).map(async ([name, check]) => {
      const started = performance.now();
      const { failed, output } = await check();
      const seconds = ((performance.now() - started) / 1000).toFixed(1);
      console.log(`${failed ? '✗' : '✓'} ${name} (${seconds} s)`);
      if (!failed) return;
      failures.push(name);
      console.log(output.trimEnd() + '\n');
    }),
  );
  return failures;
}

interface Report {
  numPassedTests: number;
  numFailedTests: number;
  testResults: { assertionResults: { status: string; title: string; failureMessages: string[] }[] }[];
}

/** Errors outside any test, or a run that never began, count as one failure. */
async function runTests(projects: string[]): Promise<{ passed: number; failed: number }> {
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${results}`];
  const chosen = projects.map(name => `--project=${name}`);
  // Among so many phones at once, now and then one stands still for seconds.
  const retry = WORDS.length ? [] : ['--retry=1'];
  const command = ['vitest', 'run', ...WORDS, ...reporters, ...retry, ...chosen];
  const { failed } = await run(command, { live: true });
  // A report that was never written becomes null, and the counts below start from 0.
  const report: Report | null = await readFile(results, 'utf8').then(JSON.parse, () => null);
  const tests = report?.testResults.flatMap(file => file.assertionResults) ?? [];
  for (const { status, title, failureMessages } of tests) {
    // A passed test with failure messages failed at first and succeeded on the retry.
    if (status === 'passed' && failureMessages.length)
      console.log(`\nPassed only when tried again: ${title}\n${failureMessages[0]}`);
  }
  const failures = report?.numFailedTests ?? 0;
  // A failing exit code with no failed test gives 1; with three failed tests it stays 3.
  return { passed: report?.numPassedTests ?? 0, failed: failed ? Math.max(failures, 1) : failures };
}

const brokenChecks = await runChecks();
/**
 * The checks must be over by now, as the tests find their build through LUMORA_DIST. Without a
 * build only these two projects run; an empty list sets no limit.
 */
const tests = await runTests(brokenChecks.includes('build') ? ['browser', 'node'] : []);
await rm(scratch, { recursive: true, force: true });

/**
 * With one of the three checks broken, 200 tests passed and 2 failed, this gives 202 passed and 3
 * failed.
 */
const passed = Object.keys(CHECKS).length - brokenChecks.length + tests.passed;
const failed = brokenChecks.length + tests.failed;
if (brokenChecks.length) console.log(`Not in order: ${brokenChecks.join(', ')}`);
console.log(`${passed} passed, ${failed} failed`);
// Setting the code instead of calling `exit` lets the output be written to its end.
process.exitCode = failed ? 1 : 0;
