import type { TurnError } from '../../../../shared/turn-events.ts';
import { isRecord, parseRecord, recordOf, textOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { limitResetText } from '../../engines/limit-reset.ts';

const CODEX_ERR_USAGE_LIMIT = 'usageLimitExceeded';
const NO_LOGIN = /unexpected status 401\b|\bnot logged in\b|sign in again/i;
// It has tried several times by then. After the colon may also stand what the service itself said.
const OFFLINE =
  /^stream disconnected before completion: (?:Transport error|error sending request|error decoding response body|stream closed)/;
/** What the program says in English of other frequent failures, and the sentence that the person reads instead. */
const TOLD: readonly (readonly [said: RegExp, key: string])[] = [
  [OFFLINE, 'main.codex.offline'],
  [/^RPC timeout: /, 'main.codex.appSrvNoInit'],
  [
    /experiencing high (?:demand|load)|at capacity|^(?:exceeded retry limit, last|unexpected) status:? 5/,
    'main.prov.serviceDown',
  ],
  [/^(?:exceeded retry limit, last|unexpected) status:? 429/, 'main.codex.tooMany'],
  [/No space left on device/, 'main.files.diskFull'],
  [/ran out of room in the model's context window/, 'main.codex.tooLong'],
];
/** Any other refusal. Behind what the service said stand its address and marks for its makers. */
const UNEXPECTED = /^unexpected status [^:]*: (.*?)(?:, url: |$)/s;
const SHOWN_CHARS = 200;
const MCP_NOISE =
  /rmcp::|AuthRequired|worker quit with fatal|Transport channel closed|\bmcp\.[a-z0-9.-]+\.com/i;
// The ordinal ending keeps a number of some other text from being taken for a date.
const RESET =
  /try again at.*?(?:(?<month>[a-z]{3,9})\s+(?<day>\d{1,2})(?:st|nd|rd|th)\s*,?\s*\d{4}\s+)?(?<hours>\d{1,2}):(?<minutes>\d{2})\s*(?:(?<half>[ap])\.?m\.?)?/i;

/** The service refused the login, and the program could not renew it. No answer is no refusal. */
export function isLoginRefused(err: unknown): boolean {
  const { codexErrorInfo, message } = recordOf(err);
  return codexErrCode(codexErrorInfo) === 'unauthorized' || NO_LOGIN.test(String(message ?? ''));
}

/** The end of a turn that failed, for its window. */
export function codexError(err: unknown): TurnError {
  const error = isRecord(err) ? err : { message: err };
  const isLimit = codexErrCode(error.codexErrorInfo) === CODEX_ERR_USAGE_LIMIT;
  const text = redactSecrets(friendlyCodexError(error));
  return { text, ...(!isLimit && isLoginRefused(error) && { connect: true }) };
}

/** What the person reads of a failure. That the limit is used up is said only when the engine's code says so. */
export function friendlyCodexError(err: unknown): string {
  const error = isRecord(err) ? err : { message: err };
  const message = String(error.message ?? '').trim();
  if (codexErrCode(error.codexErrorInfo) === CODEX_ERR_USAGE_LIMIT)
    return t('main.codex.limitBase') + limitResetText(message, RESET) + t('main.codex.limitTail');
  if (isLoginRefused(error)) return t('main.codex.loginNeeded');
  const key = TOLD.find(([said]) => said.test(message))?.[1];
  if (key) return t(key, { name: 'Codex' });
  const lines = message
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);
  const told = lines.filter((line) => !isMcpNoise(line));
  // Masked before it is cut: half a key is no longer known as one.
  const text = redactSecrets((told.length > 0 ? told : lines).join(' ').trim());
  // The service's own answer, as it came.
  const refusal = textOf(recordOf(parseRecord(message)?.error).message) || UNEXPECTED.exec(message)?.[1];
  if (refusal) return t('main.codex.refused', { err: redactSecrets(refusal).slice(0, SHOWN_CHARS) });
  return `Codex: ${text.slice(0, SHOWN_CHARS) || t('main.codex.noAnswer')}`;
}

/** A variant without data comes as its name, one with data as an object whose only key is the name. */
function codexErrCode(info: unknown): string {
  if (!isRecord(info)) return textOf(info);
  const names = Object.keys(info);
  return names.length === 1 ? (names[0] ?? '') : '';
}

const isMcpNoise = (line: string): boolean => MCP_NOISE.test(line);
