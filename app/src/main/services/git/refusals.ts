import type { Refusal } from '../../../shared/channels/files.ts';
import type { Params } from '../../../shared/strings/entry.ts';
import { t } from '../../core/i18n.ts';
import type { GitRunResult } from './spawn-git.ts';

export const refuse = (key: string, params?: Params): Refusal => ({ ok: false, error: t(key, params) });

/** Git's own words, or ours when it said nothing. */
export const failed = ({ stderr }: GitRunResult, key: string): Refusal => ({
  ok: false,
  error: stderr.trim() || t(key),
});
