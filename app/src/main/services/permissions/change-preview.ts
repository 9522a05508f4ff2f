import { base64Run } from '../../../shared/base64-run.ts';
import { changedPieces, type Piece } from '../../../shared/changed-pieces.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import { sliceUnicodeChunk } from '../../core/text.ts';

/** What a change does to a file's text. */
export interface TextChange {
  /** The text that is replaced; absent for a new file and for a ready diff. */
  readonly oldText?: string | undefined;
  readonly newText: string;
  /** In place of `newText` once the person opens this one of many files: to tell it takes a moment. */
  readonly whenOpened?: () => Promise<string>;
  /** What a reader of the file will see, where that is not its text. */
  readonly asRead?: (text: string) => string;
}

export const asOpened = async (change: TextChange): Promise<TextChange> => ({
  ...change,
  newText: (await change.whenOpened?.()) ?? change.newText,
});

/** A long text that goes must not push out of sight what comes. */
const GONE_MAX = 1_000;

/** Of a longer line, such as a paragraph or a packed script, the changed piece says more. */
const LINE_MAX = 400;

const SHOWN_SIGNS = 24;
const MEDIA = 'image/(?:png|jpe?g|gif|webp|avif)|(?:video|audio|font)/[\\w.+-]+';
const MEDIA_BYTES = new RegExp(
  `(?<=data:(?:${MEDIA})(?:;[\\w=.-]+)*;base64,|"image/(?:png|jpeg)": ")${base64Run(100 + SHOWN_SIGNS)}`,
  'g',
);
/** Nobody reads the bytes of a photo or film. The last ones tell it from another: every PNG ends with the same twelve. */
const withoutBytes = (text: string) => text.replace(MEDIA_BYTES, (bytes) => `…${bytes.slice(-SHOWN_SIGNS)}`);

const marked = (lines: readonly string[], mark: string) =>
  lines.map((line) => `${mark} ${withoutBytes(line)}`).join('\n');

/** "4.90" alone doesn't say whose price it is: its line does. */
export function inWholeLines({ oldText = '', newText }: TextChange, content: string): TextChange {
  const at = content.indexOf(oldText);
  const before = content.slice(content.lastIndexOf('\n', at - 1) + 1, Math.max(at, 0));
  const [after = ''] = content.slice(at + oldText.length).split('\n', 1);
  if (at < 0 || before.length + after.length > LINE_MAX) return { oldText, newText };
  return { oldText: before + oldText + after, newText: before + newText + after };
}

/** The lines that go and those that come: nothing else shows the person what they allow. */
export function changePreview(changes: readonly TextChange[]): { text: string; isCut: boolean } {
  const previews = changes.map(previewOf);
  return {
    text: previews.map(({ text }) => text).join('\n\n'),
    isCut: previews.some(({ isCut }) => isCut),
  };
}

/** What changes out of a reader's sight is shown as it is. */
function inReadersSight({ oldText, newText, asRead = (text) => text }: TextChange): TextChange {
  const read = { oldText: oldText && asRead(oldText), newText: asRead(newText) };
  return read.oldText === read.newText ? { oldText, newText } : read;
}

function previewOf(change: TextChange): { text: string; isCut: boolean } {
  const { oldText, newText } = inReadersSight(change);
  // Masked as a whole: a key of many lines is known by its first and last.
  const text = redactSecrets(newText);
  if (oldText === undefined) return { text: withoutBytes(text), isCut: false };
  const old = redactSecrets(oldText).split('\n');
  const changed = changedPieces(old, text.split('\n'));
  const pieces = changed.map((piece, at) => {
    const gone = sliceUnicodeChunk(marked(piece.go, '−'), 0, GONE_MAX);
    const shown = [gone.content + (gone.truncated ? '…' : ''), marked(piece.come, '+')];
    const before = changed[at - 1];
    return {
      text: [before && between(before, piece, old), ...shown].filter(Boolean).join('\n'),
      isCut: gone.truncated,
    };
  });
  return { text: pieces.map((piece) => piece.text).join('\n'), isCut: pieces.some(({ isCut }) => isCut) };
}

/** What stays is not shown, but for the place of a line that only moves: else it would go and come for nothing. */
function between(before: Piece, next: Piece, old: readonly string[]): string {
  const isMove = (from: Piece, to: Piece) => from.go.some((line) => line.trim() && to.come.includes(line));
  const staying = old.slice(before.at + before.go.length, next.at);
  if (!isMove(before, next) && !isMove(next, before)) return '⋮';
  const [first = '', last = first] = [staying[0], staying.at(-1)];
  return marked(staying.length > 2 ? [first, '⋮', last] : staying, ' ');
}
