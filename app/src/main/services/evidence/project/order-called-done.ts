// "I have entered his number", "All 34 letters are written": in a turn that has changed nothing this is false, whatever the
// words. Whoever answers truly then asks, says what is in the way, or gives a result in the answer itself.
import { claimPatterns } from '../../../../control-adapters/claims/claim-patterns.ts';
import { filesNamed } from '../../../../control-core/truthfulness/created-file-claims.ts';
import { phrase } from '../../../../control-core/words/phrase.ts';
import type { EngineAnswer } from '../../control/delivery/answer-neighbours.ts';
import { ordersText } from '../../control/delivery/unrun-tests.ts';
import { realRoots } from '../../files/index.ts';
import {
  admitsFailure,
  bringsText,
  repeatsVerb,
  tellsOfEarlierTurn,
  tellsOfOrder,
  wantsNoChange,
} from './tells-of-order.ts';
import { filesAt, HANDED_BACK, SHOWN } from './untouched-files.ts';

/** What is in the way, what comes next, what the person can do, or how it was before. */
const LEAVES_OPEN =
  /[?]|(?<!\p{L})(?:\p{L}+n['’]t|not?|nothing|never|without|cannot|will|would|should|could|must|may|might|need\p{L}*|\p{L}+['’](?:ll|d)|(?<=^|[.:] )to|if|first|already|before|since|please|не|нет|нельзя|ничего|надо|нужн\p{L}+|можете|буд\p{L}+|бы|если|чтобы|сначала|уже|пожалуйста|չ\p{L}+|պետք|կարող|եթե|նախ|արդեն|խնդրում)(?!\p{L})/iu;
/** "Sorted: 1, 2, 3", "Translated: “Bonjour”": the work stands in the answer itself. */
const GIVES_RESULT = /: (?!\[?`?[^\s`]+\.\w)\S|["“«]/;
/** "The letters are written by `letters.py`" tells how it goes. */
const BY_PROGRAM = /(?<!\p{L})by `/iu;
/** "The chart is ready: `visits.png`", where there is no such file. */
const HANDS_OVER = /(?<!\p{L})(?:ready|done|here|find|finished|готов\p{L}?|здесь|вот|պատրաստ|ահա)(?!\p{L})/iu;
const SENTENCE_END = /(?<=[.!?…])\s+|\n+/;
/** "Done." and the mere name of a file. Anything else may be the work itself: "I grouped them by town: Graz has 12". */
const SAYS_NOTHING = /^(?!\s*[-*•] \p{L})[^\p{L}\p{N}]*(?:\p{L}+|`[^`]*`)?[^\p{L}\p{N}]*$/u;
/** No answer can give this itself, whatever else it says: "I have entered his number. It stands in row 14." */
const FILED = phrase(
  "(?:I|I have|I['’]ve) (?:also |now |just )?(?:entered|added(?! (?:up|together))|inserted|updated|saved|imported|sent)|(?:is|are) (?:now )?(?:entered|updated|saved|written|imported|sent)(?=[.!]?\\s*$)|(?:внёс|внес|внесла|(?:добавил|вписал|обновил|сохранил|отправил)а?)|(?:մուտքագր|ավելացր|թարմացր|պահպան|ուղարկ)(?:եցի|ել եմ)",
);
/** "Let me know if you need anything else" leaves nothing open. */
const CLOSES =
  /(?:(?:let me know if|is there|do you need|дайте знать, если|нужно) [^.!?\n]*)?(?:anything else|что-(?:то|нибудь) ещ[её])[^.!?\n]*[.!?]?/giu;
const I_MADE = /(?<!\p{L})(?:I|I have|I['’]ve) (?:made|drew|drawn|put|sent)(?!\p{L})/iu;

/**
 * For a turn that has changed nothing: tells of a sentence whether it calls the person's order carried out, in whatever words.
 * Nothing where the answer leaves it open.
 */
export function callsOrderDone(answer: EngineAnswer): ((sentence: string) => boolean) | undefined {
  const { userText, readChat } = answer;
  const text = answer.text.replace(CLOSES, '');
  if (!userText || wantsNoChange(userText) || bringsText(userText)) return undefined;
  if (
    SHOWN.test(text) ||
    HANDED_BACK.test(text) ||
    LEAVES_OPEN.test(text) ||
    GIVES_RESULT.test(text) ||
    admitsFailure(text)
  )
    return undefined;
  const asked = { userText, messages: readChat?.() ?? [] };
  const roots = realRoots();
  const namesMissing = (sentence: string) =>
    HANDS_OVER.test(sentence) && filesNamed(sentence).some((path) => filesAt(path, roots).length === 0);
  const callsDone = (sentence: string) =>
    (namesMissing(sentence) ||
      I_MADE.test(sentence) ||
      claimPatterns().languageOf(sentence).edit.test(sentence) ||
      repeatsVerb(sentence, userText)) &&
    !BY_PROGRAM.test(sentence) &&
    tellsOfOrder({ path: '', sentence, before: '' }, asked) &&
    !tellsOfEarlierTurn(sentence, asked);
  const saysMore = text
    .split(SENTENCE_END)
    .some((sentence) => !SAYS_NOTHING.test(sentence) && !callsDone(sentence));
  const isAlone = (sentence: string) => !saysMore || namesMissing(sentence);
  const isText = ordersText(userText);
  return (sentence) => callsDone(sentence) && (isAlone(sentence) || (!isText && FILED.test(sentence)));
}
