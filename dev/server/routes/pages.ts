/*
 * Answers with whole pages instead of data: the app itself, the legal texts, the download page and
 * a redirect for shared links. The app's page is left to `sitePage`; the legal and download pages
 * are put together from constants by `page`, with their style inside, so they need no further
 * files.
 */
import { Reply } from '../exchange';
import type { Server } from '../server';
import { sitePage } from '../site-page';

/**
 * Written into each page built by `page`. The colours have a second set for dark mode, so a change
 * to one usually needs a look at the other.
 */
const STYLE = `
  :root { color-scheme: light dark }
  body { max-width: 34em; margin: 0 auto; padding: 24px 20px 64px; font: 16px/1.85 'Noto Serif CJK SC', 'Songti SC', serif;
    color: #2b2f2d; background: #fbf9f4 }
  h1 { margin: 0 0 .8em; font-size: 1.4em } h2 { margin: 1.8em 0 .4em; font-size: 1.05em }
  a { color: #2b6a5c }
  @media (prefers-color-scheme: dark) { body { color: #dcd8cd; background: #171b1a } a { color: #8ec3b2 } }`;

interface Section {
  title: string;
  text: string;
}

/**
 * Each key becomes a file name under `legal/`, so renaming one changes its address.
 */
const LEGAL: Record<string, { title: string; sections: Section[] }> = {
  terms: {
    title: '用户协议',
    sections: [
      { title: '这份文本', text: '这是开发环境中的示例文本，不具有法律效力。正式的协议由服务器提供。' },
      { title: '你的账号', text: '一个手机号可以注册一个账号。请保管好密码，不要把验证码告诉任何人。' },
      {
        title: '你发布的内容',
        text: '评论、动态和录音的著作权属于你。请友善发言，不要发布违法或侵害他人的内容。',
      },
      { title: '作品', text: '所收古诗文均属公共领域。示例朗读由程序合成。' },
    ],
  },
  privacy: {
    title: '隐私政策',
    sections: [
      { title: '这份文本', text: '这是开发环境中的示例文本。示例服务器不会把任何内容发往别处。' },
      {
        title: '我们保存什么',
        text: '账号信息、收听记录、收藏、听单，以及你主动发布的评论、动态、私信和录音。',
      },
      { title: '麦克风', text: '只在你开始跟读时使用。录音先保存在手机里，由你决定是否上传。' },
      { title: '离开', text: '你可以随时在设置中注销账号，账号信息会立即删除。' },
    ],
  },
  collect: {
    title: '个人信息收集清单',
    sections: [
      { title: '手机号', text: '注册、登录和找回密码时使用。' },
      { title: '设备型号与系统版本', text: '随错误报告发送，用来查找问题。' },
      { title: '收听记录', text: '用来接续播放和推荐作品。' },
      { title: '录音', text: '跟读时由你录制并上传。' },
    ],
  },
};

/** The app's page, those around it, and the door for shared works. */
export function pageRoutes({ on, dist }: Server): void {
  for (const path of ['', 'index.html']) on.get(path, exchange => sitePage(dist, exchange));

  for (const [file, { title, sections }] of Object.entries(LEGAL)) {
    // Built once at registration and shared by both addresses. Titles and texts go in as markup,
    // unescaped, so a literal `<` has to be written as an entity.
    const body = sections.map(section => `<h2>${section.title}</h2><p>${section.text}</p>`).join('');
    on.get(`legal/${file}.php`, () => page(title, body));
    on.get(`legal/${file}.html`, () => page(title, body));
  }

  on.get('download/', () =>
    page('下载 Lumora', '<p>听古人说话。</p><p><a href="../lumora.apk">下载安装包</a></p>'),
  );

  on.get('share/', ({ request }) => {
    // Takes everything from the first question mark on, so the app receives the query unchanged:
    // `share/?id=5` leads to `/lumora/?id=5`. Without a query it leads to `/lumora/`.
    const query = /\?.*/.exec(request.url ?? '')?.[0] ?? '';
    return new Reply('', { status: 302, headers: { location: `/lumora/${query}` } });
  });
}

function page(title: string, body: string): Reply {
  // The empty `data:` icon spares the browser a separate request for one.
  const head = `<meta charset="utf-8"><meta name="viewport" content="width=device-width"><link rel="icon" href="data:,"><title>${title}</title>`;
  const html = `<!doctype html><html lang="zh-CN">${head}<style>${STYLE}</style><h1>${title}</h1>${body}</html>`;
  return new Reply(html, { type: 'text/html; charset=utf-8' });
}
