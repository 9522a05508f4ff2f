// What people say in place of the buttons' names, one phrase after the other or alone. Who reads VARNOLT in one language
// may speak another.

/** These also say how: "Верно переведите", "Сделай, пожалуйста, красиво". */
export const RIGHT = 'верно, правильно, точно, нормально, здорово';
export const MANNER =
  'красиво, классно, круто, идеально, как надо, (?:как я (?:и )?|так я и |(?:именно )?это я и )(?:хотел|просил|сказал|говорил|имел)а?(?: в виду)?';

const PHRASES = {
  accept: [
    `${RIGHT}, ${MANNER}, принять, принимаю, принимаю работу, даю добро, еще раз да, плюс, идет, лады, договорились, по рукам, решено, (?:все )?так и (?:есть|надо|нужно), давай так, пус(?:ть|кай) (?:все )?(?:так|так и будет|будет так|так будет), все совпадает, принято, да, да на всё, пожалуй, ага, угу, ок, окей, ok, ладно, согласен, согласна, подтверждаю, утверждаю, одобряю, разрешаю, именно, конечно, разумеется, естественно, безусловно, само собой, принимается, поддерживаю, я за, добро, с богом, славно, ладненько, хорошо, хороший, отлично, отличный, замечательно, прекрасно, чудесно, норм, супер, класс, огонь, топ, четко, шикарно, зачёт, без проблем, без вопросов, красота, какая красота, красота какая, доволен, довольна, лучше не бывает, нравится, понравилось, годится, пойдёт, подходит, устраивает, всё так, то что нужно, то что надо, (?:(?:верн|правильн|хорош|отличн|прекрасн)(?:ый|ая|ое|ее|ые|ие)), (?:я )?(?:(?:же|ведь|уже) )+(?:согласил(?:ся|ась)|подтвердила?|разрешила?), (?:(?:ты|вы) )?(?:все )?правильно понял[аи]?, не возражаю, не против, хорошая идея, отличная идея`,
    "accept, accepted, i accept, yes, y, yea, ya, k, kk, confirm, confirmed, i confirm, affirmative, certainly, totally, indeed, deal, spot on, awesome, wonderful, fantastic, brilliant, beautiful, lovely, amazing, no objections, (?:you|you've) got it(?: right)?, about right, sounds like a plan, yes to all, yes to all of them, yeah, yep, yup, alright, agreed, i agree, all right, good, great, fine, ok, okay, perfect, excellent, exactly, absolutely, definitely, correct, that works, works for me, i like it, sure, sure thing, of course, good to me, (?:you're )?good to go, fine to me, fine by me, lgtm, approved, i approve, cool, nice, (?:i'm )?(?:happy|fine|good|cool|ok|okay) with (?:it|this|that|(?:the|this|your) plan), (?:that's|exactly|that's exactly) what i (?:want(?:ed)?|asked for|meant), (?:good|great|nice|excellent|perfect) idea, love it, i love it, i like that, that would be great, very well, no problem, by all means, right, i want that, yes i do, fine with me",
    'ընդունել, ընդունում եմ, այո, հա, եղավ, համաձայն եմ, ճիշտ է, ամեն ինչ ճիշտ է, լավ, լավ է, շատ լավ, շատ լավ է, հիանալի է, իհարկե, ok, լավ պլան է',
  ],
  // Only where a yes lets the agent go on: "Do it", said to an agent that can't, accepts nothing.
  goOn: [
    'давай, делай, сделай, сделаем, делать, сделать, выполняй, начни, начинай, начать, начинать, приступай, приступать, действуй, продолжай, идём дальше, попробуй, попробуем, валяй, создай, создавай, создать, создавать, пиши, запиши, записывай, записать, сохрани, сохраняй, сохранить, можно, можешь, можете, поехали, погнали, вперёд, go, го, жги, жми, дерзай, начнем, приступим, за дело, за работу, вноси(?: изменения| правки)?, применяй, примени, пус(?:ть|кай) буд(?:ет|ут), да хочу, да надо, да нужно, работай, (?:выполн[а-я]+|сохран[а-я]+|нач[а-я]+|давай) (?:этот )?план',
    "go on, carry on, get on with it, get going, get started, let's get started, make it happen, get it done, apply, (?:make|save) (?:the|these) changes?, go ahead, do it, do all of it, do that, continue, proceed, start, create it, write it, save it, create the file, save the file, go for it, let's go, let's do it, let's do that, go, please do, go right ahead, ship it, let's do this, make it so, begin, you can start, you can begin, you may start, you may begin",
    'շարունակիր, շարունակեք, առաջ, սկսիր, սկսեք, արա, արեք, ստեղծիր, ստեղծեք, գրիր, գրեք, պահպանիր, պահպանեք, go, անենք, արի անենք, կարելի է',
  ],
  // The clear yes, behind which any order repeats what was proposed. "Ok, delete it" may be the next wish.
  yes: [
    'да, ага, угу, конечно, принимаю, согласен, согласна',
    'yes, yea, yeah, yep, yup, sure, agreed, accept',
    'այո, հա, իհարկե',
  ],
  // Where a yes takes back what was done: "Looks good" would mean the opposite.
  undo: [
    'принять, принимаю, да, ага, откатить, откати, откатывай, верни',
    'accept, i accept, yes, yeah, yep, revert, revert it, revert them, undo, undo it, restore, restore it',
    'ընդունել, ընդունում եմ, այո, հետ բեր, հետ բերեք',
  ],
  // Only a result is accepted by thanks.
  thanks: [
    'спасибо, большое спасибо, огромное спасибо, спасибо большое, спасибо огромное, спасибо тебе большое, спасибо вам большое, спасибо вам огромное, благодарю',
    'thanks, thanks a lot, many thanks, thank you, thank you very much',
    'շնորհակալություն, շատ շնորհակալություն, շնորհակալ եմ',
  ],
  // Like thanks, but "Да, всё работает" takes nothing back.
  praise: [
    'готово, ура, лучше всех, (?:ты|вы) лучши[йе], (?:какой )?молодец, молодцы, умница, умничка, красава, красавчик, отличная работа, хорошая работа, работает, в порядке, на месте',
    'well done, (?:good|great|nice|excellent) (?:job|work)',
    'ապրես, ապրեք',
  ],
  // To a plan "Так и оставь" says that nothing is to be done.
  result: [
    `(?:давай )?так и остав(?:ь|им|ляй|ляем), (?:давай )?остав(?:ь|им|ляй|ляем) (?:все )?(?:так|как есть)
    пус(?:ть|кай) (?:все )?так (?:и )?остан?ется, давай принима(?:ю|ем), беру, (?:какая )?прелесть
    (?:хорошо|красиво|здорово|отлично|прекрасно|чудесно|замечательно|славно) (?:(?:ты|вы|все|это) )*(?:(?:написал|сделал|нарисовал|придумал|поработал|постарал(?:ся|ась))[аи]?|вышло|получилось)`,
    "(?:let's )?(?:leave|keep) it (?:like that|that way|as it is|at that)",
    'թող այդպես (?:էլ )?(?:մնա|լինի), թողնենք այդպես',
  ],
  reject: [
    'отклонить, отклоняю, нет, не принимаю, не согласен, не согласна',
    "reject, i reject, no, i don't accept, i don't agree",
    'մերժել, մերժում եմ, ոչ, չեմ ընդունում, համաձայն չեմ',
  ],
  allow: [
    'разрешить, разрешаю, разрешай, разрешено, разрешаю и (?:все )?остальное(?: тоже)?, разрешаю все остальное, разрешаю все что нужно, разрешаю (?:запуск|заказ)',
    'allow, allowed, i allow, allow it, i allow it, allow all, allow them all, allow (?:this )?and the rest(?: too)?',
    'թույլատրել, թույլատրում եմ, թույլ եմ տալիս',
  ],
  // Right after a yes to another step.
  also: [
    'тоже, и это, и этот, и этот файл, и эту, этот тоже, эту тоже, и его, его тоже',
    'this too, that too, this one too, that one too, and this, and that, and this one, and that one, and this too, and that too, and this one too, and that one too, this one as well, that one as well',
    'սա էլ, դա էլ, սա նույնպես, դա նույնպես, և սա, և դա, և սա էլ, և դա էլ',
  ],
  // The link on a card that allows its whole class of actions.
  allowSuch: [
    'разрешать такие действия, разрешить такие действия, разрешаю такие действия, разрешаю все такие действия',
    'allow such actions, i allow such actions, allow all such actions',
    'թույլատրել նման գործողությունները, թույլատրում եմ նման գործողությունները',
  ],
  // To a command's card, and to a change's, these say as much.
  run: [
    'выполнить, выполняй, выполни, запустить, запускай, запусти',
    'run it, execute it',
    'կատարիր, կատարեք, գործարկիր, գործարկեք',
  ],
  change: ['изменить, меняй, правь', 'apply it, make the change', 'փոխիր, փոխեք'],
  // To an order's card, whose price is shown.
  order: [
    'закажи, заказывай, заказать, сделай этот заказ, сделать этот заказ, сделай заказ, делай заказ, оформляй(?: заказ)?, плати, оплачивай, оплачиваю, оплати, покупай, купи, плачу, заплачу',
    "order it, place it, place the order, place this order, buy it, pay, pay for it, i'll pay",
    'պատվիրիր, պատվիրեք, կատարիր պատվերը, կատարիր այս պատվերը',
  ],
  deny: [
    'не разрешаю, не разрешай, нельзя, не надо, не нужно, отмена, отмени, не выполняй, не создавай, не сохраняй, не меняй, не заказывай',
    "deny, i deny, deny it, don't, don't order it, cancel, cancel it",
    'չեմ թույլատրում, պետք չէ',
  ],
  // Said while the agent works, these take the wish back.
  callOff: [
    `стоп, стой, хватит, отбой, (?:я )?передумал[аи]?, забудь(?: об этом)?, не делай(?: этого)?
    ничего не (?:делай|меняй|трогай), (?:все )?остав(?:ь|им|ляй) (?:все )?(?:так|как (?:было|есть))`,
    `stop, never ?mind, forget (?:about )?it, don't do (?:it|that|anything), don't change (?:it|anything)
    leave (?:it|everything)(?: alone| as it (?:is|was))?, i(?:'ve)? changed my mind`,
    'կանգնիր, մի արա, մի փոխիր, (?:թող )?մնա ինչպես կա',
  ],
} as const;

type Meaning = keyof typeof PHRASES;
export const MEANINGS = Object.keys(PHRASES) as Meaning[];

/**
 * What goes along with an answer, and alone is none. The letters stand for these words in the rules of `says-only.ts`.
 */
export const BESIDE = {
  // Politeness, impatience and talk, which ask for nothing.
  f: [
    `пожалуйста, будь (?:так )?добра?, будь другом, прошу, ради бога, claude, клод, codex, ой, ах, ох, вау
    блин, черт, елки, господи, боже, боже мой, слава богу, в общем, значит, итак, не вопрос, так, так и, вот
    вот и, дальше, очень, совершенно, абсолютно, полностью, вполне, меня, тебе, вам, вас, получилось, звучит
    наконец, по (?:этому )?плану
    как (?:ты |вы )?(?:и )?(?:напис|предл|опис|реш|указ|договарив)[а-я]+
    (?:только |можно )?(?:по)?(?:быстре|скоре|живе|шустре)[ей]
    (?:только )?(?:быстро|срочно|бегом|мигом|живо|немедленно), прямо сейчас, сейчас же, поторопись
    поторапливайся, шевелись, (?:только )?не (?:тяни|томи|тормози|медли|затягивай|отвлекайся|стесняйся|бойся)
    (?:(?:только|больше|хватит) )*(?:не спрашивай|спрашивать)(?: меня)?(?: больше| каждый раз)?
    (?:я )?жду(?: результата?)?`,
    `please, pls, plz, claude, codex, oh, it is, it's, that's it, why not
    as (?:you (?:said|wrote|suggested|proposed)|written|planned|proposed), cheers, no worries, anyway, just
    very, really, so much, that, that's, with that, already, finally, at last, hurry, hurry up, quick, quickly
    fast, faster, asap, right away, right now, come on, for (?:god|heaven|goodness)'s sake, i'm waiting
    (?:don't|do not|stop|no need to) ask(?:ing)?(?: me)?(?: again| any ?more| every time)?`,
    `խնդրում եմ, այդպես, այդպես էլ, դե, արդեն, արագ, շուտ, վերջապես, (?:այլևս|էլ) մի հարց(?:րու|րեք)`,
  ],
  // Whom the person talks to. With a mere yes it may be somebody else in the room, and so may the talk that follows.
  q: [
    `(?:мо[йя] )?(?:мил(?:еньк)?(?:ый|ий|ая)|дорог(?:ой|ая)|родн(?:ой|ая)|голуб(?:чик|ушка)|дружо(?:к|чек)|душенька|солнышко)(?: мо[йя])?
    мо[йя] хорош(?:ий|ая), хорош(?:ий|ая) мо[йя], друг, дружище, шеф, коллега, ребята`,
    'man, dude, bro, mate, buddy, dear, my friend',
  ],
  w: [
    `слушай, это (?:совсем )?недорого, (?:мне )?не жалко
    понял, поняла, понятно, ясно, уж, (?:я )?(?:тороплюсь|спешу|опаздываю), (?:мне )?некогда, времени (?:нет|мало)
    нет времени, сколько можно(?: (?:спрашивать|ждать))?
    (?:чего|что) (?:ты |вы )?(?:ждешь|ждете|стоишь|тянешь|спрашиваешь|спрашиваете)`,
    "i'm in a hurry, what are you waiting for",
  ],
  // The person has said it before.
  b: [
    '(?:(?:я|же|уже|тебе|вам|ведь) )*(?:говорю|повторяю|(?:сказал|говорил|просил|разрешил|согласил|ответил)(?:а|ся|ась)?)(?: же| уже)*',
    '(?:like |as )?i(?: already| just)? (?:said|told you)(?: so| already)?',
  ],
  t: [
    'его, их, ее, это, эти, туда, сюда, везде',
    'it, them, these, those, in, there, here, everywhere',
    'դրանք, այնտեղ, ամենուր',
  ],
  // The file that the person has before them, which may be another one than the card's.
  d: [
    '(?:этот )?файл, (?:эту )?команду, эт(?:от|у) (?:документ|страницу|папку)',
    'this file, the file',
    'այս ֆայլը',
  ],
  p: ['(?:с )?(?:эт(?:от|им) )?план(?:ом)?', "(?:the |this |that |your )?plan(?:'s| is)?", 'պլանը'],
  a: ['все', 'all, all of (?:it|them|these|those), everything', 'բոլորը, ամենը'],
  n: ['теперь, тогда', 'now, then', 'ուրեմն'],
  i: ['я'],
  m: ['мне'],
  j: ['просто, что же?, so, simply'],
  s: ['ты, вы'],
  u: ['ну'],
  k: ['как'],
  z: ['уже, же'],
  c: ['и', 'and', 'և, ու'],
} as const;

export const wordsFor = (...meanings: readonly Meaning[]): string =>
  meanings.flatMap((meaning) => PHRASES[meaning]).join(', ');
