import { parseRecord, recordOf, textOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { redactSecrets } from '../../../core/safe/index.ts';

const DETAIL_CHARS = 300;
const ACCOUNT_CODES = ['closed', 'limit', 'busy', 'nokey', 'elsewhere'];
const ACCOUNT_STATUS: Readonly<Record<number, string>> = {
  401: 'closed',
  403: 'closed',
  409: 'elsewhere',
  429: 'limit',
  503: 'busy',
};
const NEXT_STEP: Readonly<Record<number, string>> = {
  401: 'main.prov.badKeyParen',
  402: 'main.prov.noMoneyParen',
  403: 'main.prov.forbiddenParen',
  429: 'main.prov.tooManyParen',
};

/** The refusals that named a daily quota, with its size. */
export const dailyLimits = new WeakMap<Response, string>();

/** What the person reads of a refused request. */
export function providerHttpError(name: string, status: number, response?: Response, body = ''): string {
  if (name === 'VARNOLT') return accountError(status, body);
  const limit = status === 429 && response && dailyLimits.get(response);
  if (limit) return t('main.prov.quotaDayParen', { name, limit });
  const line = t('main.prov.codeLine', { name, status });
  const detail = status === 400 && errorDetail(body);
  if (detail) return line + t('main.prov.badRequest', { detail });
  return `${line} ${t(NEXT_STEP[status] ?? 'main.prov.laterParen')}`;
}

export function accountError(status: number, body = ''): string {
  const code = textOf(parseRecord(body)?.error);
  return t(`main.varnolt.${ACCOUNT_CODES.includes(code) ? code : (ACCOUNT_STATUS[status] ?? 'other')}`);
}

/** The server's own words, masked and short. Gemini wraps its error record in a list. */
export function errorDetail(body: string): string {
  const { error, message } = parseRecord(body.trim().replace(/^\[(.*)\]$/s, '$1')) ?? { message: body };
  const words = textOf(recordOf(error).message) || textOf(error) || textOf(message);
  return redactSecrets(words).replace(/\s+/g, ' ').trim().slice(0, DETAIL_CHARS);
}
