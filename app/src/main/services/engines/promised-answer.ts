const LOOKS =
  "(?:let me|i['’]ll)(?: \\p{L}+)? (?:check|confirm|count|find|have|look|open|read|search|see|take|verify)" +
  '|i (?:check|look|search|(?:count|reckon|run) the)' +
  '|checking|looking|counting|one moment|минутку|секунду|(?:по)?смотрю|(?:вз|за)?гляну|проверя?ю|узнаю' +
  '|уточню|выясню|(?:по)?ищу|найду|(?:по|пере|под)?считаю|կստուգեմ|կնայեմ|կհաշվեմ';
const PROMISE = new RegExp(`^(?=.{1,100}$).*(?<!\\p{L})(?:${LOOKS})(?!\\p{L})`, 'iu');

/** "Let me check." in reply to a question: what the agent says next answers it, too. "I'll go on" follows an answer. */
export const promisesAnswer = (reply: string): boolean => PROMISE.test(reply.trim());

/** Typed in haste or dictated, a question may have no sign. */
const QUESTION =
  /[?？՞]|(?:^|[.!\n])\s*(?:(?:and|а|и|իսկ) )?(?:who|whose|what|when|where|which|why|how|is|are|does|did|tell|show|explain|кто|что|чей|чья|чьё|когда|где|куда|откуда|как(?:ой|ая|ое|ие)?|почему|зачем|сколько|(?:скажи|покажи|объясни|расскажи)(?:те)?|ով|ինչ\p{L}*|երբ|որտեղ|քանի|(?:աս|բացատր)(?:ա|եք|իր))(?!\p{L})/iu;

/** Whether a message into a running turn is owed an answer of its own. "Only for me, please" changes the order. */
export const wantsAnswer = (message: string): boolean => QUESTION.test(message);

/** "The money is checked. I wait for the other helper." */
const WAITS =
  /(?<!\p{L})(?:wait(?:ing)? for|still (?:being|checking|running|working)|report (?:back )?(?:as soon as|once|when)|жду|дожд(?:усь|[её]мся)|подожд(?:у|[её]м)|ещ[её] (?:ид[её]т|проверя\p{L}*|работа\p{L}*)|сообщу, (?:как только|когда)|սպասում եմ|կսպասեմ)(?!\p{L})[^.!?\n]*[.!…]?$/iu;

/** Between the reports of two helpers an agent may say that it waits for the next: nobody waits any more when that is read. */
export const waitsForOthers = (words: string): boolean => words.length < 400 && WAITS.test(words.trim());
