/*
 * Holds the Russian, English and Armenian texts around running Codex and customising agents: the
 * question that grants it full access, reasons why a turn did not start or a program could not be
 * downloaded, short descriptions of the models, and errors from saving or removing custom agents
 * and skills. The blocking messages name the place to go and the step to take, then ask for the
 * message to be sent again, because the turn does not resume by itself. Names in braces receive
 * file lists, address names, length limits or error text, and must stay the same across the
 * languages.
 */
import type { Strings } from './entry.ts';

/**
 * allowDetail is what the person bases consent on: network access asks each time, outside files
 * are read but not changed, and files such as .env stay closed. A change to those access rules has
 * to change this text in all three languages. Model descriptions and limit notes are separate
 * families; solBefore has a description but no key of its own under agent.codexLimit. The badName
 * text covers both an unfit and a taken name and spells out 64 characters, while needDescription
 * and needText take {max}: with 200 the first reads "up to 200 characters". Removal has its own
 * badNameRemove, since there the name simply matches nothing.
 */
export const enginesStrings: Strings = {
  'main.cxsandbox.allowTitle': {
    ru: 'Полный доступ для Codex',
    en: 'Full access for Codex',
    hy: 'Լիակատար մուտք Codex-ի համար',
  },
  'main.cxsandbox.allowAsk': {
    ru: 'Дать Codex полный доступ?',
    en: 'Give Codex full access?',
    hy: 'Տա՞լ Codex-ին լիակատար մուտք։',
  },
  'main.cxsandbox.allowDetail': {
    ru: 'Его команды смогут выходить в интернет, каждый раз с вашего разрешения. Работая сам, он будет читать и файлы вне открытых папок, но менять их не сможет. Файлы с паролями и ключами, такие как .env, останутся закрыты. Вернуть всё можно в любой момент.',
    en: 'Its commands can then reach the internet, each time with your permission. When it works by itself, it also reads files outside the open folders, but never changes them. Files of passwords and keys, such as .env, stay closed. You can take this back at any time.',
    hy: 'Նրա հրամանները կկարողանան դուրս գալ համացանց՝ ամեն անգամ ձեր թույլտվությամբ։ Ինքնուրույն աշխատելիս այն կկարդա նաև բաց պանակներից դուրս գտնվող ֆայլերը, բայց չի փոխի դրանք։ Գաղտնաբառերի ու բանալիների ֆայլերը, օրինակ՝ .env, կմնան փակ։ Սա կարելի է հետ վերցնել ցանկացած պահի։',
  },
  'main.cxsandbox.allowConfirm': {
    ru: 'Дать полный доступ',
    en: 'Give full access',
    hy: 'Տալ լիակատար մուտք',
  },
  'main.codex.notInstalled': {
    ru: 'Программа Codex не установлена. Откройте «Подключения» в настройках, нажмите «Установить», затем отправьте сообщение снова.',
    en: 'The Codex program is not installed. Open Connections in the settings, press Install, then send the message again.',
    hy: 'Codex ծրագիրը տեղադրված չէ։ Կարգավորումներում բացեք «Միացումներ» բաժինը, սեղմեք «Տեղադրել», ապա նորից ուղարկեք հաղորդագրությունը։',
  },
  'main.install.noAddress': {
    ru: 'Не указано, откуда скачать программу. Впишите адреса {names} в файл services.json в папке данных',
    en: 'No download address is set. Enter the addresses {names} in the file services.json in the data folder',
    hy: 'Ներբեռնման հասցեն նշված չէ։ Գրեք {names} հասցեները տվյալների պանակի services.json ֆայլում',
  },
  'main.codexForeign.held': {
    ru: 'Ход не начат: в настройках Codex есть чужие записи, которые позволили бы ему действовать без вашего ведома. Проверьте и уберите их, затем отправьте сообщение снова: {files}',
    en: 'The turn was not started: the Codex settings hold foreign entries that would let it act without your knowledge. Check and remove them, then send the message again: {files}',
    hy: 'Քայլը չի սկսվել. Codex-ի կարգավորումներում կան օտար գրառումներ, որոնք թույլ կտային նրան գործել առանց ձեր իմացության։ Ստուգեք և հեռացրեք դրանք, ապա նորից ուղարկեք հաղորդագրությունը՝ {files}',
  },
  'agent.codexModel.astra': {
    ru: 'Самая сильная: для трудных и долгих задач',
    en: 'The strongest: for hard and long work',
    hy: 'Ամենաուժեղը՝ դժվար և երկար գործերի համար',
  },
  'agent.codexModel.sol': {
    ru: 'Быстрая, для повседневной работы с кодом',
    en: 'Fast, for everyday work with code',
    hy: 'Արագ՝ կոդի ամենօրյա աշխատանքի համար',
  },
  'agent.codexModel.solBefore': {
    ru: 'Ровная, для повседневной работы с кодом',
    en: 'Steady, for everyday work with code',
    hy: 'Կայուն՝ կոդի ամենօրյա աշխատանքի համար',
  },
  'agent.codexModel.terra': {
    ru: 'Экономная, хорошо понимает изображения',
    en: 'Economical, understands images well',
    hy: 'Խնայող, լավ է հասկանում պատկերները',
  },
  'agent.codexLimit.astra': {
    ru: 'Быстро расходует лимит подписки',
    en: 'Uses up the subscription limit quickly',
    hy: 'Արագ է սպառում բաժանորդագրության սահմանաչափը',
  },
  'agent.codexLimit.sol': {
    ru: 'Умеренно расходует лимит подписки',
    en: 'Uses the subscription limit moderately',
    hy: 'Չափավոր է սպառում բաժանորդագրության սահմանաչափը',
  },
  'agent.codexLimit.terra': {
    ru: 'Медленно расходует лимит подписки',
    en: 'Uses the subscription limit slowly',
    hy: 'Դանդաղ է սպառում բաժանորդագրության սահմանաչափը',
  },
  'main.custom.unknownEngine': {
    ru: 'Для этого агента нет своих агентов и навыков',
    en: 'This agent has no custom agents or skills',
    hy: 'Այս գործակալը չունի սեփական գործակալներ և հմտություններ',
  },
  'main.custom.kindUnsupported': {
    ru: 'Этот агент такого не поддерживает',
    en: 'This agent does not support that',
    hy: 'Այս գործակալը դա չի աջակցում',
  },
  'main.custom.badName': {
    ru: 'Имя не подходит или уже занято. Годятся строчные латинские буквы, цифры и дефис, до 64 знаков',
    en: 'The name does not fit or is already taken. Use lower-case Latin letters, digits and hyphens, up to 64 characters',
    hy: 'Անունը չի համապատասխանում կամ արդեն զբաղված է։ Թույլատրվում են լատինատառ փոքրատառեր, թվանշաններ և գծիկ՝ մինչև 64 նիշ',
  },
  'main.custom.needDescription': {
    ru: 'Опишите одним предложением, когда это использовать (до {max} знаков)',
    en: 'Say in one sentence when to use it (up to {max} characters)',
    hy: 'Մեկ նախադասությամբ նկարագրեք, թե երբ օգտագործել (մինչև {max} նիշ)',
  },
  'main.custom.needText': {
    ru: 'Напишите инструкции (до {max} знаков)',
    en: 'Write the instructions (up to {max} characters)',
    hy: 'Գրեք հրահանգները (մինչև {max} նիշ)',
  },
  'main.custom.saveFailed': {
    ru: 'Не удалось сохранить: {err}',
    en: 'Could not be saved: {err}',
    hy: 'Չհաջողվեց պահպանել՝ {err}',
  },
  'main.custom.badNameRemove': {
    ru: 'С таким именем здесь ничего нет',
    en: 'There is nothing here by that name',
    hy: 'Այս անունով այստեղ ոչինչ չկա',
  },
  'main.custom.removeFailed': {
    ru: 'Не удалось удалить: {err}',
    en: 'Could not be removed: {err}',
    hy: 'Չհաջողվեց ջնջել՝ {err}',
  },
};
