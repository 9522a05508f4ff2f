// The texts that a held agent reads: each says what stood in the way and the one thing to do next.
import words from '../../../../../data/door-words.json' with { type: 'json' };
import { MOST_NAMED } from '../../../../control-core/words/names.ts';

export type DoorScope = keyof typeof words.heads;
export type SentenceParams = Readonly<Record<string, unknown>>;
type Table = Readonly<Record<string, string>>;

const OWN_SENTENCES: Partial<Record<DoorScope, Table>> = {
  ANSWER: words.whyInAnswer,
  ANSWER_REPLACED: words.whyInAnswer,
  ANSWER_UNSHOWN: words.whyInAnswer,
  STEP_CARDLESS: words.whyWithoutCard,
};
/** A check that broke, or evidence that doesn't prove itself: the agent can do nothing about either. */
const CHECK_FAILURE =
  /-CHECK-(?:INCOMPLETE|UNKNOWN)$|-FOREIGN(?:-ACTION)?$|^REASON-G11-.*-(?:MISMATCH|INVALID|UNTRUSTED|INCOMPLETE)$/;

const lookUp = (table: Table | undefined, key: string) =>
  table && Object.hasOwn(table, key) ? table[key] : undefined;

/** Nothing but the names. */
export const wholeList = (names: Iterable<unknown>): string =>
  [...names].map((name) => `\`${name}\``).join(', ');

/** The first names and the number of the others, so that a word never grows into a listing. */
function cappedList(names: readonly unknown[]): string {
  const shown = wholeList(names.slice(0, MOST_NAMED));
  return names.length > MOST_NAMED
    ? doorText('others', { names: shown, count: names.length - MOST_NAMED })
    : shown;
}

/** A list becomes one line of names; a text stays as it is. */
export const sentenceParam = (value: unknown): string =>
  Array.isArray(value) ? cappedList(value) : String(value ?? '');

const filled = (text: string, params: SentenceParams) =>
  text.replace(/\{(\w+)\}/g, (_, name: string) => sentenceParam(params[name]) || '?');

export const doorText = (key: keyof typeof words.texts, params: SentenceParams = {}): string =>
  filled(words.texts[key], params);

export const headOf = (scope: string): string => lookUp(words.heads, scope) ?? words.heads.PROPOSAL;

/** Empty for a code that holds nothing, such as a green note. */
export function sentenceFor(
  scope: string,
  reason: string,
  target?: string | null,
  params?: SentenceParams | null,
): string {
  const text = lookUp(OWN_SENTENCES[scope as DoorScope], reason) ?? lookUp(words.why, reason);
  if (text) return filled(text, { ...params, target: target ? [target] : words.texts.someTarget });
  return CHECK_FAILURE.test(reason) ? words.texts.checkFailed : '';
}

/** The first phrase of an answer that the guard of truthfulness contests. */
export interface HeldQuote {
  readonly quote: string;
  /** How many further phrases it contests. */
  readonly more: number;
  /** The class of the phrase's claim. */
  readonly deed: string | null;
  /** The kind of the step that contradicts it. */
  readonly failed: string | null;
}

export function agentQuoteLines({ quote, more, ...kinds }: Partial<HeldQuote>): string[] {
  if (!quote) return [];
  const deed = lookUp(words.deeds, kinds.deed ?? '');
  const failed = lookUp(words.failedSteps, kinds.failed ?? '');
  return [
    doorText(deed ? 'quoteDeed' : 'quote', { quote, deed }),
    failed ? doorText('quoteFailed', { failed }) : '',
    more ? doorText('quoteMore', { more }) : '',
  ];
}
