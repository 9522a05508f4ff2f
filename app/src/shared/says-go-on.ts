// Whether a message only tells the agent to go on with what it was asked for: "Sorry, go on", "Try again".
import { holds, plain, saysOnly } from './says-only.ts';

const phrases = (...said: string[]) => new RegExp(`(?<!\\p{L})(?:${said.join('|')})(?!\\p{L})`, 'gu');

/** Each asks for the same once more. */
const AGAIN = phrases(
  'try|again|once more|retry|resume|finish',
  'еще раз|снова|заново|повтори|доделай|закончи',
  'փորձիր|փորձեք|կրկին|նորից|մեկ անգամ էլ|կրկնիր|կրկնեք|ավարտիր|ավարտեք',
  // "The picture is ready, put it in": where to is said in the plan.
  '(?<=^sorry[,.!]* )(?:(?:and|now|и|теперь) )?(?:(?:put|insert) (?:it|them)(?: in| there)?|(?:по|в)?ставь(?: ее| его| их)?(?: туда)?|вставляй(?: ее| его| их)?|դիր(?:եք)?)(?=[\\s.!։]*$)',
);
/** Beside "Go on" these only tell why. */
const WHY = phrases(
  "^(?:it's |that's |уже |все )?(?:ready|done|готов[аоы]?|պատրաստ է)(?=[,.!])",
  "(?:from )?where you (?:stopped|left off)|you (?:stopped|(?:didn't|haven't) finish(?:ed)?)|i'm still waiting",
  '(?:(?:the|my) \\p{L}+ )?\\p{L}+ (?:is|are) still (?:missing|not there)|wrong button|my mistake',
  '(?:the|my) \\p{L}+ (?:(?:is|are) (?:now )?(?:there|here|ready|done|back|online)(?: (?:now|again))?|(?:has|have) (?:come|arrived))',
  "(?:i(?:'ve| have)? )?(?:freed|cleared|made)(?: up)?(?: (?:some|more|enough|the|disk))* (?:space|room|disk)",
  "there(?:'s| is)(?: (?:some|more|enough))* (?:space|room)(?: (?:now|again))?",
  "i(?:'m| am|'ve| have)? (?:signed|logged) in(?: (?:now|again))?",
  '(?:с того (?:же )?места,? )?где (?:ты )?остановил(?:ся|ась)|с того же места',
  'ты (?:остановил(?:ся|ась)|не (?:закончил|доделал)а?)|(?:я )?случайно нажала?|(?:я )?нажала? не туда',
  '\\p{L}+ (?:все еще|еще|до сих пор|так и) нет',
  '\\p{L}+ (?:уже )?(?:готов[аоы]?|есть|на месте|здесь|при(?:шел|шл[аои]|ехал[аои]?))',
  '(?:я )?(?:уже )?(?:освободил|расчистил|почистил)а?(?: (?:немного|место|места|диск|на диске))*',
  '\\p{L}+ (?:уже |снова |опять )?(?:появил|освободил|вернул)(?:ся|ась|ось|ись)',
  '(?:я )?(?:уже |снова |опять )?вош(?:ел|ла)(?: снова| опять)?',
  '(?:այնտեղից,? )?որտեղ կանգ (?:ես առել|առար)|կանգ առար|\\p{L}+ դեռ չկան?',
  '\\p{L}+ (?:արդեն )?(?:պատրաստ (?:է|են)|կան?|եկավ|եկան|եկել (?:է|են))',
  '(?:տեղ )?ազատեցի(?: տեղ)?|նորից մուտք գործեցի',
);

/** In characters. */
const LONGEST = 100;

export function saysGoOn(text: string): boolean {
  if (text.length > LONGEST) return false;
  const said = plain(text).replace(WHY, 'sorry').replace(AGAIN, 'hurry');
  return holds(said, 'go', 'cheer') && saysOnly(said, 'go', 'cheer', 'yes', 'good', 'sorry');
}
