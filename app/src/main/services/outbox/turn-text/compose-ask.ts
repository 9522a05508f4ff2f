import { buildAskText, ONLY_ATTACHMENTS } from '../../../../shared/compose-core.ts';
import { CHECK_WHAT_IS_DONE } from '../../../../shared/cut-mark.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';

export { buildAskText };

const RESUME_NOTE =
  '[App: interrupted] Your work on this message was cut off (the app restarted or the computer slept). ' +
  CHECK_WHAT_IS_DONE;

const FAILED_NOTE = `[App: interrupted] An error ended your work on this message. ${CHECK_WHAT_IS_DONE}`;

const LATE_NOTE =
  '[App: sent again] This message is an earlier one of this chat: later messages were answered since. ' +
  'Check what is already done and do not redo it. Where a later message changed this one, the later one holds.';

interface AskRecord {
  readonly text?: string;
  readonly quotes?: unknown;
  readonly news?: unknown;
  readonly atts?: unknown;
  readonly restartResume?: unknown;
  readonly brokeOff?: unknown;
  readonly overtaken?: unknown;
}

/** The turn text of a queued message, built anew for each attempt. */
export function askTextOf(rec: AskRecord): string {
  const quotes = [...listOf(rec.quotes), ...listOf(rec.news)].map(quoteText).filter(Boolean);
  const hasAttachments = listOf(rec.atts).length > 0;
  const message = buildAskText(
    (rec.text ?? '').trim(),
    quotes.map((text) => ({ text })),
    hasAttachments ? ONLY_ATTACHMENTS : '',
  );
  return [...notesFor(rec), message].join('\n\n');
}

/** What an earlier attempt may have done already: the message alone would order it once more. */
function notesFor({ restartResume, brokeOff, overtaken }: AskRecord): string[] {
  const late = overtaken === true ? [LATE_NOTE] : [];
  if (restartResume === true) return [RESUME_NOTE, ...late];
  return brokeOff === true && late.length === 0 ? [FAILED_NOTE] : late;
}

/** A quotation comes as its text, or as a record that holds it. */
export const quoteText = (quote: unknown): string => textOf(recordOf(quote).text ?? quote);
