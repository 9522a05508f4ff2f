// A card's text is made of pieces: each knows its place in the plain text, and how it looks when a window draws it.
// Only this side gives a look: whatever an agent writes is a value, and never a line of the card's own.
import type { CardPart } from '../../../../shared/channels/permissions.ts';
import { t } from '../../../core/i18n.ts';

export interface Piece {
  readonly text: string;
  readonly parts: readonly CardPart[];
}

type Line = Piece | false | null | undefined | '';
type Look = Omit<CardPart, 'name' | 'values'>;

export const label = (name: string, params?: Record<string, unknown>) => t(`main.taskCard.${name}`, params);

const joined =
  (separator: string) =>
  (...pieces: Line[]): Piece => {
    const found = pieces.filter((piece): piece is Piece => Boolean(piece));
    return {
      text: found.map(({ text }) => text).join(separator),
      parts: found.flatMap(({ parts }) => parts),
    };
  };
export const lines = joined('\n');
export const blocks = joined('\n\n');

/** A further line of the agent's text is indented, so that it can't pass for a line of the card. */
export const hang = (text: string, indent = '  ') => text.replace(/\r\n|[\n\r\u2028\u2029]/g, `\n${indent}`);

/** A label over what follows it. */
export const heading = (text: string, warns = false): Piece => ({
  text,
  parts: [{ look: 'heading', name: text, ...(warns && { warns }) }],
});

/** Words that stand under a heading, without a name of their own. */
export const words = (text: string, look: Look = {}): Piece => ({
  text,
  parts: [{ values: [text], ...look }],
});

/** An empty list says "none", which is quiet: the same word from an agent is not. */
function named(name: string, value: string | readonly string[], prefix = '', look: Look = {}): Piece {
  const given = typeof value === 'string' ? [value] : value;
  const isNone = given.length === 0;
  const values = isNone ? [label('none')] : given;
  return {
    text: `${prefix}${name}: ${hang(values.join(', '), `${prefix}  `)}`,
    parts: [{ name, values, ...look, ...(isNone && { look: 'quiet' }) }],
  };
}

export const field = (name: string, value: string | readonly string[], prefix = '  ', look: Look = {}) =>
  named(label(name), value, prefix, look);

/** What comes in an order, each on a line of its own. */
export const numbered = (name: string, values: readonly string[], prefix = '  '): Piece =>
  lines(
    { text: `${prefix}${label(name)}:`, parts: [{ name: label(name) }] },
    ...values.map((value, index) => named(String(index + 1), value, `${prefix}  `, { isInner: true })),
  );
