import { buildAskText, ONLY_ATTACHMENTS } from '../../../../shared/compose-core.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';

export { buildAskText };

const RESUME_NOTE =
  '[App: interrupted] Your work on this message was cut off (the app restarted or the computer slept). ' +
  'Check what is already done (files, your previous steps) and continue from where you stopped. ' +
  'Do not redo finished steps.';

export interface AskRecord {
  readonly text?: string;
  readonly quotes?: unknown;
  readonly atts?: unknown;
  readonly restartResume?: unknown;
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
  return rec.restartResume === true ? `${RESUME_NOTE}\n\n${message}` : message;
}

/** A quotation comes as its text, or as a record that holds it. */
export const quoteText = (quote: unknown): string => textOf(recordOf(quote).text ?? quote);
