// Whether a message only tells the agent to go on with what it was asked for: "Sorry, go on", "Try again".
import { holds, plain, saysOnly } from './says-only.ts';

const phrases = (...said: string[]) => new RegExp(`(?<!\\p{L})(?:${said.join('|')})(?!\\p{L})`, 'gu');

/** Each asks for the same once more. */
const AGAIN = phrases(
  "try|again|once more|retry|resume|finish|let's continue|pick up|keep (?:going|working)",
  'еще раз|снова|заново|повтори|доделай|доделывай|закончи|заканчивай|продолжим|продолжаем|продолжать',
  'շարունակենք|փորձիր|փորձեք|կրկին|նորից|մեկ անգամ էլ|կրկնիր|կրկնեք|ավարտիր|ավարտեք',
  // "The picture is ready, put it in": where to is said in the plan.
  '(?<=^(?:sorry[,.!]* )+)(?:(?:and|и) )?(?:(?:put|insert) (?:it|them)(?: in| there)?|(?:по|в)?ставь(?: ее| его| их)?(?: туда)?|вставляй(?: ее| его| их)?|դիր(?:եք)?)(?=[\\s.!։]*$)',
);
/** Beside "Go on" these only tell why. */
const WHY = phrases(
  // What the work is called, and whom it is asked of.
  '(?:with )?(?:the|your|this) (?:work|task|job|plan)|working|what you (?:started|were doing)|(?:can|could|would|will) you',
  '(?:эту |свою )?(?:работу|задачу|начатое|выполнение)|выполнять план|то,? что начала?|с места остановки|с?можешь',
  'աշխատանքը|առաջադրանքը|կարող ես',
  'now|теперь|сейчас|հիմա',
  "i(?:'m| am) (?:back|here)(?: (?:now|again))?|(?:it|that's|this) (?:should )?works?(?: (?:now|again))?|it should work(?: now)?",
  '(?:the|my) (?:laptop|computer|phone|battery|power|internet|line) (?:died|ran out|went (?:off|out|down)|fell asleep|was (?:off|empty|down|gone))',
  'я (?:тут|здесь|вернул(?:ся|ась))|(?:сейчас |теперь )?(?:должно|все) (?:за)?работа(?:ть|ет|ло)|свет (?:дали|включили)',
  '(?:ноутбук|компьютер|телефон|батарея|аккумулятор|зарядка|интернет|связь|свет) (?:сел[а]?|выключил(?:ся|ась)|пропал[а]?|уснул|завис|отключил(?:ся|ась|и)|разрядил(?:ся|ась)|восстановил(?:ся|ась)|заработал[а]?)',
  "^(?:it's |that's |уже |все )?(?:ready|done|готов[аоы]?|պատրաստ է)(?=[,.!])",
  "(?:from )?where you (?:stopped|left off|were)|you (?:stopped|(?:didn't|haven't) finish(?:ed)?)|i'm still waiting",
  '(?:i )?(?:(?:accidentally|just) )?(?:pressed|hit|clicked|stopped you)(?: on)?(?: (?:the|stop|wrong|button|one))*(?: (?:by (?:mistake|accident)|accidentally))?',
  '(?:(?:the|my) \\p{L}+ )?\\p{L}+ (?:is|are) still (?:missing|not there)|wrong button|my mistake',
  '(?:the|my) \\p{L}+ (?:(?:is|are) (?:now )?(?:there|here|ready|done|back|online)(?: (?:up|now|again))*|(?:has|have) (?:come|arrived))',
  "(?:i(?:'ve| have)? )?(?:freed|cleared|made)(?: up)?(?: (?:some|more|enough|the|disk))* (?:space|room|disk)",
  "there(?:'s| is)(?: (?:some|more|enough))* (?:space|room)(?: (?:now|again))?",
  "i(?:'m| am|'ve| have)? (?:signed|logged) in(?: (?:now|again))?",
  '(?:с того (?:же )?места,? )?где (?:ты )?остановил(?:ся|ась)|с того же места',
  'ты (?:остановил(?:ся|ась)|не (?:закончил|доделал)а?)|не туда нажала?',
  '(?:я )?(?:(?:случайно|нечаянно|просто) )?(?:нажала?|остановила?)(?: (?:на|не туда|не ту кнопку|кнопку|стоп|тебя))*(?: (?:случайно|нечаянно))?',
  '\\p{L}+ (?:все еще|еще|до сих пор|так и) нет',
  '\\p{L}+ (?:уже )?(?:готов[аоы]?|есть|на месте|здесь|при(?:шел|шл[аои]|ехал[аои]?))',
  '(?:я )?(?:уже )?(?:освободил|расчистил|почистил)а?(?: (?:немного|место|места|диск|на диске))*',
  '\\p{L}+ (?:уже |снова |опять )?(?:появил|освободил|вернул)(?:ся|ась|ось|ись)',
  '(?:я )?(?:уже |снова |опять )?вош(?:ел|ла)(?: снова| опять)?',
  '(?:այնտեղից,? )?որտեղ կանգ (?:ես առել|առար)|կանգ առար|\\p{L}+ դեռ չկան?',
  '\\p{L}+ (?:արդեն )?(?:պատրաստ (?:է|են)|կան?|եկավ|եկան|եկել (?:է|են))',
  '(?:սխալմամբ|պատահաբար) (?:սեղմեցի|կանգնեցրի)(?: քեզ)?',
  '(?:տեղ )?ազատեցի(?: տեղ)?|նորից մուտք գործեցի',
);

/** In characters. */
const LONGEST = 100;

export function saysGoOn(text: string): boolean {
  if (text.length > LONGEST) return false;
  // "Can you continue?" is an order.
  const order = text.replace(/^(\s*(?:(?:can|could|would|will) you|с?може(?:шь|те)) [^?]*)\?\s*$/i, '$1');
  const said = plain(order).replace(WHY, 'sorry').replace(AGAIN, 'hurry');
  return holds(said, 'go', 'cheer') && saysOnly(said, 'go', 'cheer', 'yes', 'good', 'sorry');
}
