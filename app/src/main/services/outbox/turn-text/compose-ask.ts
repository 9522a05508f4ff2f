import { buildAskText, ONLY_ATTACHMENTS } from '../../../../shared/compose-core.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';

export { buildAskText };

const RESUME_NOTE =
  '[App: interrupted] Your work on this message was cut off (the app restarted or the computer slept). ' +
  'Check what is already done (files, your previous steps) and continue from where you stopped. ' +
  'Do not redo finished steps.';

const LATE_NOTE =
  '[App: sent again] This message is an earlier one of this chat: later messages were answered since. ' +
  'Check what is already done and do not redo it. Where a later message changed this one, the later one holds.';

export interface AskRecord {
  readonly text?: string;
  readonly quotes?: unknown;
  readonly atts?: unknown;
  readonly restartResume?: unknown;
  readonly overtaken?: unknown;
}

/** The turn text of a queued message, built anew for each attempt. */
export function askTextOf(rec: AskRecord): string {
  const quotes = listOf(rec.quotes).map(quoteText).filter(Boolean);
  const hasAttachments = listOf(rec.atts).length > 0;
  const message = buildAskText(
    (rec.text ?? '').trim(),
    quotes.map((text) => ({ text })),
    hasAttachments ? ONLY_ATTACHMENTS : '',
  );
  const notes = [rec.restartResume === true && RESUME_NOTE, rec.overtaken === true && LATE_NOTE];
  return [...notes.filter(Boolean), message].join('\n\n');
}

/** A quotation comes as its text, or as a record that holds it. */
export const quoteText = (quote: unknown): string => textOf(recordOf(quote).text ?? quote);
