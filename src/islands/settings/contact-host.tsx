/** 联系我们, with the makers' WeChat name as a code to scan. */
import { encode } from 'uqr';
import { buildSettings } from '../../kernel/build-settings';
import { probe } from '../../kernel/probe';
import { toast } from '../../kernel/toast';
import { allowOnly, createChannel, press } from '../bridging';
import { createIsland, publishIsland } from '../island-frame';

const HANDLE = buildSettings.contactWechat;
const OWNER = 'btn-contact-owner';
const BY_HAND = '当前环境不支持一键复制，请手动长按选择';

/**
 * Shown under the copy button after a failed copy; empty means no note.
 */
const state = window.View!.record({ hint: '' });

const invoke = allowOnly<string>({
  closeContact: press('profile-contact-close'),
  openOwnerMessage: press(OWNER),
  // True says that copying has begun, not that it worked. The outcome comes later, as a toast or
  // as the hint, while an empty text throws at once.
  copyText(text) {
    if (!text) throw new Error('bridge copyText: empty');
    void copy(text);
    return true;
  },
});

async function copy(text: string): Promise<void> {
  // A rejected copy counts the same as one answered with false.
  const isCopied = await window.LumoraNativeApp!.copyText(text).catch(() => false);
  // A success also clears the hint, so the note from an earlier failure doesn't stay beside the
  // toast.
  state.hint = isCopied ? '' : BY_HAND;
  if (isCopied) toast('已复制');
  else probe('contact.copy', { reason: 'copy-fail', key: 'copy' });
}

/**
 * Draws the code as one path, one unit to a cell: a dark cell at x 3, y 1 becomes "M3 1h1v1h-1z",
 * and a light one adds nothing and shows the white ground. The view box is counted in cells, so a
 * longer handle makes finer cells within the same 180 pixels.
 */
function code() {
  const { size, data } = encode(HANDLE, { border: 1 });
  const squares = data.flatMap((row, y) => row.map((isDark, x) => (isDark ? `M${x} ${y}h1v1h-1z` : '')));
  return (
    <svg
      viewBox={`0 0 ${size} ${size}`}
      width="180"
      height="180"
      shape-rendering="crispEdges"
      role="img"
      aria-label={`微信号 ${HANDLE} 的二维码`}
    >
      <rect width={size} height={size} fill="#fff" />
      <path d={squares.join('')} fill="#000" />
    </svg>
  );
}

const island = createIsland({
  id: 'contact',
  page: 'profile-contact-overlay',
  classic: '#contact-legacy-card',
  probeKey: 'contact-view',
  // A failure from the last visit must not greet the next one.
  onOpen() {
    state.hint = '';
    return undefined;
  },
  draw: () => (
    <div class="lmr-settings-card contact-sheet">
      {code()}
      <p class="contact-sheet__handle">微信号：{HANDLE}</p>
      <button
        class="btn-ghost"
        type="button"
        data-row="btn-contact-wechat"
        onClick={() => invoke('copyText', HANDLE)}
      >
        复制微信号
      </button>
      {state.hint && (
        <p class="lmr-note" role="status">
          {state.hint}
        </p>
      )}
      <button class="btn-primary" type="button" data-row={OWNER} onClick={() => invoke('openOwnerMessage')}>
        发消息给站长
      </button>
    </div>
  ),
});

publishIsland('Contact', island, {
  // Each call makes its own channel, but `invoke` and the hint behind it are shared.
  forContact: () => ({
    snapshot: () => ({ userId: 0, wechat: HANDLE, sabPx: 0 }),
    invoke,
    ...createChannel(),
  }),
});
