// Whether a sign's name is an order to write the sign or a word: "Анна, точка." and "Это отправная точка".
// People dictate signs all day and hardly ever talk about them: it is an order unless the words around it speak of the sign.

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

/** They join what follows to what was said. */
export const JOINING_WORDS =
  'в|во|на|над|под|по|за|из|от|до|о|об|к|ко|с|со|у|и|а|но|или|что|чтобы|если|когда|где|не|для|без|через|потому' +
  '|and|or|but|in|on|at|to|of|for|from|with|by|if|that|the|an?';

/** In the patterns below the name stands between two \0. */
const NAME = '\0[^\0]+\0';
const END = '\\s*(?:$|[.,:;!?…])';
/** These can be put and taken away by their names. Of the others one would say "запятую" and "точку". */
const OBJECT = '\0(?!запятая|точка\0)[^\0]+\0';
/** No sentence ends in one of these. */
const NO_STOP = '\0(?!точка\0|вопр|воскл|многоточие)[^\0]+\0';
/** Behind "нужно двоеточие" comes what is needed. */
const NO_COLON = '\0(?!двоеточие)[^\0]+\0';

const IN_TEXT =
  '(?:в|на|из|перед|после|внутри|между) (?:[а-яё]+ ){0,2}?(?:слов[а-яё]*(?: [а-яё]+)?' +
  '|(?:строк|абзац|предложени|фраз|заголов|назван|текст|списк|им[её]н|пункт|обращени|таблиц|письм|стать|план|кон(?:ц|ец)|начал)[а-яё]*)' +
  '|между [а-яё]+ и [а-яё]+|во? [а-яё]+ом';
const THERE = `${IN_TEXT}|там|тут|здесь`;
const PLACE = `${THERE}|(?:в|на|у|по|с|про|перед|после) (?:[а-яё]+(?:[ео]й|[оыи]м) )?[а-яё]+`;
const LITTLE =
  'пусть|только|и|а|но|не|это|его|её|их|вот|где|тоже|ещё|один|ли|иногда|однажды|слово|точка|запятая';
/** "Отправная", "моя". */
const FEMININE = '[а-яё]+[аяо]я';
/** "Открылась новая точка", "начинается точка невозврата". */
const APPEARS = '[а-яё]+(?:тся|лась)';
const IS = 'будет|есть|стоит|была|быть|эта|одна|наша|лишн[а-яё]+|нужн[оа]|(?:долж|пропущ|потеря)[а-яё]+';
/** So far nothing else was spoken of: "в конце строки пропущена", but "бабушка моя". */
const ONLY = `(?:^|, (?=пусть|а ))\\s*(?:(?:${PLACE}|${LITTLE}|${FEMININE}|${IS})[\\s,]+){0,8}`;

/** What one does with a sign or a paragraph that is there. */
export const EDITS =
  '(?:верн|подн[яи]м|опус[кт]|сдела|прочт?и|перечит|покаж|сокра[тщ]|перепи|перен[её]с|передвин|постав|встав|убер|удал|остав|напиш|допиш' +
  '|выдел|провер|посмотр|измен|исправ|помен|замен|добав|разбе|озвуч|перевед|верст)[а-яё]*';
const ASKED =
  '(?<![а-яё])(?:(?:по|в)?став|убер|убир|удали|верни|забы|забуд|замени|добав|сделай|оставь|провер[ья]|исправ|нрав|нужен' +
  `|(?:нужн[оа]|перенеси)(?!\\s+\0во))[а-яё]*\\s+(?:(?:${THERE}|${LITTLE}|мне|нам|туда|сюда)\\s+){0,4}`;
/** They pick one of several signs. But "кто последний?" is a question. */
const WHICH =
  '(?<![а-яё]|(?:кто|ты|я|он)\\s+)(?:перв|втор|трет|последн|двойн|кажд|тво|одн|дв[ае]|три|т|эт|друг|лишн|(?:не)?нужн|(?:пропущ|потер|забыт)[а-яё]*?)';

/** The words in front govern the name, or nothing but the sign is spoken of. */
const TOLD = new RegExp(
  [
    // What picks a sign agrees with its name: "второй вопросительный знак", "пропущена запятая", "лишнее тире"
    `${WHICH}(?:[иыо]й|от)\\s+\0(?:вопр|воскл|нов|дефис)|${WHICH}(?:[ая]я|[ая])\\s+(?:\0новая|${NO_STOP}${END})`,
    `${WHICH}(?:[оеь]?[её]|о|ого)?\\s+\0(?:тире|многоточие|двоеточие\0${END})|(?:каждое|лишнее|двойное|твоё)\\s+\0`,
    // "Убери двоеточие из заголовка", "ты забыл тире", "верни мне новый абзац обратно", "появилась новая строка про автобус"
    `${ASKED}${OBJECT}(?:${END}|\\s+(?:${JOINING_WORDS}|вместо|после|перед|между|про|там)(?![а-яё]))`,
    `(?<![а-яё])(?:${EDITS}|появ[а-яё]+|звучит|стоит|выглядит|идёт|пусть(?: это)?(?: будет)?)\\s+(?:(?:мне|нам|ещё|туда|сюда|${THERE})\\s+)?\0нов`,
    // "Замени на тире", "не точка, а запятая", "между датами должно стоять тире", "почему тут запятая?"
    `(?<![а-яё])(?:на|вместо|через|про|из|под)\\s+${OBJECT}|(?<![а-яё])(?:запят(?:ой|ую|ые|ых)|двоеточи[яюй]|кавычек|скобок|скобк[аи])(?![а-яё])[^\0]*${NAME}${END}`,
    `(?<![а-яё])(?:или|как|не|ли там|стоять|а(?:\\s+(?:после|перед)\\s+[а-яё]+)?)\\s+${NAME}${END}`,
    `(?:что за|почему|зачем)\\s+(?:(?:${THERE})\\s+)?${NAME}[^.]*\\?`,
    // "И в конце многоточие", "здесь нужна запятая", "это отправная точка"
    `(?:${ONLY}(?:${IN_TEXT})|(?<![а-яё])(?:${THERE})\\s+(?:нужн.|должн. быть))\\s+${NAME}${END}`,
    `${ONLY}(?:(?:вот|${IS}|[а-яё]+(?:[её]тся|л[ао](?:сь)?)(?!\\s+\0во))\\s+${NO_COLON}(?:\\s+(?:${PLACE}))?|(?:и|${FEMININE})\\s+\0точка\0)${END}`,
    `(?:${ONLY}|(?<![а-яё])(?:это|нужна|${FEMININE}|${APPEARS})\\s+)\0точка\0\\s+[а-яё]|${APPEARS}\\s+${FEMININE}\\s+\0точка\0${END}`,
    // "Анна нашла тире в заголовке", "сколько стоит точка доступа"
    `${OBJECT}\\s+(?:${IN_TEXT})${END}`,
    '\0точка\0\\s+(?:входа|доступа|зрения|отсч[её]та|продаж|сбора|кипения)(?![а-яё])',
    // "В таблице новая строка с ценой", "после имени запятая не нужна", "однажды запятая спасла человеку жизнь"
    `${ONLY}\0нов[^\0]+\0\\s+(?:${PLACE})`,
    `${NAME}(?:\\s+(?:${THERE}|не))*\\s+(?:лишн|нуж|обязат|убери|пропущ|потеря|забыт)[а-яё]*${END}`,
    `${ONLY}${NO_COLON}\\s+(?!кажется)[а-яё]+(?:[аеуюя]ет|[еи]тся|л[ао](?:сь)?)(?![а-яё])`,
  ].join('|'),
  'i',
);

/** Behind them "period" is a word, at a sentence's end too: "in this period", "group by period", "extend the notice period". */
const BEFORE_PERIOD =
  'my|your|our|their|its|on her|by|with|per|of|which|what|each|every|(?:in|during|over) (?:this|that)|during the [a-z]+' +
  '|trial|grace|billing|(?:the|an?|no|my|your|our|their) (?:notice|cooling off|waiting|whole|long|short)';

const CHANGES = 'add|put|insert|use|remove|delete|replace';

const TOLD_IN_ENGLISH = new RegExp(
  [
    // "Remove the trailing comma", "our new line sells well"
    `(?:\\w['’]s(?=\\s+\0new)|${wholeWords('the|an?|my|your|our|their|its|every|is no|by')})\\s+(?:(?:trailing|extra|missing|wrong|stray|double|single)\\s+)?\0(?!period)`,
    // "Delete that new line about the bus", "you forgot one comma", "remove this colon"
    `${wholeWords('this|that|another')}\\s+\0(?:excl|new|line)`,
    `${wholeWords(`${CHANGES}|drop|take out|swap|change|keep|forgot|missed`)}\\s+(?:one|this|that|another|the (?:first|second|third|last|other))\\s+(?!\0period|(?<=this |that )\0quest)\0`,
    `(?:(?<=\\w\\s+)${wholeWords('the|an?')}|${wholeWords(BEFORE_PERIOD)})\\s+\0period`,
    // "Press Control comma to open it", "the line has comma at the end"
    `${wholeWords(`${CHANGES}|press|has|control|ctrl|command|shift`)}\\s+(?!\0period)${NAME}\\s+${wholeWords('at|in|on|to|for|and|or|after|before|between|as')}`,
    `\0[\\s-]+${wholeWords('separated|delimited|cancer|disease|surgery|screening')}|\0 needed|\0new line\0 (?:item|character)|\0dash\0 (?:to|off|out|into)\\s`,
    // "A mad dash for the door", "the doctor checked his colon"
    `${wholeWords('(?:the|an?) [a-z-]+')}\\s+\0dash\0 (?:for|from|of|home|across)\\b|${wholeWords('his')}\\s+\0colon`,
  ].join('|'),
  'i',
);

/** So far there is no more than "the second" or "after the cooling off". But "the car stopped" is a sentence. */
const NO_SENTENCE =
  /(?:^|[.,:;!?…])\s*(?:(?:in|over|for|after|before|within|until) )?(?:the|an?|my|your|our|their|its|this|that|what|which)(?: [a-z-]+)?(?: (?![a-z]+ed\s*$)[a-z-]+)?\s*$/i;
const BEGINS =
  /^\s+(?:i|we|you|he|she|it|they|there|the|an?|these|those|my|your|his|her|our|their|please|then|now|can|could|but|so|thanks?|let|this is|(?:я|мы|ты|вы|он[аио]?|это|как|где|когда|кто|что|почему|а|и|но|у|мне|нам|вам|тебе|можно|давай|жду|спасибо)(?= ))(?![a-z])/i;
/** "The period of", "the period ended", "the period starts". */
const GOES_ON =
  /^\s+(?:of|from|to|between|for|in|after|before|with|is|was|will|would|has|had|must|[a-z]+(?:[^is]s|ed))\b/i;

/** Whether one sentence can end and another begin here. Who says one full stop says the last one, too. */
function endsSentence({ left, right, endsInStop }: Row): boolean {
  // A small "a" begins no sentence: it is a letter.
  if (/^a\s*$/.test(left)) return true;
  if (NO_SENTENCE.test(left)) return endsInStop && BEGINS.test(right);
  return BEGINS.test(right) || (endsInStop && !GOES_ON.test(right));
}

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

/** "Где дефис то", "из дефис за": of a sign one would say "из дефиса". */
const PARTICLE =
  /(?<![а-яё])(?:из|по|во|кое)\s+\0дефис\s+[а-яё]|\0дефис\s+(?:то|либо|нибудь|таки|ка)(?![а-яё])/i;
/** "Северо дефис запад", "Иванова дефис Петрова". */
const COMPOUND = /(?:о|веб|интернет|\d)\s+\0|\0\s+[А-ЯЁ\d]/;

/** "Ты забыл закрыть скобку". */
const TO_BE_DONE = /(?:(?<![а-яё])(?:заб[ыу][а-яё]+|где|почему)|\bforg[eo]t to)\s+$/i;

/** Several names may stand in a row: "точка, новая строка". */
interface Row {
  readonly names: string;
  readonly signs: readonly string[];
  readonly left: string;
  /** All of it that was said before the names. */
  readonly sentence: string;
  readonly right: string;
  readonly isInAddress: boolean;
  /** The last that was said is the sign at a sentence's end. */
  readonly endsInStop: boolean;
}

/** "Точка А" is a place, and "точка А мы" begins a sentence. */
const beginsSentence = (right: string): boolean => /^\s+\p{Lu}(?:[\p{Ll}’'-]|\s+\p{L})/u.test(right);

/** Whether the words around the names speak of the signs. */
function isTold(row: Row): boolean {
  const { names, signs, sentence, right } = row;
  if (/^точка$/i.test(names) && beginsSentence(right)) return false;
  // "Какой новый абзац лучше?" The order is said between pauses, or at the end of what was said.
  if (/^новый\s/i.test(names) && /^\s+[а-яё]/.test(right)) return true;
  const isAmidWords = /^\s+(?:\p{Ll}|I\b)/u.test(right) && !/точка$/i.test(names);
  if (isAmidWords && /[.?!]$/.test(signs.join('')) && !endsSentence(row)) return true;
  const said = `${sentence}\0${names}\0${right.replace(/(?<=[.,:;!?…]).*$/s, '')}`.replace(/[«»]/g, '');
  return TOLD.test(said) || TOLD_IN_ENGLISH.test(said);
}

/** Nobody exclaims an order: "Это что, запятая?" */
const endsPhrase = ({ signs, right }: Row): boolean =>
  /^\s*(?:$|[,.:;…])/.test(right) || (/[?!]/.test(signs.at(-1) ?? '') && /^\s*[?!]/.test(right));
const beginsPhrase = ({ left }: Row): boolean => /(?:^|[,.:;!?…\n])\s*$/.test(left);

/** Amid words, where the engine sets no marks around it, a name is an order unless it is told of. */
function joinsWords(row: Row): boolean {
  const { names, signs, left, right } = row;
  if (isTold(row) || /^с\s/i.test(names)) return false;
  // Of "многоточие: это Барсик прошёлся" the engine has understood a word.
  if (/^[:;!?]/.test(right) && !right.startsWith(signs.at(-1) ?? '')) return false;
  if (/^дефис$/i.test(names)) return COMPOUND.test(`${left}\0${right}`);
  return beginsSentence(right) || !/^точка\s+\p{Lu}/u.test(names.toLowerCase() + right);
}

/** How many names at the beginning of a row are words, where the engine sets marks. */
function wordsAmongMarks(row: Row): number {
  const { signs } = row;
  // Of "это важная точка. Точка." only the second can be a sign, and of "точка, запятая, тире" none.
  const clash = signs.findLastIndex(
    (sign, at) => /^[,.:;…]$/.test(sign) && /^[,.:;…\n]/.test(signs[at - 1] ?? ''),
  );
  if (clash > 0) return endsPhrase(row) && !beginsPhrase(row) ? clash : signs.length;
  const endsLine = signs.length > 1 && signs.some((sign) => sign.includes('\n'));
  const isOrder = beginsPhrase(row) ? endsPhrase(row) || endsLine : joinsWords(row);
  return isOrder ? 0 : signs.length;
}

/** Puts ORDER around the names that are orders. */
export function markOrders(text: string, commands: Commands): string {
  const name = wholeWords(commands.map(([phrase]) => phrase).join('|'));
  const signsIn = (names: string) =>
    (names.match(new RegExp(name, 'gi')) ?? []).map((each) => signOf(each, commands));
  /** Words and names by turns. */
  const parts = text.split(new RegExp(`(${name}(?:[\\s,.:;!?…]+${name})*)`, 'i'));
  const endsInStop =
    /[.?!]$/.test(signsIn(parts.at(-2) ?? '').join('')) && /^[\s.?!]*$/.test(parts.at(-1) ?? '');
  const rows = parts.flatMap((names, at): Row[] => {
    const [signs, left = '', right = ''] = [signsIn(names), parts[at - 1], parts[at + 1]];
    const isInAddress = isWithinNumber(left, parts.slice(at + 1).join(''), names);
    const sentence = parts
      .slice(0, at)
      .join('')
      .replace(/^.*[.:;!?…]/s, '');
    return at % 2 ? [{ names, signs, left, sentence, right, isInAddress, endsInStop }] : [];
  });
  const isPunctuated = /[.,:;!?…](?:\s|$)/.test(text);

  function wordsIn(row: Row): number {
    const { signs, left } = row;
    // "Наш банк Точка": a capital within a sentence makes a name.
    if (/^Точка$/.test(row.names) && /[^\s.!?…]\s*$/.test(left)) return 1;
    if (/[()[\]«»“”]/.test(signs.join(''))) return TO_BE_DONE.test(left) ? signs.length : 0;
    if (row.isInAddress) return 0;
    if (PARTICLE.test(`${left}\0${row.names}${row.right}`)) return 0;
    // "What is the notice period question mark"
    if (/^\.[.?!]$/.test(signs.join(''))) return 1;
    if (isPunctuated) return wordsAmongMarks(row);
    return isTold(row) ? signs.length : 0;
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
