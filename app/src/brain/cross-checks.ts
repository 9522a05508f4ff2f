// What the schema can't say: that the files agree with each other.
import { BrainError, type SubIntentRule } from './brain-types.ts';

type Items = readonly { readonly id: string }[];

const idsOf = (items: Items) => items.map(({ id }) => id);
/**
 * Keeps the order of `ids`, and repeats in it, so messages list the names as the file has them.
 */
const without = (ids: readonly string[], others: readonly string[]) =>
  ids.filter((id) => !others.includes(id));

/**
 * An id counts as repeated from its second place on, and the Set names it once: a, b, a, a gives
 * just "a".
 */
function refuseRepeats(ids: readonly string[], words: string): void {
  const repeated = new Set(ids.filter((id, index) => ids.indexOf(id) !== index));
  if (repeated.size > 0) throw new BrainError(`${words}: ${[...repeated].join(', ')}`);
}

/**
 * Parts without ids drop out, so full agreement gives an empty string and the callers can test the
 * result as a condition. One part with x and y gives "words: x, y".
 */
const differences = (...parts: readonly (readonly [words: string, ids: readonly string[]])[]) =>
  parts.flatMap(([words, ids]) => (ids.length > 0 ? `${words}: ${ids.join(', ')}` : [])).join('; ');

export function crossCheckAgents(fileIds: readonly string[], schemaIds: readonly string[]): void {
  // Repeats go first because the comparison below can't see them: a list with "gpt" twice and a
  // list with it once differ in neither direction.
  refuseRepeats(fileIds, 'agents.json: повторяющиеся id');
  const parts = differences(
    ['нет в agents.json', without(schemaIds, fileIds)],
    ['лишние в agents.json (нет в enum схемы)', without(fileIds, schemaIds)],
  );
  if (parts)
    throw new BrainError(
      `agents.json рассинхронизирован со схемой (enum agents). ${parts}. Добавь ИИ в оба места.`,
    );
}

/**
 * Both directions matter: a domain without a combo could be chosen and have no team, and a combo
 * without a domain could not be chosen by its signals.
 */
export function crossCheckSignalsCombos(signals: Items, combos: Items): void {
  refuseRepeats(idsOf(combos), 'combos.json: повторяющиеся id связок');
  const parts = differences(
    ['домен без связки (есть в signals.json, нет в combos.json)', without(idsOf(signals), idsOf(combos))],
    ['связка без домена (есть в combos.json, нет в signals.json)', without(idsOf(combos), idsOf(signals))],
  );
  if (parts)
    throw new BrainError(
      `signals.json и combos.json рассинхронизированы. ${parts}. Домен и его связка должны быть в обоих файлах.`,
    );
}

/**
 * Stops at the first rule that fails, but names all the missing profiles of that rule at once.
 * Repeated domains must be refused here, because the rules later go into a Map by id, where the
 * last one would silently replace the others.
 */
export function crossCheckSubIntents(rules: readonly SubIntentRule[], combos: Items, profiles: Items): void {
  refuseRepeats(idsOf(rules), 'sub-intents.json: повторяющиеся id доменов');
  const known = idsOf(profiles);
  for (const { id, reviewer, intents } of rules) {
    if (!idsOf(combos).includes(id))
      throw new BrainError(
        `sub-intents.json: домен «${id}» не существует — у него нет связки в combos.json. Правило сужения было бы мёртвым. Известные домены: ${idsOf(combos).join(', ')}`,
      );
    const place = `sub-intents.json, домен «${id}»`;
    refuseRepeats(idsOf(intents), `${place}: повторяющиеся id под-намерений`);
    // The reviewer and each `keep` list are held against the same profiles, and each wrong name
    // carries the place it stands in.
    const missing = [
      ...without([reviewer], known).map((name) => `reviewer «${name}»`),
      ...intents.flatMap((intent) =>
        without(intent.keep, known).map((name) => `keep «${name}» (под-намерение «${intent.id}»)`),
      ),
    ];
    if (missing.length > 0)
      throw new BrainError(
        `${place}: таких профилей нет в profiles.json — ${missing.join(', ')}. Проверьте опечатку: с несуществующим профилем состав специалистов сузился бы молча и неверно.`,
      );
    // Narrowing needs exactly one intent to be hit, so two intents that answer to the same word
    // would cancel each other.
    const clash = firstClash(intents);
    if (clash)
      throw new BrainError(
        `${place}: ${clash}. Совпали бы ОБА под-намерения → сужение молча выключилось бы и вернуло полный состав. Слово должно принадлежать одному под-намерению.`,
      );
  }
}

/** A single root catches all that a longer root catches, and every phrase with a word that begins so. */
const catches = (root: string, other: string) =>
  !root.includes(' ') && other.split(' ').some((word) => word.startsWith(root));

/**
 * Returns the words for the first clash it meets, or undefined when each text root belongs to one
 * intent.
 */
function firstClash(intents: SubIntentRule['intents']): string | undefined {
  const taken: { word: string; id: string }[] = [];
  for (const { id, words } of intents) {
    for (const word of words) {
      for (const earlier of taken) {
        // Has to be tested apart from the roots: a phrase with a space catches nothing by itself,
        // so the same phrase in two intents would pass the check below.
        if (earlier.word === word)
          return `слово «${word}» есть сразу в двух под-намерениях — «${earlier.id}» и «${id}»`;
        // The shorter root may stand in either intent, so both directions are tried. "кнопк"
        // catches "кнопка", though "кнопка" doesn't catch "кнопк".
        if (catches(earlier.word, word) || catches(word, earlier.word))
          return `корни «${earlier.word}» (под-намерение «${earlier.id}») и «${word}» (под-намерение «${id}») ловят один и тот же текст: слово берётся по началу токена`;
      }
    }
    // Added only after the whole intent has been compared, so words of one intent may overlap:
    // they lead to the same answer.
    taken.push(...words.map((word) => ({ word, id })));
  }
  return undefined;
}
