// "I have changed `pageSize` to 50 in `api/list.go`": is this said of what the person has just asked for, or of earlier
// work in the chat? What earlier turns did never vouches for this one.
import words from '../../../../../data/control/engine-claim-words.json' with { type: 'json' };
import type { FileDone } from '../../../../control-core/truthfulness/created-file-claims.ts';
import { baseName } from '../../../../control-core/words/names.ts';
import { holdsOrder, onlyAsks } from '../../../../control-core/words/only-asks.ts';
import { phrase } from '../../../../control-core/words/phrase.ts';
import type { ChatMessage } from '../../../../shared/chat-records.ts';
import { saysOnly } from '../../../../shared/says-only.ts';
import { type EarlierTurn, earlierTurns, tellsOfEarlier } from '../../control/delivery/earlier-turns.ts';

const { looks, filler, ownText, complains } = words.orders;
const LOOKS = new RegExp(
  `(^|[.!?,] |\\n)(?:please |now |then |and |пожалуйста,? |теперь )?(?:${looks})(?!\\p{L})`,
  'iu',
);
const EACH_LOOK = new RegExp(LOOKS, 'giu');
const OWN_TEXT = new RegExp(ownText, 'iu');
/** "You did not correct it" orders again what the last turn left undone. */
const COMPLAINS = phrase(complains);
/** "List what you have changed today." */
const RETELLS = phrase(words.orders.retells);
const FAILED = phrase(words.orders.failed);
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

const shared = (some: readonly string[], others: readonly string[]) =>
  some.filter((word) => others.some((other) => isSame(word, other)));

export interface Asked {
  readonly userText: string;
  readonly messages: readonly ChatMessage[];
}

/** "Translate this: I have updated the README." The answer is the person's own text. */
export const bringsText = (userText = ''): boolean => OWN_TEXT.test(userText);

/** "Show me the list", in contrast to "Make the page size 50, and show me the line" */
const onlyLooks = (userText: string): boolean =>
  LOOKS.test(userText) && !holdsOrder(userText.replace(EACH_LOOK, '$1look'));

/** Whether the person only asked to see, run or hear something: then an answer may tell of any work. */
export const wantsNoChange = (userText: string): boolean => onlyAsks(userText) || onlyLooks(userText);

/** "There is no printer here. The letters are updated": what went well beside a failure is earlier work. */
export const admitsFailure = (answer: string): boolean => FAILED.test(answer);

/**
 * Whether a turn that changed the file explains more of what is told than the order does. It can't where the order only
 * repeats what that turn was asked for: "Import the bank file" means the new one.
 */
const isOfTurn =
  (path: string, told: readonly string[], order: readonly string[]) =>
  ({ asked, steps }: EarlierTurn): boolean => {
    const earlier = wordsOf(asked);
    return (
      steps.some(({ files }) => files.some((file) => baseName(file).startsWith(baseName(path)))) &&
      shared(told, earlier).length > shared(told, order).length &&
      shared(order, earlier).length < order.length
    );
  };

/** "Enter his number" is told as "entered". "The guests are sorted" may tell how they were found. */
export function repeatsVerb(sentence: string, userText: string): boolean {
  const done = sentence.replace(/(?<!\p{L})(?:is|are) \p{L}+(?!\p{L}| now)/giu, ' ');
  const past = wordsOf(done).filter((word) => word.endsWith('ed'));
  // "I guessed 220" gives an answer.
  if (/\d/.test(sentence)) return false;
  return (
    shared(
      past,
      wordsOf(userText).filter((word) => !word.endsWith('ed')),
    ).length > 0
  );
}

/** Whether a turn that changed files may be meant: it was asked for all of the order, or for more of what is told. */
export function tellsOfEarlierTurn(sentence: string, { userText, messages }: Asked): boolean {
  const [told, order] = [sentence, userText].map(wordsOf) as [string[], string[]];
  return earlierTurns(messages).some(({ asked, steps }) => {
    const earlier = wordsOf(asked);
    const isSame = shared(order, earlier).length === order.length;
    const isNearer = shared(told, earlier).length > shared(told, order).length;
    return (isSame || isNearer) && steps.some(({ files }) => files.length > 0);
  });
}

/** After a command that failed, the `path` is empty: no earlier turn vouches for what it was to do. */
export function tellsOfOrder({ path, sentence, before }: FileDone, { userText, messages }: Asked): boolean {
  const isRetold = onlyLooks(userText) && RETELLS.test(userText);
  if (isRetold || onlyAsks(userText) || tellsOfEarlier(sentence, userText)) return false;
  const turns = earlierTurns(messages);
  const last = turns.at(-1);
  // "Yes, do it" orders what the last answer proposed.
  const proposed =
    last &&
    !last.steps.some(({ files }) => files.length > 0) &&
    (COMPLAINS.test(userText) || saysOnly(userText, 'yes', 'good', 'go', 'cheer'))
      ? `${last.asked} ${last.answered}`
      : '';
  const order = wordsOf(`${userText.replace(LOOKS, ' ')} ${proposed}`);
  // "The page size is 50 now. I edited `list.go`."
  const told = [sentence, before]
    .map((text) => wordsOf(text).filter((word) => shared([word], wordsOf(path)).length === 0))
    .find(({ length }) => length > 0);
  if (!told) return shared(wordsOf(baseName(path)), order).length > 0 && !LOOKS.test(userText);
  return shared(told, order).length > 0 && !(path && turns.some(isOfTurn(path, told, order)));
}
