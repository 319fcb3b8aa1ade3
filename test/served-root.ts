/*
 * A Vite plugin that answers requests under `/lumora` during module tests. Styles and markup are
 * joined anew for each request, so an edit shows without a build, and other paths are read from
 * `public`. Errors while joining go on to the server's own handler.
 */
import { createReadStream, existsSync, statSync } from 'node:fs';
import type { ServerResponse } from 'node:http';
import { dirname, extname, join, normalize, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import * as esbuild from 'esbuild';
import type { Plugin } from 'vitest/config';
import { TYPES } from '../dev/server/file-types.ts';
import { styleOptions } from '../scripts/build.ts';
import { joinMarkup } from '../scripts/markup.ts';

const ROOT = resolve(dirname(fileURLToPath(import.meta.url)), '..');
const SOURCE = join(ROOT, 'src');
const PUBLIC = join(ROOT, 'public');

async function joinedStyles(): Promise<string> {
  // `write: false` keeps the result in memory, where `outputFiles` hands it over.
  const built = await esbuild.build({ ...styleOptions(true), outdir: ROOT, write: false });
  return built.outputFiles[0]!.text;
}

function nameType(response: ServerResponse, path: string): void {
  response.setHeader('content-type', TYPES[extname(path)] ?? 'application/octet-stream');
}

function send(response: ServerResponse, path: string, body: string): void {
  nameType(response, path);
  response.end(body);
}

function sendFile(response: ServerResponse, path: string): void {
  // The leading slash lets `normalize` resolve `..` before the join: `../a` becomes `/a`.
  const file = join(PUBLIC, normalize('/' + path));
  // A directory exists too but cannot be streamed, so it also gets a 404.
  if (!existsSync(file) || !statSync(file).isFile()) {
    response.statusCode = 404;
    response.end();
    return;
  }
  nameType(response, path);
  createReadStream(file).pipe(response);
}

/**
 * Gives a module test what the app finds under its address: the joined style sheet, pictures,
 * sounds and fonts; and under `markup/` any piece of the page, joined as the build does it.
 */
export function servedRoot(): Plugin {
  return {
    name: 'served-root',
    configureServer(server) {
      server.middlewares.use('/lumora', async (request, response, next) => {
        // The mount prefix is already cut off, so `/lumora/css/lumora.css` arrives as
        // `/css/lumora.css` and ends up as `css/lumora.css`.
        const path = decodeURIComponent(new URL(request.url ?? '/', 'http://localhost').pathname.slice(1));
        try {
          if (path === 'css/lumora.css') send(response, path, await joinedStyles());
          else if (path.startsWith('markup/')) send(response, path, await joinMarkup(SOURCE, path.slice(7)));
          else sendFile(response, path);
        } catch (error) {
          next(error);
        }
      });
    },
  };
}
