/*
 * Runs the message pages on their markup with reduced motion faked, so that a slide settles within
 * the call and the page can be checked at once. One test looks at the panes and body classes that
 * remain, the other at where Back leads once the layer and the page switcher are installed on
 * `window`.
 */
import { expect, test, vi } from 'vitest';
import { setUser } from '../../test/become-user';
import { mountMarkup } from '../../test/page';
import { createMessageRoot, installMessageRoot, LIST, THREAD } from './message-root';
import { installPageSwitcher } from './page-switcher';

test('for whoever wants no motion the message pages stand at once', async () => {
  const page = await mountMarkup('messages/message-root.html');
  // The slide looks this id up and writes its classes and offset there.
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

test('Back leads from a thread to the conversations, or to the personal home that it was opened from', async () => {
  await mountMarkup('messages/message-root.html').then(page => Object.assign(page, { id: 'app' }));
  vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList);
  const homes = vi.fn(() => window.LmrSocialMessage!.closeMessageRoot());
  setUser(1);
  installMessageRoot();
  installPageSwitcher();
  // Set after the installs, so that the stub is what Back calls.
  window.switchToPersonalHomePage = homes;
  const { showMessagePane, setReturnUid, isMessageRootOpen } = window.LmrSocialMessage!;
  const back = () => window.LmrOverlayStack!.closeTop();
  const shown = () => document.body.className;

  showMessagePane(LIST.id, LIST.bodyClass);
  showMessagePane(THREAD.id, THREAD.bodyClass);
  back();
  expect(shown()).toContain(LIST.bodyClass);
  back();
  // The second Back closes the layer; without a return user no personal home is asked for.
  expect([isMessageRootOpen(), homes.mock.calls]).toEqual([false, []]);

  // Set after the layer has closed, since closing puts it back to 0.
  setReturnUid(7);
  showMessagePane(THREAD.id, THREAD.bodyClass);
  back();
  expect([isMessageRootOpen(), homes.mock.calls]).toEqual([false, [[7]]]);
});
