import { expect, test, vi } from 'vitest';
import { setUser } from '../../test/become-user';
import { mountMarkup } from '../../test/page';
import { createMessageRoot, LIST, THREAD } from './message-root';

test('for whoever wants no motion the message pages stand at once', async () => {
  const page = await mountMarkup('messages/message-root.html');
  page.id = 'app';
  vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList);
  setUser(1);
  const messages = createMessageRoot();
  const shown = () =>
    [...page.querySelectorAll('section')].filter(pane => pane.offsetWidth).map(pane => pane.id);

  messages.showMessagePane(LIST.id, LIST.bodyClass);
  expect(shown()).toEqual([LIST.id]);
  messages.showMessagePane(THREAD.id, THREAD.bodyClass);
  expect(shown()).toEqual([THREAD.id]);
  messages.closeMessageRoot();
  expect(shown()).toEqual([]);
  expect(document.body.className).toBe('');
});
