/*
 * Turns raw guard records into the rows that one guard's card shows. A record gives a row when it
 * holds a check of that guard, or when it is a refusal in the guard's own name. The others are
 * dropped before the list is reversed and cut, so they take no place among the twenty. The fields
 * are unknown values and pass through `textOf` and `listOf` before use.
 */
import { listOf, textOf } from '../../../shared/values.ts';
import { t } from '../../base/i18n.ts';

type JournalRecord = Readonly<Record<string, unknown>>;

const GUARD_JOURNAL_ROWS = 20;
/** From the mildest: the worst of a guard's checks gives the row its colour. */
const COLOURS = ['NOT_JUDGED', 'GREEN', 'YELLOW', 'RED'] as const;
/**
 * Looked up by inclusion, from the top: the first part found in the binding id gives the label's
 * key.
 */
const ROUTES = {
  'CHAT-STREAM': 'CHAT_STREAM',
  SEARCH: 'SEARCH_FINAL',
  'VIDEO-STUB': 'VIDEO_STUB',
  'TOOL-FINAL': 'TOOL_FINAL',
  'EDIT-PROPOSAL': 'EDIT_PROPOSAL',
  'CREATE-PROPOSAL': 'CREATE_PROPOSAL',
  'STEP-PROPOSAL': 'STEP_REQUEST',
  '-ANSWER-': 'AGENT_ANSWER',
};

export interface GuardRow {
  readonly time: string;
  readonly route: string;
  readonly colour: (typeof COLOURS)[number];
  readonly isOff: boolean;
  readonly reasons: readonly string[];
}

/** Hours and minutes; empty for what is no time. */
export function clockOf(at: unknown): string {
  const date = new Date(textOf(at));
  return Number.isNaN(date.getTime()) ? '' : date.toTimeString().slice(0, 5);
}

function guardRouteLabel(record: JournalRecord): string {
  const binding = textOf(record.routeBindingId);
  const known = Object.entries(ROUTES).find(([part]) => binding.includes(part))?.[1];
  // A known route wins over a refusal. With neither, the raw binding id is shown.
  const key = known ?? (record.refusalCode ? 'TOOL_REFUSED' : '');
  return [textOf(record.providerId), key ? t(`appset.guards.route.${key}`) : binding]
    .filter(Boolean)
    .join(' · ');
}

function rowOf(record: JournalRecord, guardId: string): GuardRow | undefined {
  // Codes carry only the guard's first three characters: for `G11_COMMUNICATION` the checks begin
  // with `CHECK-G11-`.
  const own = (list: unknown, kind: string) =>
    listOf(list)
      .map(textOf)
      .filter((entry) => entry.startsWith(`${kind}-${guardId.slice(0, 3)}-`));
  // `CHECK-G11-X=RED` becomes `RED`. An entry without `=` stays whole, since -1 + 1 is 0, and then
  // matches no colour.
  const words = own(record.checkDecisions, 'CHECK').map((entry) => entry.slice(entry.indexOf('=') + 1));
  if (words.length === 0) {
    if (record.guardId !== guardId || !textOf(record.refusalCode)) return undefined;
    // A refusal has no check of this guard to take a colour from, so it counts as the worst.
    words.push('RED');
  }
  // Searched from the worst end: `GREEN` and `YELLOW` give `YELLOW`. Unknown words are passed
  // over.
  const colour = COLOURS.findLast((word) => words.includes(word)) ?? 'NOT_JUDGED';
  // A guard listed as disabled counts as off only where it judged nothing. A colour it did give
  // stays.
  return {
    time: clockOf(record.recordedAt),
    route: guardRouteLabel(record),
    colour,
    isOff: colour === 'NOT_JUDGED' && listOf(record.disabledGuardIds).includes(guardId),
    reasons: [...own(record.checkReasonCodes, 'REASON'), ...own(record.styleReasonCodes, 'REASON')],
  };
}

/** What one guard noticed, newest first. */
export const guardJournalRows = (records: readonly JournalRecord[], guardId: string): GuardRow[] =>
  records
    .flatMap((record) => rowOf(record, guardId) ?? [])
    .reverse()
    .slice(0, GUARD_JOURNAL_ROWS);
