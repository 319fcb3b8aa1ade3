import { readFile } from 'node:fs/promises';
import { join } from 'node:path';

const INCLUDE = /([ \t]*)<!-- include (\S+) -->/g;
const SCRIPT = /<!-- script (\S+) (\S+) -->/g;

/** Compiles a script that calls one function of a module. */
export type CompileScript = (path: string, run: string) => Promise<string>;

/** Joins a page from its rooms: `<!-- include room/part.html -->`, also within a line, with paths from the source folder. */
export async function joinMarkup(source: string, path: string): Promise<string> {
  const text = (await readFile(join(source, path), 'utf8')).trimEnd();
  const parts = await Promise.all(
    [...text.matchAll(INCLUDE)].map(async ([, indent, file]) => {
      const part = await joinMarkup(source, file!);
      return part.replace(/^(?=.)/gm, indent!);
    }),
  );
  return text.replace(INCLUDE, () => parts.shift()!);
}

/** Puts small scripts into the page itself, by module and function: `<!-- script boot/app-page/early-look.ts applyEarlyLook -->`. */
export async function inlineScripts(page: string, compile: CompileScript): Promise<string> {
  const scripts = await Promise.all([...page.matchAll(SCRIPT)].map(([, file, run]) => compile(file!, run!)));
  return page.replace(
    SCRIPT,
    () => `<script>${scripts.shift()!.replace(/<\/script/gi, '<\\/script')}</script>`,
  );
}
