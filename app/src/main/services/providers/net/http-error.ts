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
const NO_MONEY = 'main.prov.noMoneyParen';
const NEXT_STEP: Readonly<Record<number, string>> = {
  401: 'main.prov.badKeyParen',
  402: NO_MONEY,
  403: 'main.prov.forbiddenParen',
  429: 'main.prov.tooManyParen',
};

/** What a refusal said of its limit: the size of a daily quota, or a wait that is too long for a running turn. */
export const limits = new WeakMap<Response, { readonly daily?: string; readonly waitMs?: number }>();

/** OpenAI's word for an account without credit, under the status of a limit. No wait helps there. */
export const isBroke = (body: string): boolean => body.includes('"insufficient_quota"');

/** What some services answer with 400, too: the key, the model, the account or a tool is at fault, not the question. */
const OTHER_FAULTS =
  /api.?key|model[^.]{0,80}(not[ _](found|exist)|unknown)|billing|balance|credit|quota|location|schema|function/i;

/** Whether the service won't take this very question: for a flagged word, or a picture that it can't read. */
export const isQuestionRefused = (status: number, body: string): boolean =>
  status === 400 && !OTHER_FAULTS.test(body);

/** The assistant has no key of its own: its account is refused. */
export const isKeyRefused = (name: string, status: number): boolean => status === 401 && name !== 'VARNOLT';

/** What the person reads of a refused request. */
export function providerHttpError(name: string, status: number, response?: Response, body = ''): string {
  if (name === 'VARNOLT') return accountError(status, body);
  const { daily, waitMs } = (response && limits.get(response)) ?? {};
  if (daily) return t('main.prov.quotaDayParen', { name, limit: daily });
  const line = t('main.prov.codeLine', { name, status });
  if (waitMs) return `${line} ${t('main.prov.waitParen', { min: Math.ceil(waitMs / 60_000) })}`;
  if (isBroke(body)) return `${line} ${t(NO_MONEY)}`;
  if (status >= 500) return t('main.prov.serviceDown', { name });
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
