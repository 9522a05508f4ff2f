// Who agrees to a plan may do so in its own words: "Да, меняй местами" to "Поменять местами главы". Who names only a part
// of it, or something else, hasn't agreed to the whole.
import { ordersIn } from '../../shared/said-orders.ts';

const NAME = '(?:«[^»]*»|“[^”]*”|"[^"]*"|\\p{Lu}[\\p{L}\\p{N}]*)';
const NAMES = new RegExp(`${NAME}(?:(?:,|\\s+(?:и|and|և))\\s+${NAME})*`, 'gu');
/** Behind the words that are repeated, this begins something more: "Удалить черновики и письма". */
const MORE = /[,;:]|\.\s|(?<!\p{L})(?:и|или|а|но|and|or|but|then|և|ու|կամ)(?!\p{L})/u;

const NUMBER =
  /^(?:\d+|дв[ае]|три|четыре|(?:пя|шес|сем|восем|девя|деся)т?ь|two|three|four|five|six|seven|eight|nine|ten)$/;
/** May be left out before the thing itself: "Удалить старые черновики". */
const DETAIL = /^(?:местами|the|an?|all|both|old|new|[а-я]+(?:ы[ей]|[ую]ю|[кгхш]ие|[^аеоя]ние))$/;
/** An English thing may be named in several words, and only the last says what it is: "Delete the folder icons". */
const ENDS_IN_ENGLISH = /^\W*(?:$|["“]|[A-Z]|(?:in|into|to|from|for|of|on|by|with|at)\s)/;
const POINTING = 'их|его|ее|эт(?:и|от|у|о)|the|these|those|them|it';

/** "Семь фотографий" are "фотографии", and more than "фотографию". */
const asMany = (word: string) => word.replace(/[а-я]{2}$/, '[а-тф-эя]{1,3}');
/** In words. */
const LONGEST_REPEAT = 12;

/** What an order may name to repeat the plan, as patterns. */
function namedIn(plan: string, words: readonly RegExpExecArray[]): string[] {
  const texts = words.map(([word]) => word.toLowerCase().replaceAll('ё', 'е'));
  const isLeftOut = (word: string) => NUMBER.test(word) || DETAIL.test(word);
  const thing = texts.findIndex((word) => !isLeftOut(word));
  const ends = words.flatMap(({ index, 0: word }, at) => {
    const rest = plan.slice(index + word.length);
    const isWhole = !/[a-z]$/i.test(word) || ENDS_IN_ENGLISH.test(rest);
    return isWhole && !MORE.test(rest.replace(NAMES, '')) ? [at + 1] : [];
  });
  return texts.slice(0, thing + 1).flatMap((_, start) =>
    ends
      .filter((end) => end > start)
      .map((end) => {
        const [first = '', ...others] = texts.slice(start, end);
        return [NUMBER.test(texts[start - 1] ?? '') ? asMany(first) : first, ...others].join('[\\s,]+');
      }),
  );
}

/** Finds "меняй главы местами", whose `order` is "меняй", where the plan begins with that. */
export function withWordsOf(plan: string): RegExp {
  const [verb, ...words] = plan.matchAll(/[\p{L}\p{N}]+/gu);
  const orders = ordersIn(verb?.[0] ?? '');
  const named = namedIn(plan, words.slice(0, LONGEST_REPEAT));
  if (orders.length === 0 || named.length === 0) return /(?!)/;
  const things = `(?:\\s+(?:${POINTING}))?(?:\\s+(?:${named.join('|')})){1,3}`;
  return new RegExp(
    `(?<=[\\s.,!։])(?<order>${orders.join('|')})${things}(?=\\s*[.,!։]|\\s*$|\\s+(?:пожалуйста|please|խնդրում))`,
    'g',
  );
}
