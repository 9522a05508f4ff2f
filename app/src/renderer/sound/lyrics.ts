// The words of a song and of its style, as plain text: parts, singers, suggestions.
import { HEAD_RE, MEDIA_NAMES, type Singer } from '../../shared/media/names.ts';

const SOUND_WHO = new Map(Object.entries(MEDIA_NAMES.who));
const SOUND_WHO_NEXT = { '': 'male', male: 'female', female: 'both', both: '' } as const;
const SUGGESTIONS_MAX = 8;
const SUGGESTION_CHARS = 30;

export interface LyricPart {
  /** The heading's place among the lines of the text. */
  readonly line: number;
  readonly tag: string;
  readonly who: Singer | '';
  readonly lines: string[];
}

/** Lines before the first heading belong to no part. */
export function soundLyricParts(text: string): LyricPart[] {
  const parts: LyricPart[] = [];
  for (const [line, words] of text.split('\n').entries()) {
    const [, tag, mark = ''] = HEAD_RE.exec(words) ?? [];
    if (tag)
      parts.push({ line, tag: tag.trim(), who: SOUND_WHO.get(mark.trim().toLowerCase()) ?? '', lines: [] });
    else if (words.trim()) parts.at(-1)?.lines.push(words.trim());
  }
  return parts;
}

/** The text in which the part has the next singer. Only its heading changes. */
export function withNextSinger(text: string, { line, who }: LyricPart): string {
  const next = SOUND_WHO_NEXT[who];
  const mark = next && ` (${MEDIA_NAMES.marks[next]})`;
  return text
    .split('\n')
    .map((words, at) => (at === line ? words.replace(/\].*/s, `]${mark}`) : words))
    .join('\n');
}

export const withoutHeadings = (text: string): string =>
  text
    .split('\n')
    .filter((line) => !HEAD_RE.test(line))
    .join('\n')
    .trim();

const stylePieces = (style: string): string[] =>
  style
    .split(',')
    .map((piece) => piece.trim())
    .filter(Boolean);
const isSame = (one: string, other: string) => one.toLowerCase() === other.toLowerCase();

export const styleHas = (style: string, word: string): boolean =>
  stylePieces(style).some((piece) => isSame(piece, word));

export function styleToggled(style: string, word: string): string {
  const others = stylePieces(style).filter((piece) => !isSame(piece, word));
  return (styleHas(style, word) ? others : [...others, word]).join(', ');
}

/** The styles in a model's answer, without its numbering and quotes. The digits of "80s disco" stay. */
export const suggestedStyles = (answer: string): string[] =>
  answer
    .split(/[,\n]/)
    .map((piece) =>
      piece
        .trim()
        .replace(/^(["'«.)\s-]|\d+(?=[.)]|\s+-))+/, '')
        .replace(/["'».]+$/, ''),
    )
    .filter((piece) => piece && piece.length <= SUGGESTION_CHARS)
    .slice(0, SUGGESTIONS_MAX);

/** An effect's description with one more idea. */
export const withIdea = (prompt: string, word: string): string =>
  [prompt.trim().replace(/[,.\s]+$/, ''), word].filter(Boolean).join(', ');
