// Runs in the worker only: a foreign document is never parsed in the main process.
import { readFileSync, statSync } from 'node:fs';
import { warn } from '../../../core/log.ts';
import { sliceUnicodeChunk } from '../../../core/text.ts';
import { changedCells } from '../changes/changed-tables.ts';
import { changeOf } from '../changes/document-change.ts';
import { handWork } from '../changes/hand-edits.ts';
import { shortPictures } from '../short-pictures.ts';
import { readableText } from '../text-file.ts';
import { typedText } from '../typed-text.ts';
import { DOC_MAX_BYTES, DOC_TEXT_MAX_CHARS, type DocJob, type DocReply } from './doc-limits.ts';
import type { DocumentRead, Reading } from './document-read.ts';
import { extractDocx } from './read-docx.ts';
import { extractOdf } from './read-odf.ts';
import { extractPdf } from './read-pdf.ts';
import { extractPptx } from './read-pptx.ts';
import { extractXlsx } from './read-xlsx.ts';

/**
 * These formats give no looks, so a comparison has only their text to go by.
 */
const asText = (text: string): DocumentRead => ({ text, looks: {} });

/**
 * Keyed by the extension as `kindOf` gives it: in lower case, with `.docm` turned into `.docx`. An
 * extension without an entry throws nothing; the job goes on with `NOTHING`.
 */
const READERS: Readonly<
  Record<string, (bytes: Buffer, reading: Reading) => DocumentRead | Promise<DocumentRead>>
> = {
  '.pdf': extractPdf,
  '.docx': extractDocx,
  '.xlsx': extractXlsx,
  '.pptx': extractPptx,
  '.odt': extractOdf,
  '.ods': extractOdf,
  '.odp': extractOdf,
  '.eml': (bytes) => asText(typedText('mail.eml', readableText(bytes))),
  '.rtf': (bytes) => asText(typedText('letter.rtf', readableText(bytes))),
  '.ipynb': (bytes) => asText(shortPictures(readableText(bytes)).shown),
};

const NOTHING: DocumentRead = { text: '', looks: {} };

/**
 * Whatever is thrown while reading or comparing comes back as a reply with a `kind`, which
 * `outcomeOf` turns into the reason.
 */
export async function handleJob(job: DocJob): Promise<DocReply> {
  const { fp, ext, maxChars, oldPath, hands } = job;
  const isForHands = hands !== undefined;
  try {
    // The empty text passes this job's `maxChars` of 0, above which `outcomeOf` would refuse the
    // answer.
    if (ext === '.csv') {
      const cells = changedCells(readFileSync(oldPath), readFileSync(fp));
      return { ok: true, text: '', change: { lost: { things: [], looks: [] }, cells } };
    }
    // Older states come first, because the loop reads in this order and `fp` needs the finished
    // result of `oldPath` as its `earlier`. Empty paths drop out, so a plain extraction reads `fp`
    // alone.
    const paths = [hands?.base ?? '', hands?.last ?? '', oldPath, fp].filter(Boolean);
    // The file may have been replaced since the main process looked.
    if (paths.some((path) => statSync(path).size > DOC_MAX_BYTES)) return { ok: false, kind: 'src-too-big' };
    const read = new Map<string, DocumentRead>();
    for (const path of new Set(paths)) {
      const reading = isForHands ? { isForHands } : { earlier: read.get(oldPath) };
      const document = (await READERS[ext]?.(readFileSync(path), reading)) ?? NOTHING;
      // The full limit, not `maxChars`: where that is 64,000, a text of 200,000 characters is cut
      // further down, and only one above 5,000,000 is refused.
      if (document.text.length > DOC_TEXT_MAX_CHARS) return { ok: false, kind: 'text-too-big' };
      read.set(path, document);
    }
    const [now = NOTHING, old = NOTHING] = [fp, oldPath].map((path) => read.get(path));
    if (hands) {
      const last = read.get(hands.last ?? '');
      // Without a base of its own, the last state stands in for it.
      const states = { base: read.get(hands.base ?? '') ?? last, last, mine: old, next: now };
      return { ok: true, text: '', work: handWork(states, hands.earlier, hands.isRun, hands.line) };
    }
    const change = changeOf(old, now, ext === '.xlsx');
    // Leading blanks go before the cut, so they use up none of `maxChars`.
    return {
      ok: true,
      text: sliceUnicodeChunk(now.text.trimStart(), 0, maxChars).content,
      ...(change && { change }),
    };
  } catch (error) {
    // A parser's own message may hold the path or pieces of the document.
    warn('doc-extract-worker: parse failed');
    // `parse` has no entry in `REFUSALS`, so it ends as `main.doc.corrupt`.
    return {
      ok: false,
      kind: error instanceof Error && error.name === 'PasswordException' ? 'locked' : 'parse',
    };
  }
}
