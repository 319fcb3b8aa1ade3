/*
 * Ends the app by stopping the engine before the phone leaves, and reports the installed shell.
 */
import { installedShell } from '../builds';
import type { MakePlugin } from '../context';

export const lifecycle: MakePlugin<'Lifecycle'> = ({ phone }) => ({
  async exit() {
    phone.engine.stop();
    phone.leave('已退出 Lumora');
    phone.change({ exited: true });
  },
  info: async () => installedShell(),
});
