import { encodeFields, type Fields, type ServerAnswer } from '../kernel/request/request';

/** For whoever the server refuses without a word. */
export const REFUSED = '操作失败';
export const LOAD_FAILED = '加载失败';

/** A JSON answer of the server, which gets the fields as a form. */
export async function ask<Answer extends ServerAnswer>(path: string, fields?: Fields): Promise<Answer> {
  const form = fields && {
    method: 'POST',
    headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
    body: encodeFields(fields).toString(),
  };
  const answer = await window.LumoraNativeApp!.fetchJson<Answer>(path, form);
  if (!answer) throw new Error('服务器响应异常');
  return answer;
}

/** The same, where nothing but a yes will do. */
export async function demand<Answer extends ServerAnswer>(
  path: string,
  fields: Fields | undefined,
  refused: string,
): Promise<Answer> {
  const answer = await ask<Answer>(path, fields);
  if (!answer.success) throw new Error(answer.message || refused);
  return answer;
}
