// Whether a sign's name is an order to write the sign or a word: "Анна, точка." and "Это отправная точка".
// In doubt it is a word: a word too many is seen, and a lost one isn't.

export type Commands = readonly (readonly [phrase: string, sign: string])[];

/** A pattern's source for whole words, with any white space between them. */
export const wholeWords = (phrase: string): string =>
  `(?<![а-яёa-z0-9])(?:${phrase.replaceAll(' ', '\\s+')})(?![а-яёa-z0-9])`;

export const signOf = (name: string, commands: Commands): string => {
  const phrase = name.toLowerCase().replace(/\s+/g, ' ');
  return commands.find(([known]) => known === phrase)?.[1] ?? name;
};

/** Stands on both sides of each name that is an order. */
export const ORDER = '\0';

/** They join what follows to what was said: no sign stands right behind them. */
export const JOINING_WORDS =
  'в|во|на|над|под|по|за|из|от|до|о|об|к|ко|с|со|у|и|а|но|или|что|чтобы|если|когда|где|не|для|без|через|потому' +
  '|and|or|but|in|on|at|to|of|for|from|with|by|if|that|the|an?';

/** "Двоеточие в конце строки убери". But "запятая в конце недели" goes on. */
const PLACE_IN_TEXT =
  '(?:в|на|из|перед|после|между|вместо|внутри) (?:(?:конце|начале|[а-яё]+(?:[оеё][мй]|[ыи][мх]|[ое]го)) ){0,2}' +
  '(?:строк[а-яё]+|слов(?:а|ом|е|ами)|абзац[а-яё]*|предложени[а-яё]+|фраз[а-яё]+|заголов[а-яё]+|названи[а-яё]+' +
  '|текст[а-яё]*|цитат[а-яё]+|диалог[а-яё]+|списк(?:а|ом)|имен(?:и|ем)|пунктом)|(?:в|на) (?:конце|начале)(?=[.,!?]|$)';

/** "Напиши Анне двоеточие буду в семь": what follows is the letter. But "поставь после имени двоеточие и пробел". */
const TEXT_BEGINS =
  '(?:добав|допиш|напиш|сдела|постав)[а-яё]*\\s+[а-яё][^\0]*\0двоеточие\\s+' +
  `(?!${wholeWords(`${PLACE_IN_TEXT}|и|а|или|вместо|пожалуйста`)}|на\\s*$)[а-яё\\d]`;

/** What a text's editor is asked for: "замени в первом абзаце тире", "добавь сюда новый абзац о маяке". */
const ASKED_FOR =
  `(?<![а-яё])(?!${TEXT_BEGINS})(?:постав|став|убер|убир|замен|добав|допиш|напиш|встав|сдела|начн)[а-яё]*\\s+(?:[а-яё]+\\s+){0,3}\0` +
  '(?=тире|двоеточие|многоточие|дефис|новый|с\\s|[а-яё]+\\s+знак)';

const OUR = '(?:наша|ваша|моя|твоя)';
/** "Где наша запятая". But "бабушка моя запятая Анна" goes on. */
const OUR_COMMA = `(?:^|[.,:;!?…]|${wholeWords('где|вот|это|была|там|тут|здесь|чем|и|а')})\\s*${OUR}\\s+\0запятая`;

/** Needs the name behind a \0. "We choose plan a period" ends a sentence. */
const HANGS_BEFORE = new RegExp(
  `${wholeWords(`${JOINING_WORDS}|как|ли|вот|почему|зачем|это|вместо|перед|эта|та|${OUR}(?! \0запятая)|одна|нужна|стоит(?! \0вопрос)|(?<!что [^\0]*)(?:есть|была|будет)|(?<=[a-z] )no|each|every`)}\\s+\0(?!period)` +
    `|${wholeWords('trial|grace|billing|retention')}\\s+\0period|${ASKED_FOR}|${OUR_COMMA}`,
  'i',
);
const HANGS_BEHIND = new RegExp(
  `^[\\s-]+${wholeWords(`${PLACE_IN_TEXT}|входа|выхода|доступа|зрения|отсч[её]та|сборки|продаж|росы|кипения|separated|delimited|characters?|keys?|items?|cancer|surgery|screening|polyps?|tumou?rs?`)}`,
  'i',
);
/** "Отправная точка". */
const ADJECTIVE_BEFORE = /[а-яё](?:[ая]я\s+\0(?:точка|запятая)|[ое]е\s+\0\S*(?:точие|тире)|[ыи]й\s+\0)/i;
/** "Потерялась точка". */
const VERB_BEFORE =
  /(?:теря|пропа|пропущ|исчез|появ|стоя|поставл|вид)[а-яё]*[лн]а(?:сь)?\s+\0(?:точка|запятая)/i;

const [GAP, SITE, FILE] = [
  '[\\s,\0]+',
  'ру|рф|ком|орг|ru|com|org|net',
  '[jt]sx?|json|html|css|py|md|txt|pdf|docx|xlsx',
];
/** "точка ру", "точка ts", or the beginning of "точка весло собака почта точка ру" */
const ADDRESS = new RegExp(
  `^(?:(?:точка|собака|дефис)${GAP}[а-яёa-z\\d_-]+${GAP})*(?:точка${GAP}(?:${SITE}|${FILE})|period${GAP}(?:${SITE}))(?![а-яёa-z])`,
  'i',
);
export const isWithinNumber = (left: string, right: string, name: string): boolean =>
  (/\d\s*$/.test(left) && /^\s*\d/.test(right)) || ADDRESS.test(`${name} ${right}`);

/** What somebody says of a sign: "запятая там не нужна", "двоеточие замени на тире". But "запятая там тепло" goes on. */
const TOLD_BEHIND = new RegExp(
  '^\\s+(?:(?:там|тут|здесь|тоже|не)\\s+)*(?:лишн|нуж[ен]|долж|обязат|пропущ)' +
    '|^\\s+(?:там|тут|здесь|есть|убери|удали|исправь)\\s*(?:[.,!?]|$)' +
    `|^\\s+(?:замени\\s+)?(?:${JOINING_WORDS}|чем)(?:\\s+не)?\\s*$`,
  'i',
);
/** "В конце строки запятая ломает разбор": who does it, if not the sign? But "купи хлеб запятая масло". */
const DOES = new RegExp(
  `(?:^|[.,:;!?…])\\s*(?:${JOINING_WORDS}|однажды|иногда|там|тут|здесь)\\s[^\0.,:;!?…]*` +
    '\0(?:запятая\\s+[а-яё]+ла|(?:тире|\\S*точие)\\s+[а-яё]+ло|\\S+\\s+[а-яё]+[еёи]т)(?:с[яь])?(?![а-яё])',
  'i',
);
/** "В субботу она вошла запятая сняла шляпу". */
const HAS_VERB = /[а-яё]+(?:[еёиуюая]т|л[аои]?)(?:с[яь])?(?![а-яё])[^.,:;!?…]*$/i;
/** "Где дефис то", "из дефис за": of a sign one would say "из дефиса". */
const PARTICLE =
  /(?<![а-яё])(?:из|по|во|кое)\s+\0дефис\s+[а-яё]|\0дефис\s+(?:то|либо|нибудь|таки|ка)(?![а-яё])/i;
/** "Северо дефис запад", "Иванова дефис Петрова". */
const COMPOUND = /(?:о|веб|интернет|\d)\s+\0|\0\s+[А-ЯЁ\d]/;

/** "Нужен ещё один новый абзац", "новая строка с ценой". */
const TOLD_OF_LINE = new RegExp(
  `(?<![а-яё])(?:нужен|хо[чт]|предл|придум|сочин|появ|открой)[а-яё]*\\s[^\0.,:;!?…]*\0|\0\\s+(?:${JOINING_WORDS}|про)\\s`,
  'i',
);
/** "Ты забыл двоеточие." But behind "часы работы двоеточие." the person only pauses. */
const TOLD_AT_END = new RegExp(
  `(?:${wholeWords(`${PLACE_IN_TEXT}|там|тут|здесь|быть|забыла?|верни|сотри|нужн[оа]|во? [а-яё]+ом|(?:после|перед|между) [^.,:;!?…]+`)}|[а-яё]ло(?:сь)?)\\s+$`,
  'i',
);

/** "Слово тире", "проверь в заголовке тире". But "проверь адрес запятая": one checks a "запятую". */
const TOLD_BEFORE =
  /(?<![а-яё])(?:(?:слов[оа]|знаки?|символ|клавиш)[а-яё]*\s+(?:[а-яё]+\s+){0,2}\0|(?:виж[уи]|наш[её]?л|найди|провер|исправ|удали|остав|поменя|люб(?:лю|ит)|нрав|нажми|нажать)[а-яё]*\s+(?:[а-яё]+\s+){0,2}\0(?!запятая))/i;

/** "Ты забыл закрыть скобку". */
const TO_BE_DONE = /(?:(?<![а-яё])заб[ыу][а-яё]+|\bforg[eo]t to)\s+$/i;

/** "Fix the trailing comma", "our new line", "press Control comma", "the Victorian period London grew in". */
const TOLD_IN_ENGLISH = new RegExp(
  `(?:['’]s|${wholeWords(
    'this|my|your|our|their|his|her|its|some|any|one|more|stray|wrong|first|second|last|final|only|single|double|missing|extra|trailing|leading' +
      '|serial|decimal|add|put|insert|type|press|use|start|begin|force|remove|delete|drop|replace|forgot|want|see' +
      '|(?<!what [^\0]*)(?:need|is|are|has|have|like)|not|between|before|after|without|control|ctrl|command|shift',
  )})\\s+\0|${wholeWords('the|an?|this|that|each|every|some')}\\s+(?:[\\w-]+\\s+){0,2}\0period`,
  'i',
);

/** Several names may stand in a row: "точка, новая строка". */
interface Row {
  readonly names: string;
  readonly signs: readonly string[];
  readonly left: string;
  readonly right: string;
  readonly isInAddress: boolean;
}

const hangs = ({ names, left, right }: Row): boolean =>
  HANGS_BEFORE.test(`${left}\0${names}${right}`) || HANGS_BEHIND.test(right);
/** Among several signs it may end a sentence all the same: "погода хорошая точка". */
const isToldOf = ({ names, left }: Row): boolean =>
  [ADJECTIVE_BEFORE, VERB_BEFORE].some((before) => before.test(`${left}\0${names}`));

/** "Заречье тире посёлок на Тверце." Without its sign this is no sentence, though the engine sets no marks around its name. */
function joinsWords(row: Row): boolean {
  const { names, signs, left, right } = row;
  const isWithin = signs.length === 1 && !beginsPhrase(row) && /^(?:\s+[\p{L}\d]|\.$)/u.test(right);
  const isTold = [TOLD_BEFORE, TOLD_IN_ENGLISH].some((before) => before.test(`${left}\0${names}`));
  if (!isWithin || isTold || hangs(row) || isToldOf(row)) return false;
  const [sign = ''] = signs;
  // "Точка А" is a place, and "точка А мы" begins a sentence.
  const beginsSentence = /^\s+\p{Lu}(?:\p{Ll}|\s+\p{L})/u.test(right);
  if (/^[.?!]$/.test(sign) || (beginsSentence && sign.includes('\n'))) return beginsSentence;
  if (right === '.') return /^[,:]$/.test(sign) && !TOLD_AT_END.test(left);
  if (/^[a-z]/i.test(names)) return !/^dash (?:to|off|out|into|of|for)\b/i.test(names + right);
  if (TOLD_BEHIND.test(right)) return false;
  if (sign.includes('\n')) return !/^с\s/i.test(names) && !TOLD_OF_LINE.test(`${left}\0${right}`);
  if (/^дефис$/i.test(names)) return COMPOUND.test(`${left}\0${right}`);
  return !DOES.test(`${left}\0${names}${right}`) || HAS_VERB.test(left);
}

/** Nobody exclaims an order: "Это что, запятая?" */
const endsPhrase = ({ signs, right }: Row): boolean =>
  /^\s*(?:$|[,.:;…])/.test(right) || (/[?!]/.test(signs.at(-1) ?? '') && /^\s*[?!]/.test(right));
const beginsPhrase = ({ left }: Row): boolean => /(?:^|[,.:;!?…\n])\s*$/.test(left);

/** How many names at the beginning of a row are words, where the engine sets marks. */
function wordsAmongMarks(row: Row, dictatesAll: boolean): number {
  const { signs } = row;
  // Of "это важная точка. Точка." only the second can be a sign, and of "точка, запятая, тире" none.
  const clash = signs.findLastIndex(
    (sign, at) => /^[,.:;…]$/.test(sign) && /^[,.:;…\n]/.test(signs[at - 1] ?? ''),
  );
  if (clash > 0) return endsPhrase(row) && !beginsPhrase(row) ? clash : signs.length;
  const standsAlone = endsPhrase(row) && beginsPhrase(row);
  const endsLine = signs.length > 1 && signs.some((sign) => sign.includes('\n'));
  return standsAlone || endsLine || (dictatesAll && !hangs(row)) ? 0 : signs.length;
}

/** Puts ORDER around the names that are orders. */
export function markOrders(text: string, commands: Commands): string {
  const name = wholeWords(commands.map(([phrase]) => phrase).join('|'));
  const signsIn = (names: string) =>
    (names.match(new RegExp(name, 'gi')) ?? []).map((each) => signOf(each, commands));
  /** Words and names by turns. */
  const parts = text.split(new RegExp(`(${name}(?:[\\s,.:;!?…]+${name})*)`, 'i'));
  const rows = parts.flatMap((names, at): Row[] => {
    const [signs, left = '', right = ''] = [signsIn(names), parts[at - 1], parts[at + 1]];
    const isInAddress = isWithinNumber(left, parts.slice(at + 1).join(''), names);
    return at % 2 ? [{ names, signs, left, right, isInAddress }] : [];
  });
  const areSeveral = rows.filter((row) => !hangs(row)).length > 1;
  const isPunctuated = /[.,:;!?…](?:\s|$)/.test(text);
  /** Who dictates all signs leaves none to the engine, or it heard the same: "хлеб запятая, молоко точка." */
  const rest = rows.map(({ signs, right }) => {
    const last = signs.at(-1) ?? '';
    return last.includes('\n') || right.startsWith(last) ? right.slice(1) : right;
  });
  const hasOwnMarks = /[.,:;!?…]\s+\S/.test([parts[0], ...rest].join('x'));

  function wordsIn(row: Row): number {
    const { signs, left } = row;
    // "Наш банк Точка": a capital within a sentence makes a name.
    if (/^Точка$/.test(row.names) && /[^\s.!?…]\s*$/.test(left)) return 1;
    if (/[()[\]«»“”]/.test(signs.join(''))) return TO_BE_DONE.test(left) ? signs.length : 0;
    if (row.isInAddress) return 0;
    if (PARTICLE.test(`${left}\0${row.names}${row.right}`)) return 0;
    // "What is the notice period question mark"
    if (/^\.[.?!]$/.test(signs.join(''))) return 1;
    if (!isPunctuated) return hangs(row) || (!areSeveral && isToldOf(row)) ? signs.length : 0;
    if (joinsWords(row)) return 0;
    const isFullStop =
      /^(?:точка|full stop|period)$/i.test(row.names) &&
      /^(?:\.|$)/.test(row.right) &&
      !isToldOf(row) &&
      !TOLD_IN_ENGLISH.test(`${left}\0${row.names}`);
    return wordsAmongMarks(row, !hasOwnMarks && (areSeveral || isFullStop));
  }

  return parts
    .map((part, at) => {
      const row = rows[(at - 1) / 2];
      if (!row) return part;
      let words = wordsIn(row);
      return part.replace(new RegExp(name, 'gi'), (each) => (words-- > 0 ? each : ORDER + each + ORDER));
    })
    .join('');
}
