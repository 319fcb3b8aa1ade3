import { paintIcon } from '../../kernel/paint-icon';
import { offersPinyin, offersTranslation, type PanelView, playerPanel } from './panel-view';

export interface LyricButtons {
  btnPinyin?: HTMLElement | null;
  btnTranslation?: HTMLElement | null;
}

function paintButton(
  button: HTMLElement | null | undefined,
  offered: boolean,
  on: boolean,
  image: 'pinyin' | 'yiwen',
): void {
  if (!button) return;
  const lit = offered && on;
  button.hidden = !offered;
  button.classList.toggle('is-on', lit);
  button.setAttribute('aria-pressed', String(lit));
  paintIcon(button.querySelector('img'), window.LMR_CONTENT_IMAGES?.[`${image}${lit ? 'On' : 'Off'}`]);
}

/** Shows each button only where the work has what it shows, and lights it while it is shown. */
export function paintToolbar(view: PanelView, { btnPinyin, btnTranslation }: LyricButtons): void {
  paintButton(btnPinyin, offersPinyin(view), view.showPinyin, 'pinyin');
  paintButton(btnTranslation, offersTranslation(view), view.showTranslation, 'yiwen');

  // Black icons of the paper looks keep their colours while they are lit.
  const panel = playerPanel(view);
  if (panel?.classList.contains('is-bg-color')) window.LmrShellLyricUi?.syncColorMode(panel);
  else if (panel?.classList.contains('is-bg-image')) window.LmrShellLyricUi?.syncImageMode(panel);
}
