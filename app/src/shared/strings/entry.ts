/** One text in three languages; Russian is the base and the last fallback. */
interface TextEntry {
  readonly ru?: string;
  readonly en?: string;
  readonly hy?: string;
}

/** The word forms for a count: one, few, many in Russian; one, other in English and Armenian. */
interface PluralEntry {
  readonly ru?: readonly [one: string, few: string, many: string];
  readonly en?: readonly [one: string, other: string];
  readonly hy?: readonly [one: string, other: string];
}

export type Entry = TextEntry | PluralEntry;
export type Strings = Readonly<Record<string, Entry>>;
export type Params = Readonly<Record<string, unknown>>;
