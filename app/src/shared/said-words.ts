// What people say in place of a card's buttons. An answer counts only when every word of it is listed here or stands on the
// card, so nothing may be listed that can turn a yes into something else: no "but", no "just", no "later". Who reads VARNOLT
// in one language may speak another.

const WORDS = {
  yes: `да ага угу конечно конешно обязательно непременно разумеется естественно безусловно
    принять принимаю согласен согласна согласны подтверждаю
    yes y yea yeah ya yep yup aye sure accept agree agreed affirmative confirm confirmed
    այո հա իհարկե ընդունել ընդունում համաձայն հաստատում`,
  // To the question whether to undo something, "Good" would mean the opposite.
  good: `ок окей принято принимается ладно ладненько ладушки лады добро добре идет хорошо отлично прекрасно
    замечательно чудесно славно норм нормально супер огонь четко шикарно идеально здорово верно правильно точно именно утверждаю одобряю поддерживаю годится
    подходит пойдет сойдет устраивает нравится понравилось доволен довольна договорились решено
    ok okay k fine good great perfect excellent exactly absolutely definitely totally certainly correct right righto
    alright indeed deal awesome wonderful fantastic brilliant beautiful lovely amazing lgtm cool nice accepted allowed approve approved super
    եղավ լավ ճիշտ հիանալի`,
  go: `давай делай сделай сделаем делать сделать выполняй начни начинай начать начинать начнем приступай приступать приступим
    действуй продолжай продолжи продолжить попробуй попробуем валяй создавай пиши записывай можно можешь можете поехали погнали побежали вперед жги жми
    дерзай работай хочу го
    go do doit proceed continue start begin apply ship
    շարունակիր շարունակեք շարունակել առաջ սկսիր սկսեք արա արեք ստեղծիր ստեղծեք գրիր գրեք անենք կարելի`,
  allow:
    'разрешить разрешать разрешаю разрешай разреши allow թույլատրել թույլատրում թույլատրիր թույլատրեք թույլ',
  such: 'such',
  run: 'выполнить выполни выполняй запустить запусти запускай կատարիր կատարեք գործարկիր գործարկեք',
  order: `закажи заказывай заказать оформляй плати оплати оплачивай оплачиваю заплачу покупай купи pay պատվիրիր պատվիրեք պատվերը`,
  undo: 'откатить откати откатывай верни revert undo restore բեր բերեք',
  thanks: `спасибо благодарю молодец молодцы умница умничка красава готово ура прелесть чудо блеск класс красиво получилось вышло написал
    написала сделал сделала работает
    done job work works շնորհակալություն շնորհակալ ապրես ապրեք`,
  keep: 'оставь оставим оставляем',
  too: 'тоже too one էլ նույնպես',
  no: `нет нельзя отмена отмени отклонить отклоняю no nope nah deny reject cancel ոչ մերժել մերժում`,
  /** Calls a step or the whole work off. A plan or a result is only turned down by a no. */
  stop: `стоп стой постой погоди подожди перестань прекрати хватит отбой передумал передумала забудь stop կանգնիր`,
  /** Said to an agent at work. */
  cheer: `жду подожду дальше повтори доделай доделывай закончи продолжим продолжаем продолжать
    hurry try retry resume finish շարունակենք փորձիր փորձեք կրկնիր կրկնեք ավարտիր ավարտեք`,
  sorry: 'извини прости упс sorry oops ներողություն կներես կներեք',
  /** Orders that repeat what the card proposes are read as these. The second lets the agent go on. */
  deed: 'deed doit',
  /** With a mere "Yes" these may be for somebody else in the room. */
  aside: `милый милая миленький дорогой дорогая родной родная голубчик голубушка дружок дружочек друг мой моя шеф ребята
    некогда тороплюсь спешу плачу man dude bro mate buddy dear`,
  /** Says nothing alone. */
  beside: `deed пожалуйста спасибо прошу ну вот так уж уже же ой ах ох господи значит итак очень совершенно абсолютно полностью
    вполне claude клод codex с это эти этот эту этим их его ее туда все планом надо нужно богом дальше наконец быстрее жду
    please pls plz oh wow it it's that that's this these those them the all of in let's very really hurry looks sounds
    խնդրում շնորհակալություն եմ է շատ դե արդեն տալիս ամեն ինչ դրանք բոլորը այդպես այնտեղ սա դա հետ`,
} as const;

export type Kind = keyof typeof WORDS;

const SETS = new Map(Object.entries(WORDS).map(([kind, words]) => [kind, new Set(words.split(/\s+/))]));
export const isKind = (word: string, ...kinds: readonly Kind[]): boolean =>
  kinds.some((kind) => SETS.get(kind)?.has(word));

/** Phrases that are read as one of these words. */
export const PHRASES: Readonly<Record<string, string>> = {
  оставь: `(?:leave|keep) it (?:like that|that way|as it is)|(?:все )?остав(?:ь|им|ляй) (?:все )?(?:так|как есть)`,
  no: `(?:я )?не (?:согласен|согласна|принимаю|разрешаю)|я против|не надо|не нужно|не стоит|ни за что|ни в коем случае
    |не сейчас|(?:лучше|пока) не (?:надо|нужно|стоит)|(?:better|rather) not|not now
    |no way|i don't (?:accept|agree|allow)|i don't want (?:it|this|that)(?=[.!]*$)|i(?:'m| am) against(?: (?:it|this|that))?|դեմ եմ|համաձայն չեմ|չեմ թույլատրում|չեմ ընդունում|պետք չէ`,
  стоп: `(?:ничего )?не (?:меняй|трогай)|(?:все )?остав(?:ь|им|ляй) (?:все )?как было|never ?mind|forget (?:about )?it
    |don't (?:do|change) (?:it|that|anything)|leave (?:it alone|(?:it|everything) as it was)|i(?:'ve)? changed my mind`,
  ok: `я не против|не против|не возражаю|без проблем|нет проблем|само собой|почему бы и нет|я за
    |возражений нет|нет возражений|все (?:в порядке|на месте)|(?:все|давай) так(?! (?:же|и))|пусть будет так|пусть так и будет|(?:(?:ты|вы) )?(?:все )?правильно понял[аи]?
    |(?:то,? что|именно это|(?<!й )все (?:так,? )?как) (?:надо|нужно|я (?:и )?(?:хотел|просил)[аи]?)
    |вот это (?:(?:уже|совсем) )?другое дело|(?:вот|ну) (?:так|теперь) (?:гораздо |намного )?лучше|(?:that's )?much better
    |very well|no problem|no objections|by all means|of course|sure thing|sure,? why not|good to go|(?:that )?works(?= for me)|that works|makes sense|sounds like a plan
    |yes to all|(?:that's|exactly) (?:exactly )?what i (?:want(?:ed)?|meant|asked for)`,
  such: `такие действия(?: в этом ответе)?|such actions(?: in this answer)?
    |նման գործողությունները(?: այս պատասխանում)?
    |(?:и )?(?:все )?(?:остальные|другие) такие же|(?:all )?the (?:others|rest) like (?:this|it)(?: too)?|(?:նաև )?մնացած նմանները`,
  отлично: "(?:i )?(?:like|love)(?= (?:it|this|that|the)(?!\\p{L}))|i(?:'m| am) happy with",
  go: 'go ahead and|go ahead|go on|go for|carry on|get going|get started|you can|you may|just do it',
  разрешаю: 'даю (?:добро|разрешение|согласие)|разрешаю (?:вам|тебе|я)|(?<=^(?:да,? )?)можно(?=[.!]*$)',
  // What runs a command or costs money is named whole: "The order looks good" orders nothing.
  запускай:
    '(?:run|execute) (?:it|this|that|them|the command)|(?:выполни|выполняй|выполнить|запусти|запускай) (?:эту )?команду',
  заказывай: `(?:order|buy) (?:it|this|that|them)|place (?:it|the order|this order)|pay for it|i'll pay
    |(?:делай|сделай|сделать|оформляй) (?:этот )?заказ`,
  уж: `чего уж там|сколько (?:же )?можно|тьфу(?: ты)?|елки-палки|блин|черт(?: возьми| побери)?|боже(?: мой)?
    |(?:oh,? )?for (?:goodness|god's|heaven's|pete's) sake|oh my god|damn(?: it)?`,
  hurry:
    "come on|keep (?:going|working)|pick up(?= where)|hurry up|take your time|i'm waiting|не спеши|не торопись",
  too: '^(?:и|and|և)(?= (?:это|этот|эту|его|ее|this|that|սա|դա)(?: тоже| too)?[.!։]*$)',
  прелесть: 'как(?:ая|ое|ой) (?:красота|прелесть|чудо|блеск)|(?:красота|прелесть)(?: какая)?|what a beauty',
  спасибо: `(?:большое |огромное )?спасибо(?: тебе| вам)?(?: большое| огромное)?
    |(?:(?:вы|ты) )?(?:мне )?(?:так |очень )?(?:помогли?|выручили?)|you(?:'ve)?(?: really)? helped(?: me)?(?: a lot| so much)?
    |many thanks|thanks(?: a lot| so much)?|thank you(?: very much| so much)?`,
};

/** Phrases that say nothing where they stand. */
export const SAYS_NOTHING: readonly string[] = [
  // A goodbye behind the yes.
  '(?<=(?:принимаю|accept|ընդունում).{0,30})(?:до (?:завтра|свидания|встречи)|пока|доброй ночи|спокойной ночи' +
    '|see you(?: tomorrow| later| soon)?|good ?night|bye|ցտեսություն|մինչև? վաղը|բարի գիշեր|հաջող)(?=[.!։]*$)',
  '(?<=разрешаю.{0,9})(?:и )?(?:все на сегодня|на сегодня все)',
  // What the card is about.
  '(?<=(?:разрешаю|allow)(?: deed)? )(?:(?:эт[уо]т?|эти|this|the|these) )?' +
    '(?:команду|файл|изменени[ея]|правк[уи]|действи[ея]|command|file|changes?|edits?|step)',
  'как (?:написано|написал[аи]?|предложил[аи]?|договорились)(?=[.!]*$)',
  '(?<=(?:go|continue|proceed|agree) )with(?= (?:it|this|that)(?!\\p{L}))',
  '(?<=doit )на место',
  // Who says it, and to whom.
  'я(?= (?:(?:все|это|уже) )*(?:соглас|разреш|прин|подтвер|жду|подожду))',
  'i(?= a| confirm)',
  '(?:мне|меня)(?= (?:(?:все|это|очень|вполне|полностью) )*(?:некогда|нравится|понравилось|подходит|устраивает))',
  '(?:to|by|with|for) me',
  '(?:ты|вы)(?= (?:молод|умни))',
  // Impatience.
  '(?:(?:я|же|уже) )*(?:говорю|сказала?)',
  'не тяни',
  '(?:и )?(?:(?:только|больше) )*не спрашивай(?: больше| каждый раз)?',
  '(?:хватит|прекрати|перестань) (?:меня )?спрашивать',
  "(?:and )?don't ask(?: me)?(?: again)?|stop asking(?: me)?",
  // Small words before and behind praise.
  'теперь(?= (?:уже )?(?:все )?(?:верно|правильно|хорошо|отлично|нормально|идеально|ok|да[.!]*$))',
  'теперь(?= (?:(?:уже|это|я) )*(?:разреша|соглас|принима))',
  'now(?=[.!]*$| (?:i )?(?:allow|agree|accept))|then(?=[.,!]|$)',
  'как(?= хорошо| красиво)|так и|(?:и|and)(?= спасибо)|(?:would|will) be(?= great| good| nice| fine)',
  'будь (?:добр[аы]?|любез[а-я]+)',
];

/** Whole answers of known words that mean something else or are bitter, and those that break off. */
export const OTHERWISE = `(?:(?:ну|ой),? )?(?:да ладно|да,? ну(?: его)?|да(?:,? (?:уже?|же|так|это|все|господи))+)(?:,? спасибо)?|вот (?:это|уж) да
  |ага,? (?:конечно|ага)|ну,? да,? ну,? да|(?:ладно|хорошо|ок),? все|можно разрешить.*|ну,? (?:спасибо|молодец).*|deed (?:это|of)
  |(?:(?:это|все|так) )*уже (?:(?:так|все) )*(?:хорошо|отлично|норм|нормально|идет|нравится)|ах,? да|.*надо же|.*уж конечно
  |да вот так|ну(?: вот,? (?:хорошо|отлично)|(?: вот)?,? (?:прекрасно|замечательно|здорово))|(?:давай|поехали) туда
  |(?:(?:ну|да|ага|ладно|хорошо|ок)[,.]? )*все[,.]? (?:хорошо[,.]? )?давай(?!.* \\p{L}+й(?!\\p{L})).*
  |(?:да|ага|угу|хорошо|ладно)(?:,? (?:это|эти|эту|их|его|ее|туда|с|вот|уже|же|так(?= )))+
  |(?:yes|yeah|yep|ok|okay|sure),? (?:(?:all )?of|the|in|it|that's|this|these|those|very|(?:it )?(?:looks|sounds))
  |yeah,? right|(?:oh|sure),? sure|oh,? (?:great|fine)|.*that's all|(?:ok|okay|fine|right|alright|good|great),? that's it|cool it
  |.*correct (?:this|the|it).*|please correct`;

/** What chooses an option of a question that the workspace asks. */
export const ANSWERS = {
  accept: ['yes', 'good'],
  plan: ['yes', 'good', 'go', 'allow', 'deed'],
  result: ['yes', 'good', 'thanks', 'keep'],
  undo: ['yes', 'undo'],
  reject: ['no'],
} as const satisfies Record<string, readonly Kind[]>;
export type Answer = keyof typeof ANSWERS;
export const isAnswer = (said: unknown): said is Answer => typeof said === 'string' && said in ANSWERS;
