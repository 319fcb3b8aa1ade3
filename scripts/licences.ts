import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Metafile } from 'esbuild';

/** The folder of a file's package, which may lie in the folder of another. */
const PACKAGE = /(?:^|\/)(node_modules\/(?:.+\/node_modules\/)?(?:@[^/]+\/)?[^/]+)\//;

/** The minified scripts carry no comments, so the packages whose code is in them are named here, with their terms. */
export async function writeLicences(root: string, outdir: string, metafiles: Metafile[]): Promise<void> {
  const inputs = metafiles
    .flatMap(({ outputs }) => Object.values(outputs))
    .flatMap(output => Object.entries(output.inputs));
  const bundled = inputs.filter(([, { bytesInOutput }]) => bytesInOutput > 0);
  const folders = new Set(bundled.flatMap(([path]) => PACKAGE.exec(path)?.[1] ?? []));
  const texts = await Promise.all([...folders].sort().map(folder => termsOf(join(root, folder))));
  await writeFile(join(outdir, 'licences.txt'), texts.join(`\n${'-'.repeat(80)}\n\n`));
}

async function termsOf(folder: string): Promise<string> {
  const { name, version, license } = JSON.parse(await readFile(join(folder, 'package.json'), 'utf8'));
  const files = (await readdir(folder)).filter(file => /^(licen[cs]e|copying|notice)\b/i.test(file)).sort();
  if (!files.length) throw new Error(`${name} comes without the text of its licence`);
  const texts = await Promise.all(files.map(file => readFile(join(folder, file), 'utf8')));
  return `${name} ${version}, ${license}\n\n${texts.map(text => text.trim()).join('\n\n')}\n`;
}
