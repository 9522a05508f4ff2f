// The words of a Word document, with what people have written beside them: comments, notes, recorded changes.
import JSZip from 'jszip';
import { withXmlSigns } from '../../../../shared/xml-signs.ts';
import { letterLooks } from './document-looks.ts';
import { type DocumentRead, onOneLine, type Reading, withAside } from './document-read.ts';
import { withSpelledEquations } from './equations.ts';
import { type OfficeFile, officeFile, pictureLines, picturesAmongWords } from './office-xml.ts';
import { markChanges, tellChanges, withoutMarks } from './tracked-changes.ts';
import { withoutResults } from './word-fields.ts';
import { lineLayout, pageLayout } from './word-layout.ts';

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
function textAround(file: OfficeFile, name: string): string {
  const texts = file.named(new RegExp(`^word/${name}\\d*\\.xml$`)).map((part) => {
    // Word writes the text of a frame twice, the second time for old programs.
    const xml = file.written(part).replace(/<mc:Fallback>[\s\S]*?<\/mc:Fallback>/g, '');
    const pieces = [...xml.matchAll(MARGIN_TEXT)].map(([tag, text]) =>
      text === undefined ? (tag === '<w:tab/>' ? '\t' : '\n') : withXmlSigns(text),
    );
    return pieces.join('').trim();
  });
  // Each program numbers the parts in its own way.
  return [...new Set(texts)].filter(Boolean).toSorted().join('\n\n');
}

/** In these stands what a letter shows. */
const LETTER_PARTS = /^word\/(?:document\d*|(?:head|foot)er\d*|(?:foot|end)notes)\.xml$/;

/** The document with its equations and recorded changes as plain text, for a reader that knows neither. */
async function inPlainText(bytes: Buffer, isForHands: boolean): Promise<Buffer> {
  const file = officeFile(bytes);
  const others = file.named(LETTER_PARTS).flatMap((path) => {
    const xml = file.written(path);
    const plain = markChanges(withSpelledEquations(isForHands ? withoutResults(xml) : xml));
    return plain === xml ? [] : [[path, plain] as const];
  });
  if (others.length === 0) return bytes;
  const zip = await JSZip.loadAsync(bytes);
  for (const [path, xml] of others) zip.file(path, xml);
  return zip.generateAsync({ type: 'nodebuffer' });
}

export async function extractDocx(bytes: Buffer, { isForHands = false }: Reading): Promise<DocumentRead> {
  const { default: mammoth } = await import('mammoth');
  const buffer = await inPlainText(bytes, isForHands);
  let text = '';
  let comments: readonly DocxComment[] = [];
  const transformDocument = (document: DocxPart & { readonly comments: readonly DocxComment[] }) => {
    comments = document.comments;
    text = docxText(document).trim() && docxText(document, comments);
    return { ...document, children: [] };
  };
  await mammoth.convertToHtml({ buffer }, { transformDocument });
  const file = officeFile(buffer);
  const [head, notes, foot] = ['header', '(?:foot|end)notes', 'footer'].map((name) => textAround(file, name));
  const words = tellChanges([head, text.trim(), notes, foot].filter(Boolean).join('\n\n'));
  const places = file.named(LETTER_PARTS);
  const parts = places.map(file.part);
  // A footnote may have one, too. One that is taken out of the text may stay in the file, where nobody sees it.
  const others = comments
    .filter(({ commentId }) => parts.some((part) => part.includes(`<commentReference w:id="${commentId}"`)))
    .map(commentText)
    .filter((comment) => !text.includes(comment))
    .map((comment) => comment.trim());
  const [letter, styles] = ['word/document.xml', 'word/styles.xml'].map(file.part) as [string, string];
  return {
    text: withAside(words, [...others, ...pictureLines(file, places)].join('\n')),
    looks: { ...letterLooks(parts.map(withoutMarks), styles), ...(isForHands && lineLayout(letter)) },
    pictures: picturesAmongWords(file, places),
    ...(isForHands && { widths: pageLayout(letter, styles) }),
  };
}
