// "I have changed `pageSize` to 50 in `api/list.go`": is this said of what the person has just asked for, or of earlier
// work in the chat? What an earlier turn told of the same file is earlier work.
import words from '../../../../../data/control/engine-claim-words.json' with { type: 'json' };
import type { FileDone } from '../../../../control-core/truthfulness/created-file-claims.ts';
import { baseName } from '../../../../control-core/words/names.ts';
import { onlyAsks } from '../../../../control-core/words/only-asks.ts';
import type { ChatMessage } from '../../../../shared/chat-records.ts';
import { saysOnly } from '../../../../shared/says-only.ts';
import { earlierTurns } from '../../control/delivery/earlier-turns.ts';

const { already, looks, filler, ownText, complains } = words.orders;
const ALREADY = new RegExp(`(?<!\\p{L})(?:${already})(?!\\p{L})`, 'iu');
const LOOKS = new RegExp(
  `(?:^|[.!?,] |\\n)(?:please |now |then |and |пожалуйста,? |теперь )?(?:${looks})(?!\\p{L})`,
  'iu',
);
const OWN_TEXT = new RegExp(ownText, 'iu');
/** "You did not correct it" orders again what the last turn left undone. */
const COMPLAINS = new RegExp(`(?<!\\p{L})(?:${complains})(?!\\p{L})`, 'iu');
/** "List what you have changed today." */
const RETELLS = new RegExp(`(?<!\\p{L})(?:${words.orders.retells})(?!\\p{L})`, 'iu');
const FILLER = new RegExp(`^(?:${filler})$`, 'iu');
const SHORTEST = 3;
const ENDING = 3;

/** "pageSize" is two words, and "line 3" says only where. */
const wordsOf = (text: string): string[] =>
  (
    text
      .replace(/(?<!\p{L})(?:lines?|строк\p{L}*|տող\p{L}*) \d[\d–-]*/giu, ' ')
      .replace(/(?<=\p{Ll})(?=\p{Lu})/gu, ' ')
      .toLowerCase()
      .match(/\p{L}+|\d+/gu) ?? []
  ).filter((word) => (word.length >= SHORTEST || /\d/.test(word)) && !FILLER.test(word));

/** "page" and "pages", «порт» and «портах» */
const isSame = (one: string, other: string): boolean =>
  one === other ||
  (Math.min(one.length, other.length) > ENDING &&
    Math.abs(one.length - other.length) <= ENDING &&
    (one.startsWith(other) || other.startsWith(one)));

const without = (some: readonly string[], others: readonly string[]) =>
  some.filter((word) => !others.some((other) => isSame(word, other)));

export interface Asked {
  readonly userText: string;
  readonly messages: readonly ChatMessage[];
}

/** "Translate this: I have updated the README." The answer is the person's own text. */
export const bringsText = (userText = ''): boolean => OWN_TEXT.test(userText);

/** Whether the person asked to see, run or hear something: then an answer may tell of any work. */
export const wantsNoChange = (userText: string): boolean => onlyAsks(userText) || LOOKS.test(userText);

export function tellsOfOrder({ path, sentence, before }: FileDone, { userText, messages }: Asked): boolean {
  const isRetold = LOOKS.test(userText) && RETELLS.test(userText);
  if (isRetold || onlyAsks(userText) || ALREADY.test(sentence)) return false;
  const turns = earlierTurns(messages);
  const name = baseName(path);
  const isOfFile = ({ steps }: (typeof turns)[number]) =>
    steps.some(({ files }) => files.some((file) => baseName(file).startsWith(name)));
  const known = turns.filter(isOfFile).flatMap(({ said }) => wordsOf(said));
  const last = turns.at(-1);
  // "Yes, do it" orders what the last answer proposed.
  const proposed =
    last &&
    !last.steps.some(({ files }) => files.length > 0) &&
    (COMPLAINS.test(userText) || saysOnly(userText, 'yes', 'good', 'go', 'cheer'))
      ? last.said
      : '';
  const order = wordsOf(`${userText.replace(LOOKS, ' ')} ${proposed}`);
  const fresh = without(order, known);
  const ofFile = wordsOf(name);
  // "The page size is 50 now. I edited `list.go`."
  const [told = []] = [sentence, before]
    .map((text) => without(wordsOf(text), wordsOf(path)))
    .filter(({ length }) => length > 0);
  if (told.length > 0) return without(told, fresh).length < told.length;
  return fresh.length > 0 && without(ofFile, order).length < ofFile.length && !LOOKS.test(userText);
}
