/** The main list of the settings. Which rows show, and what they say, is read from the classic ones. */
import { createIsland, follow, press, publishIsland, textIn } from '../island-frame';
import { settingsRow } from './settings-row';

const OVERLAY = 'profile-settings-overlay';
/**
 * Matches only cards that are direct children of the scroll area.
 */
const CLASSIC = `#${OVERLAY} .lmr-scroll > .lmr-settings-card`;
const UPDATE = 'btn-check-update';
const AUTO_APK = 'btn-auto-apk';

/** The classic button, the row's text, and its icon. Without one the text stands in the middle. */
type Row = [button: string, label: string, icon?: string];

/**
 * Each inner list is one card, in drawing order. An id serves twice: `isShown` looks the classic
 * button up by it, and `press` gets it for the click.
 */
const CARDS: Row[][] = [
  [
    ['btn-settings-account', '账号与安全', 'shield'],
    [UPDATE, '检查更新', 'refresh'],
    [AUTO_APK, '自动下载最新安装包', 'download'],
    ['btn-settings-notify', '通知', 'bell'],
    ['btn-settings-playback', '播放', 'headphones'],
  ],
  [
    ['btn-about-app', '关于Lumora', 'info'],
    ['btn-contact-us', '联系我们', 'mail'],
    ['btn-settings-privacy', '隐私', 'lock'],
  ],
  [['btn-settings-admin', '管理', 'users']],
  [
    ['btn-switch-account', '切换账号'],
    ['btn-logout', '退出登录'],
  ],
];

/**
 * `closest` gives null when neither the button nor anything around it is hidden, and that means
 * shown. A missing button gives undefined, which isn't null, so its row drops out. The overlay is
 * left out of the search because its own `hidden` tells whether the page is open, not whether a
 * row applies.
 */
const isShown = ([id]: Row) => document.getElementById(id)?.closest(`[hidden]:not(#${OVERLAY})`) === null;

/**
 * Builds fresh lists on every call, as the record needs: its lists are replaced, not changed in
 * place. A missing switch reads as off.
 */
const read = () => ({
  cards: CARDS.map(rows => rows.filter(isShown)),
  revision: textIn('check-update-rev'),
  dots: [...document.querySelectorAll(`#${UPDATE} .lmr-update-dot:not([hidden])`)].map(dot => dot.className),
  autoApk: document.getElementById(AUTO_APK)?.getAttribute('aria-checked') === 'true',
});

/**
 * Filled once when the script loads; after that the follower set up in `onOpen` refreshes it.
 */
const state = window.View!.record(read());

const version = () => (
  <>
    <span class="settings-main-rev lmr-cut">{state.revision}</span>
    {state.dots.map(dot => (
      <span key={dot} class={dot} />
    ))}
  </>
);

function row([id, label, icon]: Row) {
  const control = { type: 'button', 'data-row': id, onClick: press(id) } as const;
  if (!icon) {
    return (
      <button key={id} class="lmr-settings-row lmr-settings-row--center" {...control}>
        {label}
      </button>
    );
  }
  const head = [<i key="icon" class={`lmr-i lmr-i-${icon}`} aria-hidden="true" />, label];
  // For other rows the last argument is false, which draws nothing beside the chevron.
  if (id !== AUTO_APK) return settingsRow(id, head, id === UPDATE && version());
  return (
    <div key={id} class="lmr-settings-row settings-main-apk">
      {head}
      <span class="lmr-settings-row-value">
        <button
          class="lmr-switch"
          role="switch"
          aria-checked={state.autoApk}
          aria-label={label}
          {...control}
        />
      </span>
    </div>
  );
}

const island = createIsland({
  id: 'settings-main',
  classic: CLASSIC,
  // It goes with its page, whoever closes that.
  onOpen() {
    const overlay = document.getElementById(OVERLAY)!;
    // The observer also fires when the overlay is shown again, hence the check of `hidden` before
    // closing.
    const closing = new MutationObserver(() => overlay.hidden && island.close());
    closing.observe(overlay, { attributeFilter: ['hidden'] });
    // Assigning field by field runs the record's setters, and those cause the redraw.
    const unfollow = follow(CLASSIC, () => Object.assign(state, read()));
    // Undoes both the observer and the follower, so neither outlives the opening that started it.
    return () => {
      closing.disconnect();
      unfollow();
    };
  },
  draw: () =>
    state.cards.map((rows, index) => (
      <div key={index} class="lmr-settings-card" hidden={!rows.length}>
        {rows.map(row)}
      </div>
    )),
});

publishIsland('SettingsMain', island);
