import { isRecord, textOf } from '../../../../shared/values.ts';
import { t, uiLocale } from '../../../core/i18n.ts';
import { redactSecrets } from '../../../core/safe/index.ts';

const CODEX_ERR_USAGE_LIMIT = 'usageLimitExceeded';
const SHOWN_CHARS = 200;
const CODEX_MON = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec'];
const MCP_NOISE =
  /rmcp::|AuthRequired|worker quit with fatal|Transport channel closed|\bmcp\.[a-z0-9.-]+\.com/i;
// The ordinal ending keeps a number of some other text from being taken for a date.
const RESET =
  /try again at.*?(?:([a-z]{3,9})\s+(\d{1,2})(?:st|nd|rd|th)\s*,?\s*(\d{4})\s+)?(\d{1,2}):(\d{2})\s*(?:([ap])\.?m\.?)?/i;

/** What the person reads of a failure. That the limit is used up is said only when the engine's code says so. */
export function friendlyCodexError(err: unknown): string {
  const error = isRecord(err) ? err : { message: err };
  const message = String(error.message ?? '').trim();
  if (codexErrCode(error.codexErrorInfo) === CODEX_ERR_USAGE_LIMIT) return limitText(message);
  const lines = message
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);
  const told = lines.filter((line) => !isMcpNoise(line));
  // Masked before it is cut: half a key is no longer known as one.
  const text = redactSecrets((told.length > 0 ? told : lines).join(' ').trim());
  return `Codex: ${text.slice(0, SHOWN_CHARS) || t('main.codex.noAnswer')}`;
}

function limitText(message: string): string {
  const { time, date } = codexLimitResetAt(message);
  const reset = date
    ? t('main.limitResetOn', { date, when: time })
    : time && t('main.limitReset', { when: time });
  return t('main.codex.limitBase') + reset + t('main.codex.limitTail');
}

/** The engine writes the time alone when the reset is today. */
function codexLimitResetAt(text: string): { time: string; date: string } {
  const [, month, day, year, hours, minutes, half] = RESET.exec(text) ?? [];
  if (!hours) return { time: '', date: '' };
  const hour = (Number(hours) % (half ? 12 : 24)) + (half?.toLowerCase() === 'p' ? 12 : 0);
  const monthIndex = CODEX_MON.indexOf((month ?? '').slice(0, 3).toLowerCase());
  const date =
    monthIndex < 0
      ? ''
      : new Date(Number(year), monthIndex, Number(day)).toLocaleDateString(uiLocale(), {
          day: 'numeric',
          month: 'long',
        });
  return { time: `${String(hour).padStart(2, '0')}:${minutes}`, date };
}

/** A variant without data comes as its name, one with data as an object whose only key is the name. */
function codexErrCode(info: unknown): string {
  if (!isRecord(info)) return textOf(info);
  const names = Object.keys(info);
  return names.length === 1 ? (names[0] ?? '') : '';
}

const isMcpNoise = (line: string): boolean => MCP_NOISE.test(line);
