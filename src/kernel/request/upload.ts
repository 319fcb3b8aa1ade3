export interface Uploaded {
  text: string;
  ok: boolean;
  status: number;
}

/**
 * Posts a form with a file in it to the app's own server. It ends when nothing has moved for `pauseMs`, however long
 * it takes in all. `fetch` tells nothing of an upload while it lasts.
 */
export function upload(url: string, form: FormData, pauseMs: number): Promise<Uploaded> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    let timer = 0;
    const end = (complaint: string) => () => {
      clearTimeout(timer);
      reject(new Error(complaint));
    };
    const wait = () => {
      clearTimeout(timer);
      timer = window.setTimeout(() => request.abort(), pauseMs);
    };
    request.open('POST', url);
    // As the page's `fetch` sends them.
    request.withCredentials = true;
    for (const [name, value] of window.LmrSocialCore!.mergeHeaders()) request.setRequestHeader(name, value);
    request.upload.onprogress = wait;
    request.onabort = end('timeout');
    request.onerror = end('network');
    request.onload = () => {
      clearTimeout(timer);
      const { responseText: text, status } = request;
      resolve({ text, status, ok: status >= 200 && status < 300 });
    };
    wait();
    request.send(form);
  });
}
