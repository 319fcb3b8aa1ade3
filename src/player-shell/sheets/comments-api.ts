import type { WorkId } from '../../kernel/work';
import type { JsonRequest } from '../../native/account/user-bootstrap';

export interface WorkComment {
  sjid: number;
  uid: number;
  nicheng?: string;
  time: string;
  neirong: string;
  replies?: { nicheng?: string; re_name?: string; neirong: string }[];
}

export interface ThreadAnswer {
  success?: boolean;
  message?: string;
  count?: number;
  comments?: WorkComment[];
}

const PATH = 'api/library/comments.php';

export const commentsApi = (query: string, request?: JsonRequest) =>
  window.LumoraNativeApp!.fetchJson<ThreadAnswer>(PATH + query, request);

export const askComments = (id: WorkId) => commentsApi(`?id=${encodeURIComponent(id)}`);
