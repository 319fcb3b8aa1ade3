import { fileURLToPath } from 'node:url';
import * as esbuild from 'esbuild';
import { iconStrip } from '../../scripts/icon-strip.ts';
import { type Exchange, Reply } from '../server/exchange';
import { TYPES } from '../server/file-types';
import type { Room } from '../server/server';
import { sitePage } from '../server/site-page';
import { staticFile } from '../server/static-files';
import { withShell } from './with-shell';

const HERE = fileURLToPath(new URL('.', import.meta.url));
const APP_PAGES = ['', 'index.html', 'boot.html'];

/** Compiled anew for each request, so that a change is there after a reload. */
export async function compile(file: string, define: Record<string, string> = {}): Promise<string> {
  const built = await esbuild.build({
    entryPoints: [HERE + file],
    outdir: HERE,
    define,
    plugins: [iconStrip],
    bundle: true,
    write: false,
    charset: 'utf8',
    logLevel: 'warning',
  });
  return built.outputFiles[0]!.text;
}

/** The stand-in shell as one plain script that must run before a page's own. */
export async function shellScript({ screen = false } = {}): Promise<string> {
  const styles = screen ? await compile('screen/screen.css') : '';
  return compile('page-script.ts', { __SCREEN_STYLES__: JSON.stringify(styles) });
}

/** The worker that serves the data directory, without which no updated copy starts. */
export const dataWorkerRoute: Room = ({ on }) => {
  const options = { type: TYPES['.js'], headers: { 'service-worker-allowed': '/lumora-ota/' } };
  on.get('dev/shell/data-worker.js', async () => new Reply(await compile('data-worker.ts'), options));
};

/** /phone: the app at phone size inside the stand-in shell. `dist` is the folder of the built app. */
export function shellRoutes(dist: string): Room {
  const script = (file: string) => async () => new Reply(await compile(file), { type: TYPES['.js'] });

  const appPage = async (exchange: Exchange) => {
    const notBuilt = new Reply('Not built', { status: 404, type: 'text/plain' });
    if (exchange.headers['sec-fetch-dest'] !== 'iframe') return (await sitePage(dist, exchange)) ?? notBuilt;
    const page = await staticFile(dist, exchange.path, { ...exchange, headers: {} });
    if (!page) return notBuilt;
    const text = Buffer.from(page.body as Uint8Array).toString('utf8');
    return new Reply(withShell(text), { type: TYPES['.html'] });
  };

  return ({ on }) => {
    on.get('phone', exchange => staticFile(`${HERE}phone-page`, 'phone.html', exchange));
    on.get('dev/shell/phone.js', script('phone-page/phone.ts'));
    on.get(
      'dev/shell/page-script.js',
      async () => new Reply(await shellScript({ screen: true }), { type: TYPES['.js'] }),
    );
    on.get(
      'dev/shell/phone.css',
      async () => new Reply(await compile('phone-page/phone.css'), { type: TYPES['.css'] }),
    );
    for (const path of APP_PAGES) on.get(path, appPage);
  };
}
