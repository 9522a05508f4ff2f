// Runs in the worker only: a foreign document is never parsed in the main process.
import { readFileSync, statSync } from 'node:fs';
import JSZip from 'jszip';
import { withXmlSigns } from '../../../shared/xml-signs.ts';
import { warn } from '../../core/log.ts';
import { sliceUnicodeChunk } from '../../core/text.ts';
import { changedInLetter, changedInSheets } from './changed-cells.ts';
import { DOC_MAX_BYTES, DOC_TEXT_MAX_CHARS, type DocJob, type DocReply } from './doc-limits.ts';
import { changeOf } from './document-change.ts';
import { type DocumentRead, letterLooks } from './document-looks.ts';
import { withSpelledEquations } from './equations.ts';
import { handWork } from './hand-edits.ts';
import { partOf, pictureLines } from './office-xml.ts';
import { extractOdf, extractPptx } from './other-documents.ts';
import { commentLine, extractXlsx, onOneLine, type Reading } from './sheet-text.ts';
import { shortPictures } from './short-pictures.ts';
import { shownFormulas } from './shown-formulas.ts';
import { staleFormulas } from './stale-formulas.ts';
import { readableText } from './text-file.ts';
import { markChanges, tellChanges, withoutMarks } from './tracked-changes.ts';
import { typedText } from './typed-text.ts';
import { withoutResults } from './word-fields.ts';
import { lineLayout, pageLayout } from './word-layout.ts';

/** A scan stays without text, also where somebody has commented on it. */
const withAside = (text: string, aside: string): string =>
  text.trim() && aside ? `${text}\n\n${aside}` : text;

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

async function extractPdf(bytes: Buffer): Promise<DocumentRead> {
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
  return { text: withAside(text, [...new Set(aside)].join('\n')), looks: {} };
}

interface DocxPart {
  readonly type: string;
  readonly value?: string;
  readonly children?: readonly DocxPart[];
  readonly commentId?: string;
}

interface DocxComment {
  readonly commentId: string;
  readonly authorName: string | null;
  readonly body: readonly DocxPart[];
}

/** At its place, since "here" and "this" mean what it stands beside. */
function commentText({ authorName, body }: DocxComment): string {
  const words = onOneLine(body.map((part) => docxText(part)).join(''));
  return words && ` (Comment${authorName ? ` by ${authorName}` : ''}: ${words})`;
}

/** A row of plain cells is a line; what people lay out in a table, such as a letter's head, keeps its own lines. */
function docxText(part: DocxPart, comments: readonly DocxComment[] = []): string {
  const { type, value = '', children = [], commentId } = part;
  const texts = children.map((child) => docxText(child, comments));
  if (type === 'text') return value;
  if (type === 'commentReference')
    return comments
      .filter((comment) => comment.commentId === commentId)
      .map(commentText)
      .join('');
  if (type === 'tab') return '\t';
  if (type === 'break') return '\n';
  if (type === 'paragraph') return `${texts.join('')}\n\n`;
  if (type === 'table') return `${texts.join('\n')}\n\n`;
  if (type !== 'tableRow') return texts.join('');
  const cells = texts.map((text) => text.trim());
  return cells.join(cells.some((text) => text.includes('\n')) ? '\n\n' : '\t');
}

const MARGIN_TEXT = /<w:t(?:\s[^>]*)?>([^<]*)<\/w:t>|<w:tab\/>|<(?:w:br|w:cr|\/w:p)\b[^>]*>/g;

/** In its head a letter has its number, and at its foot the bank account. Each page may have the same. */
async function textAround(zip: JSZip, parts: RegExp): Promise<string> {
  const texts = zip.file(parts).map(async (part) => {
    // Word writes the text of a frame twice, the second time for old programs.
    const xml = (await part.async('string')).replace(/<mc:Fallback>[\s\S]*?<\/mc:Fallback>/g, '');
    const pieces = [...xml.matchAll(MARGIN_TEXT)];
    return pieces.map(([tag, text]) =>
      text === undefined ? (tag === '<w:tab/>' ? '\t' : '\n') : withXmlSigns(text),
    );
  });
  const found = (await Promise.all(texts)).map((pieces) => pieces.join('').trim());
  // Each program numbers the parts in its own way.
  return [...new Set(found)].filter(Boolean).toSorted().join('\n\n');
}

/** In these stands what a letter shows. */
const LETTER_PARTS = /^word\/(?:document\d*|(?:head|foot)er\d*|(?:foot|end)notes)\.xml$/;

/** The document with its equations and recorded changes as plain text, for a reader that knows neither. */
async function inPlainText(
  bytes: Buffer,
  zip: JSZip,
  places: readonly string[],
  isForHands: boolean,
): Promise<Buffer> {
  let isOther = false;
  for (const place of places) {
    const xml = (await zip.file(place)?.async('string')) ?? '';
    const plain = markChanges(withSpelledEquations(isForHands ? withoutResults(xml) : xml));
    if (plain === xml) continue;
    zip.file(place, plain);
    isOther = true;
  }
  return isOther ? zip.generateAsync({ type: 'nodebuffer' }) : bytes;
}

async function extractDocx(bytes: Buffer, { isForHands = false }: Reading): Promise<DocumentRead> {
  const { default: mammoth } = await import('mammoth');
  const zip = await JSZip.loadAsync(bytes);
  const places = zip.file(LETTER_PARTS).map(({ name }) => name);
  const buffer = await inPlainText(bytes, zip, places, isForHands);
  let text = '';
  let comments: readonly DocxComment[] = [];
  const transformDocument = (document: DocxPart & { readonly comments: readonly DocxComment[] }) => {
    comments = document.comments;
    text = docxText(document).trim() && docxText(document, comments);
    return { ...document, children: [] };
  };
  await mammoth.convertToHtml({ buffer }, { transformDocument });
  const [head, notes, foot] = await Promise.all(
    ['header', '(?:foot|end)notes', 'footer'].map((name) =>
      textAround(zip, new RegExp(`^word/${name}\\d*\\.xml$`)),
    ),
  );
  const words = tellChanges([head, text.trim(), notes, foot].filter(Boolean).join('\n\n'));
  const parts = await Promise.all(places.map((place) => partOf(zip, place)));
  // A footnote may have one, too. One that is taken out of the text may stay in the file, where nobody sees it.
  const others = comments
    .filter(({ commentId }) => parts.some((part) => part.includes(`<commentReference w:id="${commentId}"`)))
    .map(commentText)
    .filter((comment) => !text.includes(comment));
  const pictures = await pictureLines(zip, places);
  const letter = isForHands ? await partOf(zip, 'word/document.xml') : '';
  const styles = await partOf(zip, 'word/styles.xml');
  return {
    text: withAside(words, [...others.map((comment) => comment.trim()), ...pictures].join('\n')),
    looks: {
      ...letterLooks(parts.map(withoutMarks), styles),
      ...(isForHands && lineLayout(letter)),
    },
    ...(isForHands && { widths: pageLayout(letter, styles) }),
  };
}

const asText = async (text: string): Promise<DocumentRead> => ({ text, looks: {} });

const READERS: Readonly<Record<string, (bytes: Buffer, reading: Reading) => Promise<DocumentRead>>> = {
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

/** Whoever has left so many formulas wrong hears enough. */
const FORMULAS_MAX = 12;

const inFew = (formulas: readonly string[]): readonly string[] => {
  const more = formulas.length - FORMULAS_MAX;
  return more > 0 ? [...formulas.slice(0, FORMULAS_MAX), `and ${more} more`] : formulas;
};

const NOTHING: DocumentRead = { text: '', looks: {} };

export async function handleJob(job: DocJob): Promise<DocReply> {
  const { fp, ext, maxChars, oldPath, basePath = '', earlier } = job;
  const isForHands = earlier !== undefined;
  try {
    const paths = [basePath, oldPath, fp].filter(Boolean);
    // The file may have been replaced since the main process looked.
    if (paths.some((path) => statSync(path).size > DOC_MAX_BYTES)) return { ok: false, kind: 'src-too-big' };
    const read: DocumentRead[] = [];
    for (const path of paths) {
      const document =
        (await READERS[ext]?.(readFileSync(path), isForHands ? { isForHands } : { earlier: read[0] })) ??
        NOTHING;
      if (document.text.length > DOC_TEXT_MAX_CHARS) return { ok: false, kind: 'text-too-big' };
      read.push(document);
    }
    const [now = NOTHING, old = NOTHING, base] = read.reverse();
    if (isForHands) return { ok: true, text: '', work: handWork([base, old, now], earlier) };
    const ofBook = old.cells &&
      now.cells && {
        cells: changedInSheets(old.cells, now.cells),
        stale: inFew([...(ext === '.xlsx' ? shownFormulas(now) : []), ...staleFormulas(old, now)]),
      };
    // Of a scan nobody can tell.
    const isRead = old.text.trim() && now.text.trim();
    const found = changeOf(old, now, changedInLetter(old.text, now.text));
    const change = isRead ? { change: { ...found, ...ofBook } } : {};
    return {
      ok: true,
      text: sliceUnicodeChunk(now.text.trimStart(), 0, maxChars).content,
      ...change,
    };
  } catch (error) {
    // A parser's own message may hold the path or pieces of the document.
    warn('doc-extract-worker: parse failed');
    return {
      ok: false,
      kind: error instanceof Error && error.name === 'PasswordException' ? 'locked' : 'parse',
    };
  }
}
