// A recogniser doesn't know technical terms: it writes them by ear. This turns them back.
import { parseDict } from '../dictation-text.ts';

type Entries = ReturnType<typeof parseDict>;

const FUZZY_MIN_LEN = 5;
const FUZZY_MAX_RATIO = 0.3;
const KEY_MIN_LEN = 4;
const SEPARATORS = /[\s,-]+/g;

/** Real words that sound like a term, each with its endings. */
const SPARED_WORDS =
  'clone close closest closet closing closure chose enclose clause cloth class clout clove claudia ' +
  'cloud cloudy icloud gcloud aloud callout code coding codebase codec codecov codeql codeine xcode ' +
  'convex cortex condense comic discord gitlab openapi open-api opendir openly entropy tropic ' +
  'llama blame flame sigma complexity subsidiary theming victory western workout warn fanout arnold ' +
  'hyper viper wiper shipper chipper whisper whisker dislike disperse dissect grace grocery grove groom ' +
  'broke brook crock';
const SPARED = new RegExp(`^(?:${SPARED_WORDS.replaceAll(' ', '|')})(?:e?s|e?d|e?r|ly)?(?![a-z])`);

const normalForm = (text: string): string => text.toLowerCase().replace(SEPARATORS, ' ').trim();

const LAWS =
  'административн|арбитражн|бюджетн|водн|воздушн|градостроительн|гражданск|жилищн|земельн|лесн|моральн|налогов' +
  '|процессуальн|семейн|таможенн|торгов|трудов|уголовн|этическ';
const WHOSE_RULES =
  'чести|этики|поведения|закон|рф|российск|школ|лагер|отряд|вожат|учител|учени[кч]|волонт[её]р' +
  '|[нв]аш(?:ей|его|их)(?![а-яё])';

/** "Спроси", "у", "через", "Claude и": what stands before an agent. */
const BEFORE_AGENT =
  '(?<![а-яё])(?:(?:спр[ао][сш]|попр[ао]с|ска[зж]|поруч|отда|переда|да[йлм]|(?:на)?пи[сш]|поз[ов]|запу|откр|закр|включ' +
  '|выб[еи]р|переключ|останов|подожд|жд|агент|чат|окн)[а-яё]*|пусть|через|у|со?|от|для|вместо' +
  '|(?:claude|gpt|gemini|deepseek|grok|клод[а-яё]*) (?:и|или|а))(?: (?:у|с|на|в|агент[а-яё]*|чат[а-яё]*|окно))? ';
/** An agent finds, writes or hangs. What a code of laws does is listed. */
const AGENT_ACTS =
  ' (?:(?:не|уже|сам|снова|опять|всё|ещё|мне|мой|моё|его|её|это) )*' +
  '(?!глас|запре|треб|разреш|предусм|предпис|определ|устан|регул|обяз|гарант|содерж|вступ|был|появ|ста[лн]|действ|состо' +
  '|закреп|защищ|призн|опис|говор|да[ёел]|лёг|повли|измен|вв[ёе])[а-яё]+(?:л|ёт|ет|ит|ис)(?![а-яё])';

/** A code of laws is an everyday word. The agent is spoken to, or does something. */
const asAgent = (name: string): string =>
  `(?:(?<=${BEFORE_AGENT})${name}|(?<=(?:^|[.!?…\\n])\\s*)${name}(?=[,.!?…]|\\s*$)|${name}(?=${AGENT_ACTS}))`;

/** What is said of the stone, and hardly ever beside the program for notes. */
const OF_A_STONE =
  '(?<![а-яё])(?:базальт|браслет|брош[иь]|бусы|вулкан|добыва|камен|камн|кольц|кулон|куск|кусоч|кусок|месторожд|наконечник|нож|оскол|пород|серьг|скал|склон|стекл|стрел|туф|украшени)';

/** "С ручкой из обсидиана": only what lies in the program is taken out of it. */
const OF_NOTES =
  '(?<![а-яё])(?:замет|запис|копиру|скопиру|перенес|экспорт|импорт|возьм|достан|выгруз|вытащ|забер|файл|хранилищ|текст|ссыл|спис|таблиц|страниц|плагин)';

/** Behind these stands the name of a person or a ship. */
const BEARER =
  '(?<![а-яё])(?:доктор|профессор|месье|господин|пациент|больно|художник|дяд|сосед|звал|зовут|пароход|теплоход|корабл|яхт|катер)[а-яё]*';
/** "Клода Дюбуа": a surname follows, and no model's name. */
const isPerson = (heard: string, after: string): boolean =>
  /^Клод[а-я]*$/.test(heard) && /^ (?!Опус|Сонн?ет|Хайку)[А-ЯЁ][а-яё]/.test(after);

/** Where a word is itself: "cloud-native", "Google Cloud", a code of laws, a stone, a painter. */
function withinName(pattern: string): string {
  if (/^clo(?:ud|se)$/.test(pattern)) return `(?<![a-z][- ]|кнопк[аеиу] )${pattern}(?!-[a-z])`;
  if (/^[a-z]+$/.test(pattern)) return `(?<![a-z]-)${pattern}(?!-[a-z])`;
  if (/^кодекс[а-я]*$/.test(pattern))
    return `(?<!(?:${LAWS})[а-я]+ )${asAgent(pattern)}(?! (?:${WHOSE_RULES}))`;
  // Whoever says «в обсидиане» means the notes.
  if (/^обсидиан(?:а|у|ом)$/.test(pattern))
    return (
      `(?:(?<!(?<![а-яё])из )|(?<=${OF_NOTES}.{0,99})|(?=.{0,99}${OF_NOTES}))` +
      `${pattern}(?<!${OF_A_STONE}.{0,99})(?!.{0,99}${OF_A_STONE})`
    );
  return /^(?:клод|веспер)[а-я]*$/.test(pattern) ? `(?<![а-я]-|${BEARER} «?)${pattern}` : pattern;
}

/** How a Russian noun ends in its other cases, by its last letter. */
const CASES: readonly (readonly [RegExp, readonly string[]])[] = [
  [/[бвгджзклмнпрстфхцчшщ]$/, ['', 'а', 'у', 'ом', 'ым', 'ой', 'е', 'ы', 'и']],
  [/а$/, ['ы', 'и', 'е', 'у', 'ой']],
  [/я$/, ['и', 'е', 'ю', 'ей']],
];

/** The other cases of a shorter word may be words of their own: whoever taught "века" as "Вика" still says "век". */
const LONG = 7;
const ENDING = /(?<=[бвгджзклмнпрстфхцчшщ])(?:ом|[аеуы])$/;

/** A name or a long word that was taught once is known in every case: "Хай Рулину" is "Хайруллину". */
function inAllCases(taught: string, heard: string): (readonly [variant: string, to: string])[] {
  const isLong = heard.length >= LONG;
  if ((!isLong && !/^[А-ЯЁ]/.test(taught)) || taught.at(-1) !== heard.at(-1)) return [];
  const [to = '', variant = ''] = [taught, heard].map((word) => (isLong ? word.replace(ENDING, '') : word));
  const [, endings = []] = CASES.find(([end]) => end.test(to)) ?? [];
  const stem = (word: string) => word.replace(/[ая]$/, '');
  return endings.map((ending) => [stem(variant) + ending, stem(to) + ending]);
}

/** One pattern for all variants, the longest first. The person's own words win over the dictionary. */
export function buildTermFixerCore(dictText: string, myWordsText: string) {
  const map = new Map<string, string>();
  for (const { to, from } of [...parseDict(dictText), ...parseDict(myWordsText)])
    for (const variant of from) map.set(normalForm(variant), to);
  for (const { to, from } of parseDict(myWordsText))
    for (const [variant, word] of from.flatMap((each) => inAllCases(to, each)))
      if (!map.has(normalForm(variant))) map.set(normalForm(variant), word);
  map.delete('');
  const alternatives = [...map.keys()]
    .sort((a, b) => b.length - a.length)
    .map((variant) => variant.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&').replaceAll(' ', SEPARATORS.source))
    .map(withinName);
  const re = new RegExp(`(?<![а-яёa-z0-9])(?:${alternatives.join('|') || '(?!)'})(?![а-яёa-z0-9])`, 'giu');
  return { re, map };
}

/** A sentence begins with a capital, unless the word is one such as "npm". */
const asBegun = (word: string, heard: string): string =>
  /^[А-ЯЁ]/.test(heard) && /^[а-яё]/.test(word) ? word.charAt(0).toUpperCase() + word.slice(1) : word;

export const applyTermFixer = (text: string, re: RegExp, map: ReadonlyMap<string, string>): string =>
  text.replace(re, (heard: string, at: number) =>
    isPerson(heard, text.slice(at + heard.length))
      ? heard
      : asBegun(map.get(normalForm(heard)) ?? heard, heard),
  );

const CYRILLIC = 'абвгдеёжзийклмнопрстуфхцчшщъыьэюя';
const LATIN = 'a,b,v,g,d,e,e,zh,z,i,i,k,l,m,n,o,p,r,s,t,u,f,h,ts,ch,sh,sh,,y,,e,yu,ya'.split(',');
const SAME_SOUND: Readonly<Record<string, string>> = { ph: 'f', c: 'k', q: 'k', x: 'ks', w: 'v', y: 'i' };

/** How a word sounds, in Latin letters. */
const soundKey = (word: string): string =>
  word
    .toLowerCase()
    .replace(/[а-яё]/g, (letter) => LATIN[CYRILLIC.indexOf(letter)] ?? '')
    .replace(/ph|[cqxwy]/g, (letters) => SAME_SOUND[letters] ?? letters)
    .replace(/[^a-z]/g, '');

/** Replaces Latin words that sound almost like a term. Of equally near terms the earlier one wins. */
export function fixSimilarLatin(text: string, entries: Entries): string {
  const terms = new Set(entries.map(({ to }) => to.toLowerCase()));
  const keys = entries
    .flatMap(({ to, from }) => [to, ...from].map((variant) => ({ to, key: soundKey(variant) })))
    .filter(({ key }) => key.length >= KEY_MIN_LEN);
  return text.replace(/[a-z]+(?:['-][a-z]+)*/gi, (word) => {
    const lower = word.toLowerCase();
    if (word.length < FUZZY_MIN_LEN || terms.has(lower) || SPARED.test(lower)) return word;
    const heard = soundKey(word);
    let best = { to: word, ratio: 1 };
    for (const { to, key } of keys) {
      if (Math.abs(key.length - heard.length) > 3) continue;
      const ratio = editDistance(heard, key) / Math.max(heard.length, key.length);
      if (ratio < best.ratio) best = { to, ratio };
    }
    return best.ratio <= FUZZY_MAX_RATIO ? best.to : word;
  });
}

function editDistance(a: string, b: string): number {
  let above = Array.from({ length: b.length + 1 }, (_, at) => at);
  for (let i = 0; i < a.length; i += 1) {
    const row = [i + 1];
    for (let j = 0; j < b.length; j += 1) {
      const changed = (above[j] ?? 0) + Number(a[i] !== b[j]);
      row.push(Math.min(changed, (above[j + 1] ?? 0) + 1, (row[j] ?? 0) + 1));
    }
    above = row;
  }
  return above[b.length] ?? 0;
}
