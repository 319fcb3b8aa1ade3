/*
 * Reports each step of a promotion under one probe name, filling the fields that the caller leaves
 * out.
 */
import { probe } from '../../kernel/probe';

const DEFAULTS = { key: 'promote', via: 'js', n: 0, ms: 0, httpStatus: 0, level: '', message: '', rev: '' };

export function reportPromotion(reason: string, fields: Partial<typeof DEFAULTS>): void {
  // The caller's fields come last, so they win over the defaults.
  probe('release.promote', { reason, ...DEFAULTS, ...fields });
}
