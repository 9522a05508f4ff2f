import { changedPieces } from '../../../../shared/changed-pieces.ts';
import { commentLine, type DocumentRead, onOneLine, type Reading, withAside } from './document-read.ts';

/**
 * All kinds of notes and marks, as the PDF reader numbers them. A link (2) only repeats what stands on the page, and a note's
 * window (16) the note.
 */
const PDF_COMMENTS = new Set([1, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 17]);

interface PdfComment {
  readonly pageIndex: number;
  readonly contentsObj?: { readonly str: string };
  readonly titleObj?: { readonly str: string };
}

interface PdfField {
  readonly name: string;
  /** `Off`: the box has no tick. */
  readonly value?: unknown;
  readonly password?: boolean;
}

const wordsOf = (text: string): readonly string[] => text.match(/\S+\s*/g) ?? [];
const gapBehind = (word = ''): string => /\s*$/.exec(word)?.[0] ?? '';

/** With smaller letters each line of a page ends elsewhere. Here it ends after the same word as in the earlier state. */
export function wrappedAs(earlier: string, text: string): string {
  const [old, now] = [wordsOf(earlier), wordsOf(text)];
  const pieces = changedPieces(
    old.map((word) => word.trimEnd()),
    now.map((word) => word.trimEnd()),
  );
  let [wrapped, done, ahead] = ['', 0, 0];
  for (const { at, go, come } of pieces) {
    wrapped += old.slice(done, at).join('');
    done = at + go.length;
    const gap = gapBehind(old[done - 1]) || '\n';
    if (come.length > 0) {
      const from = at + ahead;
      wrapped += now
        .slice(from, from + come.length)
        .join('')
        .trimEnd();
      wrapped += gap;
    } else if (gap.includes('\n')) wrapped = wrapped.trimEnd() + gap;
    ahead += come.length - go.length;
  }
  return wrapped + old.slice(done).join('');
}

/** The words of its pages, and below them what people have noted there or filled in. */
export async function extractPdf(bytes: Buffer, { earlier }: Reading): Promise<DocumentRead> {
  const { extractText, getDocumentProxy } = await import('unpdf');
  const pdf = await getDocumentProxy(new Uint8Array(bytes), { verbosity: 0 });
  const text = (await extractText(pdf)).text.join('\n\n');
  const comments = (await pdf.getAnnotationsByType(PDF_COMMENTS, new Set())) as PdfComment[];
  const fields = Object.values((await pdf.getFieldObjects()) ?? {}).flat() as PdfField[];
  const aside = [
    ...comments
      .sort((one, other) => one.pageIndex - other.pageIndex)
      .flatMap(({ pageIndex, contentsObj, titleObj }) =>
        contentsObj?.str ? commentLine(`page ${pageIndex + 1}`, contentsObj.str, titleObj?.str) : [],
      ),
    ...fields.flatMap(({ name, value, password }) =>
      value && value !== 'Off' && !password ? `(Field ${name}:) ${onOneLine(String(value))}` : [],
    ),
  ];
  // Each button of a choice tells which one is chosen.
  const words = withAside(text, [...new Set(aside)].join('\n'));
  return { text: earlier ? wrappedAs(earlier.text, words) : words, looks: {} };
}
