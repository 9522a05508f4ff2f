import type { TurnError } from '../../../../shared/turn-events.ts';
import { t } from '../../../core/i18n.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { limitResetText } from '../../engines/limit-reset.ts';
import type { Frame } from '../claude-types.ts';

/** The pause before the first, second and third quiet retry. */
export const TRANSIENT_BACKOFF_MS = [600, 1200, 2200] as const;

const TRANSIENT_HTTP = [500, 502, 503, 504, 520, 522, 524, 529];
const TRANSIENT_WORDS =
  /overloaded|service unavailable|temporarily unavailable|bad gateway|gateway time-?out|internal server error/i;
const TRANSIENT_API_ERROR = new RegExp(`\\bAPI Error:\\s*(?:${TRANSIENT_HTTP.join('|')})\\b`, 'i');

// A passing limit on requests, as it is told to a login and to a key. The words "usage limit" may stand there, too.
const CLAUDE_BUSY_RE = /\(not your usage limit\)|^API Error: Request rejected \(429\)/;
const CLAUDE_LIMIT_RE = /usage limit|rate limit|limit reached|limit will reset|hit your [\w '’-]*limit/i;
const CLAUDE_AUTH_RE =
  /oauth (?:token|session)|\blogin (?:reached its time limit|has expired)|cannot be renewed|unauthorized|\b401\b|invalid api key|authentication_error|please run \/login|restricted to claude code|not authenticated|no api key|invalid x-api-key/i;
// Never the bare word "terminated": an MCP server says it too, and stderr comes here whole.
const CLAUDE_CONN_RE =
  /connection (?:closed|reset|lost|aborted|terminated)|mid-response|ECONNRESET|socket hang up|network error|stream (?:closed|ended)/i;
/** What the program says in English of other frequent failures, and the sentence that the person reads instead. */
const TOLD: readonly (readonly [said: RegExp, key: string])[] = [
  // The program has tried for minutes by then: "No internet route … (ENETUNREACH)".
  [
    /^API Error: .*\((?:EAI_AGAIN|ENOTFOUND|ECONNREFUSED|ECONNRESET|ENETUNREACH|EHOSTUNREACH|ETIMEDOUT)\)|^Request timed out/,
    'main.claude.offline',
  ],
  [CLAUDE_CONN_RE, 'main.claude.connLost'],
  // The sign-in page of a guest network answers in the service's place, or a company's proxy reads along.
  [
    /^API Error: (?:Unable to connect to API.*(?:certificate|EPROTO|SSL)|API returned .*\bHTML page|511 )/is,
    'main.claude.otherAnswers',
  ],
  [TRANSIENT_API_ERROR, 'main.prov.serviceDown'],
  [/^API Error: (?<err>403 .*)/s, 'main.claude.noAccess'],
  [/^API Error: .*(?:can't help with this|Usage Policy)/, 'main.claude.declined'],
  [/^(?:Prompt is too long|Request too large)/, 'main.claude.tooLong'],
  [/^Credit balance is too low/, 'main.claude.noCredit'],
  [/^There's an issue with the selected model \((?<model>[^)]+)\)/, 'main.claude.noModel'],
  // Whatever else the service says.
  [/^API Error: (?<err>.*)/s, 'main.claude.apiError'],
];
// What the cage's program says where the system keeps plain users from making namespaces.
const NO_CAGE_RE = /^bwrap: (?:setting up uid map|creating new namespace|no permissions to creat)/i;
// A reset on another day has its date in front: "resets Dec 29, 6:54pm".
const RESET_TIME_RE =
  /(?:resets?(?: at)?|try again at)\s+(?:(?<month>[a-z]{3}) (?<day>\d{1,2}),\s+)?(?<hours>\d{1,2}):(?<minutes>\d{2})\s*(?:(?<half>[AP])\.?M?\.?)?/i;

/** A passing failure of the service: worth a quiet retry. */
export function isTransientClaudeError(result: Frame | null | undefined, errText?: string): boolean {
  if (TRANSIENT_HTTP.includes(Number(result?.api_error_status))) return true;
  const text = String(result?.result || errText || '');
  return TRANSIENT_WORDS.test(text) || TRANSIENT_API_ERROR.test(text);
}

/** A limit or a refused login that also mentions a closed connection is a limit or a login. */
export function isConnLost(raw: unknown): boolean {
  const text = String(raw ?? '');
  return CLAUDE_CONN_RE.test(text) && !CLAUDE_LIMIT_RE.test(text) && !CLAUDE_AUTH_RE.test(text);
}

/** The end of a turn that failed, for its window. */
export function claudeError(raw: unknown): TurnError {
  const said = String(raw ?? '');
  const isLogin = CLAUDE_AUTH_RE.test(said) && !CLAUDE_LIMIT_RE.test(said);
  return { text: friendlyClaudeError(raw), ...(isLogin && { connect: true }) };
}

/** The words of the error card. */
export function friendlyClaudeError(raw: unknown): string {
  const text = String(raw ?? '').trim();
  if (NO_CAGE_RE.test(text)) return t('main.claude.cageRefused', { err: text });
  if (CLAUDE_BUSY_RE.test(text)) return t('main.claude.tooMany');
  if (CLAUDE_LIMIT_RE.test(text))
    return t('main.claude.limitBase') + limitResetText(text, RESET_TIME_RE) + t('main.claude.limitTail');
  if (CLAUDE_AUTH_RE.test(text)) return t('main.claude.reloginNeeded');
  const told = TOLD.find(([said]) => said.test(text));
  return redactSecrets(told ? t(told[1], { name: 'Claude', ...told[0].exec(text)?.groups }) : text);
}
