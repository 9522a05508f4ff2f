// Who agrees to a plan may repeat its words: "Да, меняй местами" to "Поменять местами главы", "Да, на 21 августа" to
// "Перенести поход на 21–23 августа". Who names only a part of it, or something else, hasn't agreed to the whole.
import { FORBIDS, ordersIn, ordersOf } from './said-orders.ts';

/** What the person has before them. */
export interface ShownPlan {
  /** What the agent wants to do, in a sentence. */
  readonly plan: string;
  /** All else that it wrote on the card. */
  readonly more: string;
  /** What the person asked for. */
  readonly request: string;
}

/** A thing or, behind its preposition, a place or a time. */
interface Part {
  readonly before: string;
  readonly words: readonly string[];
  /** Behind "and" or a comma. */
  readonly isMore: boolean;
}

const NAME = '(?:«[^»]*»|“[^”]*”|"[^"]*"|\\p{Lu}[\\p{L}\\p{N}]*)';
/** "Главы «Берёзовка» и «Покровское»" are one thing. */
const NAMES = new RegExp(`${NAME}(?:(?:,|\\s+(?:и|and|և))\\s+${NAME})+`, 'gu');
const LINK = /^(?:и|или|а|но|and|or|but|then|և|ու|կամ)$/;
const PREPOSITION =
  /^(?:[вксоу]|во|на|из|со|ко|по|до|от|за|под|над|об|про|для|при|через|in|into|to|from|for|of|on|by|with|at)$/;
const COUNTS =
  'дв[ае]|two три|three четыре|four пять|five шесть|six семь|seven восемь|eight девять|nine десять|ten'
    .split(' ')
    .map((word) => new RegExp(`^(?:${word})$`));
/** May be left out before the thing itself: "Удалить старые черновики". */
const DETAIL = /^(?:местами|the|an?|all|both|old|new|[а-я]+(?:ы[ейх]|[кгхш]их|[ую]ю|[кгхш]ие|[^аеоя]ние))$/;
const NOTHING_NEW = /^(?:the|these|those|эти|все|сво[йеюи]|штук)$/;
/** "Убрать повторы, остальное не трогать." */
const LEFT_ALONE = /[,;][^,;]*(?<!\p{L})(?:не \p{L}+ть|don['’]t|do not)(?!\p{L})[^,;]*$/iu;
const EVERYWHERE = /\s+(?:везде|everywhere|ամենուր)(?!\p{L})/giu;

/** "С 21 по 23", "21 to 23". */
const RANGE = /(?:(?:с|from) )?(\d+) (?:по|to) (\d+)/g;

const isNumber = (word: string) => /^\d+$/.test(word);
const isThing = (word: string) => !isNumber(word) && !DETAIL.test(word);

function wordsOf(text: string): string[] {
  const read = text.toLowerCase().replaceAll('ё', 'е').replace(RANGE, '$1 $2');
  const found = read.match(/[\p{L}\p{N}]+|[,;:]|\.(?=\s)/gu) ?? [];
  return found.map((word) => {
    const count = COUNTS.findIndex((pattern) => pattern.test(word));
    return count < 0 ? word : String(count + 2);
  });
}

function partsOf(text: string): Part[] {
  const parts: { before: string; words: string[]; isMore: boolean }[] = [
    { before: '', words: [], isMore: false },
  ];
  let isMore = false;
  for (const word of wordsOf(text)) {
    const isPreposition = PREPOSITION.test(word);
    if (LINK.test(word) || !/[\p{L}\p{N}]/u.test(word)) isMore = true;
    else {
      if (isMore || isPreposition) parts.push({ before: isPreposition ? word : '', words: [], isMore });
      if (!isPreposition) parts.at(-1)?.words.push(word);
      isMore = false;
    }
  }
  return parts.filter(({ words }) => words.length > 0);
}

const verbOf = (order: string) => /\p{L}+/u.exec(order)?.[0] ?? '';

/** The parts of what is ordered, those that belong together in one group. The first group are the things. */
function groupsOf(order: string): Part[][] {
  return ordersIn(verbOf(order)).length > 0 ? groupsBehind(verbOf(order), order) : [];
}

function groupsBehind(verb: string, order: string): Part[][] {
  const deed = order.replace(LEFT_ALONE, '');
  if (FORBIDS.test(deed)) return [];
  const parts = partsOf(deed.replace(verb, '').replace(NAMES, '').replace(EVERYWHERE, ''));
  const groups = [parts.filter(({ before, isMore }, at) => !before && (at === 0 || isMore))];
  for (const part of parts.filter(({ before }) => before))
    if (part.isMore && groups.length > 1) groups.at(-1)?.push(part);
    else groups.push([part]);
  return groups;
}

/** "Семь фотографий" are "фотографии", and more than "фотографию". "Даты" are meant in "согласен с датами". */
const isSame = (word: string, named: string, isCounted: boolean) =>
  word === named ||
  (/^[а-я]{4,}$/.test(word) &&
    new RegExp(`^${word.slice(0, isCounted ? -2 : -1)}[авийымхя]{1,3}$`).test(named));

function isNamed({ before, words }: Part, said: readonly string[]): boolean {
  const isCounted = words.some(isNumber);
  const named = said.filter(
    (word, at) => !NOTHING_NEW.test(word) && !(at === 0 && (word === before || (word === 'с' && !before))),
  );
  // "Вставляй документ" isn't "в документ", while "21 августа" is "на 21 августа", and not "с 21 августа".
  const isDate = !/^(?:со?|from)$/.test(before) && named.some(isNumber) && named.some(isThing);
  if (before && said[0] !== before && !isDate) return false;
  const places = named.map((word) => words.findIndex((own) => isSame(own, word, isCounted)));
  const last = words.findLastIndex(isThing);
  return (
    places.length > 0 &&
    !places.includes(-1) &&
    // "On the 23rd" isn't "21–23", and "the folder" isn't "the folder icons".
    named.find(isNumber) === (named.some(isNumber) ? words.find(isNumber) : undefined) &&
    Math.min(...places) <= Math.max(words.findIndex(isThing), 0) &&
    (!/[a-z]$/.test(words[last] ?? '') || places.includes(last) || !named.some(isThing))
  );
}

/** Finds the phrases that name all that they must to mean the whole plan. */
export function namesPlan({ plan, more }: ShownPlan): (phrase: string) => boolean {
  const groups = groupsOf(plan);
  const [things = []] = groups;
  const [thing] = things;
  if (thing && things.length === 1) {
    // "Пять фотографий стоят по смыслу"
    const all = wordsOf(more);
    const counts = all.filter(
      (word, at) => isNumber(word) && isSame(all[at + 1] ?? '', thing.words.find(isThing) ?? '', true),
    );
    if (new Set(counts).size === 1 && !thing.words.some(isNumber))
      groups.push([{ ...thing, words: [...counts.slice(0, 1), ...thing.words] }]);
  }
  return (phrase) => {
    const said = wordsOf(phrase)
      .join(' ')
      .split(/(?:^| )(?:и|and|և|ու) /)
      .filter(Boolean);
    return groups.some(
      (group) =>
        group.length === said.length && group.every((part, at) => isNamed(part, said[at]?.split(' ') ?? [])),
    );
  };
}

/**
 * Finds the phrases that repeat the one thing that the person asked for, "меняй даты", where the plan calls the deed
 * otherwise. In the plan's own words it may mean less, or something else.
 */
export function repeatsRequest({ plan, request }: ShownPlan): (phrase: string) => boolean {
  const areOrders = (orders: readonly string[]) => new RegExp(`^(?:${orders.join('|') || '(?!)'})$`, 'i');
  const planned = areOrders(ordersIn(plan));
  const asked = request.split(/[.!?։\n]+\s*(?:(?:пожалуйста|please),?\s)?/i).flatMap((order) => {
    const [things = []] = groupsOf(order);
    const [thing] = things;
    const isOne = things.length === 1 && groupsOf(plan)[0]?.length === 1 && !planned.test(verbOf(order));
    return thing && isOne ? [{ thing, again: areOrders(ordersIn(verbOf(order))) }] : [];
  });
  return (phrase) => {
    const [verb = '', ...said] = wordsOf(phrase);
    return asked.some(({ thing, again }) => again.test(verb) && isNamed(thing, said));
  };
}

/**
 * Finds the phrases that order what the plan begins with, "возвращай" to "Вернуть водокачку", alone or with its one thing.
 * Only behind a clear yes: alone they may be another wish.
 */
export function repeatsPlan({ plan }: ShownPlan): (phrase: string) => boolean {
  const verb = verbOf(plan);
  const isAgain = ordersOf(verb.toLowerCase().replaceAll('ё', 'е'));
  const [things = []] = groupsBehind(verb, plan);
  const [thing] = things;
  return (phrase) => {
    const [order = '', ...said] = wordsOf(phrase);
    if (!isAgain(order)) return false;
    return said.length === 0 || (thing !== undefined && things.length === 1 && isNamed(thing, said));
  };
}
