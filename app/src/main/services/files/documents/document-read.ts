// What every reader of a document gives, and how it tells what people have written beside the text.

/** By the look, such as `Colour:FFFF00`, the words that have it: a line for each cell or piece of a sentence. */
export type Looks = Readonly<Record<string, string>>;

export interface DocumentRead {
  readonly text: string;
  readonly looks: Looks;
  /** Of a workbook: by the look, the cells that have it. */
  readonly places?: Looks;
  /** The sheets that have more than their cells: rules, lists to choose from, widths. */
  readonly ofSheets?: Looks;
  /** By the look, such as `Layout:Towns, B`, how wide a column is, or how much else of a sheet or a page is laid out so. */
  readonly widths?: Readonly<Record<string, number>>;
  /** Of a letter: its pictures and charts, and where each stands among the words. */
  readonly pictures?: readonly string[];
  /** Also its rows with formulas: by what is typed in one and how the rest is worked out, what it says. */
  readonly rows?: ReadonlyMap<string, string>;
  /** By sheet and by the number of the row, what is typed in its cells. */
  readonly cells?: ReadonlyMap<string, readonly (readonly string[])[]>;
}

export interface Reading {
  /** A state of it with which it is compared. */
  readonly earlier?: DocumentRead | undefined;
  /** Only what people do in it counts. */
  readonly isForHands?: boolean;
}

/** A scan stays without text, also where somebody has commented on it. */
export const withAside = (text: string, aside: string): string =>
  text.trim() && aside ? `${text}\n\n${aside}` : text;

export const onOneLine = (text: string): string => text.replace(/\s+/g, ' ').trim();

/** Excel begins a note with its author's name. */
export function commentLine(place: string, text: string, author = ''): string {
  const by = author.trim() && !text.startsWith(author) ? ` by ${author}` : '';
  return `(Comment on ${place}${by}:) ${onOneLine(text)}`;
}
