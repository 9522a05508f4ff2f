// Which option of a question the person's own words choose.
import { chooses, planOn } from '../../shared/agreed-words.ts';
import type { PermissionCard } from '../../shared/channels/permissions.ts';
import { mayAgree } from '../../shared/plan-words.ts';
import { ANSWERS } from '../../shared/said-words.ts';
import { ELSE, holds, isKnown, partsOf, partWith, SHORT, saysOnly, wordsOf } from '../../shared/says-only.ts';
import { rowsOf } from './card-parts.ts';
import { noteSaid, wasTold } from './unclear-words.ts';

/** To "How many photos?" the answer "2" is a number, and not the second option. */
const ASKS_NUMBER = /\d|how (?:many|much|long|old|often)|number|сколько|номер|числ|քանի|համար/iu;

/** The place of the option that is meant by its own name, or the name's beginning, as it is said: "Accept." */
export function placeOfNamed(card: PermissionCard, words: string): number {
  const { qOptions, label: question, detail } = card;
  const number = /^\s*(\d)[.)]?\s*$/.exec(words)?.[1];
  const asked = [question, detail, ...rowsOf(qOptions).map(({ label }) => label)].join('\n');
  const meant = rowsOf(qOptions).findIndex(({ said }, at) =>
    number
      ? number === String(at + 1) && (said || !ASKS_NUMBER.test(asked))
      : said && chooses(card, said, words),
  );
  if (meant >= 0) return meant;
  const said = words
    .trim()
    .replace(/[.!։]$/, '')
    .toLowerCase();
  const labels = rowsOf(qOptions).map(({ label }) => label.toLowerCase());
  const whole = labels.indexOf(said);
  const begun = labels.filter((label) => label.startsWith(`${said} `));
  return whole >= 0 || begun.length !== 1 ? whole : labels.indexOf(begun[0] ?? '');
}

const ACCEPT = /принимаю|принято|accept|ընդունում/iu;
const ACCEPTED_AND_NEXT =
  /^(.*(?:принимаю|принято|accept(?:ed)?|ընդունում եմ)(?!\p{L}).*?)[\s.,!…։]+(?:(?:а|и|ну|and|so) )?(?:теперь|дальше|следующее|now|next|հիմա)[\s,:]+\S/iu;

/** The place of the option that accepts a result, where the next wish follows at once: "I accept. Now the letter." */
export function placeOfAccepted(card: PermissionCard, words: string): number {
  const accepted = (placeOfNamed(card, words) < 0 && ACCEPTED_AND_NEXT.exec(words)?.[1]) || '';
  const place = placeOfNamed(card, partWith(accepted, (part) => ACCEPT.test(part)) ?? '');
  return rowsOf(card.qOptions)[place]?.said === 'result' ? place : -1;
}

const agrees = (part: string): boolean =>
  holds(part, 'good') || (holds(part, 'yes') && wordsOf(part).length <= SHORT);

/**
 * "Теперь наконец всё правильно написано", "Сейчас да": each part says something good, and nothing else is wished for.
 */
const praises = (words: string): boolean =>
  !ELSE.test(words.replace(/(?<!\p{L})(?:и|and|և)(?!\p{L})/giu, '')) &&
  partsOf(words).some(agrees) &&
  partsOf(words).every(
    (part) => !/\p{L}/u.test(part) || agrees(part) || saysOnly(part, 'beside', ...ANSWERS.result),
  );

/** Words that accept neither a plan nor a result, though they may be meant so. As a wish they cost another card. */
export function mayAccept(card: PermissionCard, words: string): boolean {
  const last = words.match(/[^.!…։]*\p{L}[^.!…։]*/gu)?.at(-1) ?? '';
  // "Принимаю документ, больше ничего не надо."
  const isElse = ELSE.test(words.replace(/(?<!\p{L})(?:и|не|and|not?|և)(?!\p{L})/giu, ''));
  const isSaid = /(?<!(?:не|not|don['’]t) )(?:принимаю|accept)|ընդունում եմ/iu.test(words);
  const isAccepted = isElse
    ? ACCEPT.test(last) && placeOfNamed(card, last) >= 0
    : isSaid || praises(words) || saysOnly(words, ...ANSWERS.plan);
  return rowsOf(card.qOptions).some(
    ({ said }) => (said === 'plan' && mayAgree(words, planOn(card))) || (said === 'result' && isAccepted),
  );
}

/**
 * The place of the option that the words choose. "Принимаю" counts among others, too, "Ой, принимаю, полетели", but
 * unknown ones may take it back until the card has asked for that word.
 */
export function placeOfSaid(card: PermissionCard, element: HTMLElement, words: string): number {
  const named = placeOfNamed(card, words);
  const part = (named < 0 && partWith(words, (each) => ACCEPT.test(each))) || '';
  const place = part ? placeOfNamed(card, part) : -1;
  if (!['plan', 'result'].includes(rowsOf(card.qOptions)[place]?.said ?? '')) return named;
  const at = words.indexOf(part);
  // Who wonders aloud first, "So cheap! Accept", takes nothing back.
  const before = words.slice(0, at).replace(/^.*[?!]/s, '');
  if (!wasTold(element) && !isKnown(`${before}.${words.slice(at + part.length)}`)) return named;
  noteSaid(element, words);
  return place;
}
