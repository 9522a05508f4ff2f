const LOOKS =
  "(?:let me|i['’]ll)(?: \\p{L}+)? (?:check|confirm|count|find|have|look|open|read|search|see|take|verify)" +
  '|checking|looking|counting|one moment|минутку|секунду|(?:по)?смотрю|(?:вз|за)?гляну|проверя?ю|узнаю' +
  '|уточню|выясню|(?:по)?ищу|найду|(?:по|пере|под)?считаю|կստուգեմ|կնայեմ|կհաշվեմ';
const PROMISE = new RegExp(`^(?=.{1,100}$).*(?<!\\p{L})(?:${LOOKS})(?!\\p{L})`, 'iu');

/** "Let me check." in reply to a question: what the agent says next answers it, too. "I'll go on" follows an answer. */
export const promisesAnswer = (reply: string): boolean => PROMISE.test(reply.trim());
