// The one part of a hold that the person reads: which guard holds, and under which codes.
import { GUARD_IDS } from '../../../../shared/guard-ids.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import type { HeldQuote } from './sentences.ts';

/**
 * Turns a verdict of unknown shape into the text that a person reads. heldLineForHuman collects
 * the guards with a red check, gathers the reason codes that count under their guard, and writes
 * one line for each guard it can name. The quoted phrase of the answer stands between the red
 * guards and those that only noticed something. When no code counts, the result is an empty
 * string. This pattern takes the guard's number out of a code: REASON-G04-SECOND-DEFINITION gives
 * G04.
 */
const REASON_GUARD = /^REASON-(G\d\d)-/;
/**
 * The anchor at the end makes only a decision that closes with =RED count; a row with another
 * result gives no guard.
 */
const RED_CHECK = /^CHECK-(G\d\d)-.*=RED$/;
/**
 * The quote is shown only when this guard has a red check, whatever else holds the answer.
 */
const FACTUAL_GUARD = 'G11';

/** Red guards first, so that a guard that only noticed something never reads as one that hid the answer. */
export function heldLineForHuman(judged: unknown, held?: Partial<HeldQuote> | null): string {
  const { checkDecisions, checkReasonCodes, heldReasonCodes, redReasonCodes } = recordOf(judged);
  // A row that doesn't match puts undefined into the set. That changes no later test, because a
  // guard looked up here is a text by then.
  const red = new Set(listOf(checkDecisions).map((row) => RED_CHECK.exec(textOf(row))?.[1]));
  // A Map keeps the order of insertion, so within each group the guards appear in the order in
  // which their first counted code came.
  const codesByGuard = new Map<string, string[]>();
  for (const code of listOf(checkReasonCodes).map(textOf)) {
    const guard = REASON_GUARD.exec(code)?.[1];
    if (!guard) continue;
    // When redReasonCodes is no array, each code of a red guard counts. When it is one, only the
    // codes in it do, so an empty array leaves a red guard with just those of its codes that
    // heldReasonCodes names.
    const isRed = red.has(guard) && (!Array.isArray(redReasonCodes) || redReasonCodes.includes(code));
    // A code in heldReasonCodes counts even if its guard has no red check; that guard then ends up
    // under noticedBy. A code in neither list is dropped.
    if (isRed || listOf(heldReasonCodes).includes(code))
      codesByGuard.set(guard, [...(codesByGuard.get(guard) ?? []), code]);
  }
  // Called once for each group: wantsRed splits the same map in two, so a guard appears in one
  // group and not in both.
  const linesOf = (key: string, wantsRed: boolean) =>
    [...codesByGuard].flatMap(([guard, codes]) => {
      // The underscore ends the number, so that G04 finds an id that begins with G04_. A guard
      // without such an id gives no line.
      const id = GUARD_IDS.find((known) => known.startsWith(`${guard}_`));
      return id && red.has(guard) === wantsRed
        ? t(key, { guard, name: t(`guard.${id}.name`), codes: codes.join(', ') })
        : [];
    });
  // Besides the red check it takes at least one collected code, of whichever guard, so a quote
  // isn't shown for a verdict whose codes were all dropped.
  const quoted = red.has(FACTUAL_GUARD) && codesByGuard.size > 0 ? quoteLines(held ?? {}) : [];
  return [
    ...linesOf('main.control.heldBy', true),
    ...quoted,
    ...linesOf('main.control.noticedBy', false),
  ].join('\n');
}

/**
 * Without a quote the other two fields say nothing, so no line comes out. A missing failed or a
 * more of 0 becomes an empty text, which the filter removes so that the joined text gets no blank
 * lines.
 */
function quoteLines({ quote, more, failed }: Partial<HeldQuote>): string[] {
  if (!quote) return [];
  return [
    t('main.control.factualQuote', { quote }),
    failed ? t('main.control.factualQuoteFailed', { failed: t(`main.control.failedStep.${failed}`) }) : '',
    more ? t('main.control.factualQuoteMore', { more }) : '',
  ].filter(Boolean);
}
