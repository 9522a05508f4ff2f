/*
 * Describes language models to a user choosing one, in Russian, English and Armenian. The texts
 * form two groups that complement each other: one says what work a model suits, and the group
 * under "lim" says what it costs or cannot do. The wording describes roles rather than single
 * models, so one text can serve several models of the same kind. No entry has a placeholder, which
 * means that each price ratio and token count is fixed wording. When such a fact changes, it has
 * to be edited in all three languages together.
 */
import type { Strings } from './entry.ts';

/**
 * Many entries compare, so they hold only for a given set of models: "the cheapest here", "the
 * most expensive" and "remembers less than the others" can turn false when a model is added or
 * repriced. In longDearer the boundary is inclusive: by its wording a request of 199,999 tokens
 * has the usual price and one of 200,000 is dearer. In peakDear the two factors multiply: if Flash
 * costs 1, this model costs about 4, and about 8 in peak hours. Flash and Sonar are named inside
 * the sentences, so those two texts make sense only beside models of these names.
 */
export const providerModelsStrings: Strings = {
  'provmodel.everyday': {
    ru: 'Для повседневных вопросов, текстов и небольших правок',
    en: 'For everyday questions, texts and small edits',
    hy: 'Առօրյա հարցերի, տեքստերի և փոքր ուղղումների համար',
  },
  'provmodel.code': {
    ru: 'Для кода и задач из многих шагов',
    en: 'For code and tasks of many steps',
    hy: 'Կոդի և բազմաքայլ խնդիրների համար',
  },
  'provmodel.hardest': {
    ru: 'Для самых трудных задач, когда другие модели не справились',
    en: 'For the hardest problems, when other models have failed',
    hy: 'Ամենաբարդ խնդիրների համար, երբ մյուս մոդելները չեն հաջողել',
  },
  'provmodel.allRound': {
    ru: 'Для большинства задач: тексты, код, картинки',
    en: 'For most work: texts, code, pictures',
    hy: 'Գործերի մեծ մասի համար՝ տեքստ, կոդ, նկարներ',
  },
  'provmodel.bulk': {
    ru: 'Для переводов, выжимок и другой однообразной работы',
    en: 'For translations, summaries and other routine work',
    hy: 'Թարգմանությունների, ամփոփումների և այլ միօրինակ աշխատանքի համար',
  },
  'provmodel.longReading': {
    ru: 'Для вдумчивого разбора больших документов и проектов',
    en: 'For close reading of large documents and projects',
    hy: 'Մեծ փաստաթղթերի և նախագծերի մանրամասն վերլուծության համար',
  },
  'provmodel.olderSmall': {
    ru: 'Прошлое поколение: для коротких простых ответов',
    en: 'The previous generation: for short, simple answers',
    hy: 'Նախորդ սերունդ՝ կարճ ու պարզ պատասխանների համար',
  },
  'provmodel.olderMiddle': {
    ru: 'Прошлое поколение: для обычной работы, если вы к нему привыкли',
    en: 'The previous generation: for ordinary work, if you are used to it',
    hy: 'Նախորդ սերունդ՝ սովորական աշխատանքի համար, եթե վարժվել եք դրան',
  },
  'provmodel.olderLarge': {
    ru: 'Прошлое поколение: для второго мнения о сложной задаче',
    en: 'The previous generation: for a second opinion on a hard problem',
    hy: 'Նախորդ սերունդ՝ բարդ խնդրի մասին երկրորդ կարծիքի համար',
  },
  'provmodel.tunedFor': {
    ru: 'Если ваши запросы отлажены именно под эту модель',
    en: 'When your prompts were tuned for this very model',
    hy: 'Եթե ձեր հարցումները հարմարեցված են հենց այս մոդելին',
  },
  'provmodel.instant': {
    ru: 'Когда ответ нужен сразу',
    en: 'When the answer is needed at once',
    hy: 'Երբ պատասխանը պետք է անմիջապես',
  },
  'provmodel.smallEdits': {
    ru: 'Для быстрых правок кода в проекте',
    en: 'For quick code changes in a project',
    hy: 'Նախագծում կոդի արագ փոփոխությունների համար',
  },
  'provmodel.quickFacts': {
    ru: 'Для свежих фактов со ссылками на источники',
    en: 'For fresh facts with links to their sources',
    hy: 'Թարմ փաստերի համար՝ աղբյուրների հղումներով',
  },
  'provmodel.research': {
    ru: 'Для обзора темы по многим источникам',
    en: 'For a survey of a topic from many sources',
    hy: 'Թեման բազմաթիվ աղբյուրներով ուսումնասիրելու համար',
  },
  'provmodel.weighing': {
    ru: 'Когда найденное нужно сравнить и сделать вывод',
    en: 'When the findings must be compared and a conclusion drawn',
    hy: 'Երբ գտածը պետք է համեմատել և եզրակացություն անել',
  },
  'provmodel.assistant': {
    ru: 'Для вопросов о программе и повседневных задач',
    en: 'For questions about the workspace and everyday tasks',
    hy: 'Ծրագրի մասին հարցերի և առօրյա գործերի համար',
  },
  'provmodel.lim.cheapest': {
    ru: 'Самая дешёвая здесь; в сложном может ошибаться',
    en: 'The cheapest here; may slip on hard problems',
    hy: 'Այստեղ ամենաէժանն է, բարդ հարցերում կարող է սխալվել',
  },
  'provmodel.lim.cheap': {
    ru: 'Недорогая и быстрая; не для сложного кода',
    en: 'Inexpensive and fast; not for difficult code',
    hy: 'Մատչելի է և արագ, բարդ կոդի համար չէ',
  },
  'provmodel.lim.middle': {
    ru: 'Средняя цена; для простых вопросов есть дешевле',
    en: 'Mid-priced; simple questions can be had cheaper',
    hy: 'Միջին գին, պարզ հարցերի համար կա ավելի էժանը',
  },
  'provmodel.lim.dear': {
    ru: 'Дорогая: берите, когда качество важнее цены',
    en: 'Expensive: take it when quality matters more than price',
    hy: 'Թանկ է, ընտրեք, երբ որակն ավելի կարևոր է, քան գինը',
  },
  'provmodel.lim.noFiles': {
    ru: 'Самая дорогая; видит только список файлов, открыть их не может',
    en: "The most expensive; sees only the list of files and can't open them",
    hy: 'Ամենաթանկն է, տեսնում է միայն ֆայլերի ցանկը և չի կարող բացել դրանք',
  },
  'provmodel.lim.peakCheap': {
    ru: 'Очень дешёвая; в часы пик цена вдвое выше',
    en: 'Very cheap; twice the price in peak hours',
    hy: 'Շատ էժան է, պիկ ժամերին գինը կրկնակի է',
  },
  'provmodel.lim.peakDear': {
    ru: 'Примерно вчетверо дороже Flash; в часы пик цена удваивается',
    en: 'About four times the price of Flash; doubles in peak hours',
    hy: 'Flash-ից մոտ չորս անգամ թանկ է, պիկ ժամերին գինը կրկնապատկվում է',
  },
  'provmodel.lim.longDearer': {
    ru: 'Средняя цена; от 200 тысяч токенов в запросе дороже',
    en: 'Mid-priced; dearer from 200,000 tokens in a request',
    hy: 'Միջին գին, հարցման 200 հազար թոքենից սկսած՝ ավելի թանկ',
  },
  'provmodel.lim.noReasoning': {
    ru: 'Отвечает без размышления: не для задач с подвохом',
    en: 'Answers without reasoning: not for tricky problems',
    hy: 'Պատասխանում է առանց խորհելու, խճճված խնդիրների համար չէ',
  },
  'provmodel.lim.shortWindow': {
    ru: 'Недорогая; помнит меньше других: 256 тысяч токенов',
    en: 'Inexpensive; remembers less than the others: 256,000 tokens',
    hy: 'Մատչելի է, հիշում է մյուսներից քիչ՝ 256 հազար թոքեն',
  },
  'provmodel.lim.perSearch': {
    ru: 'Недорогая; каждый поиск оплачивается отдельно',
    en: 'Inexpensive; each search is charged separately',
    hy: 'Մատչելի է, յուրաքանչյուր որոնում վճարվում է առանձին',
  },
  'provmodel.lim.perSearchDear': {
    ru: 'Ответ в несколько раз дороже Sonar, плюс плата за поиск',
    en: 'Several times the price of Sonar, plus the charge for searching',
    hy: 'Sonar-ից մի քանի անգամ թանկ է, գումարած որոնման վճարը',
  },
  'provmodel.lim.perSearchSlow': {
    ru: 'Думает дольше; каждый поиск оплачивается отдельно',
    en: 'Thinks longer; each search is charged separately',
    hy: 'Ավելի երկար է մտածում, յուրաքանչյուր որոնում վճարվում է առանձին',
  },
  'provmodel.lim.account': {
    ru: 'Ключ не нужен; действует дневной лимит аккаунта',
    en: "Needs no key; the account's daily limit applies",
    hy: 'Բանալի պետք չէ, գործում է հաշվի օրական սահմանաչափը',
  },
};
