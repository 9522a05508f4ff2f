/*
 * Carries the wording, in three languages, of the cards on which an agent waits for the user:
 * permission for an action, the choice of a helper's model, a question, or a checklist. Along with
 * labels it holds lists of spoken phrases that stand for allowing or denying, so part of this data
 * is matched against speech and not merely displayed. The perm.class texts describe groups of
 * actions, and the perm.toast texts report requests that closed without the usual answer. Wording
 * about what a permission covers tells the user what they agree to, so it must keep in step with
 * the permission rules.
 */
import type { Strings } from './entry.ts';

/**
 * Entries ending in .said are comma-separated lists, so a phrase cannot itself contain a comma.
 * They are in lower case, while sayAllow quotes “Allow” with a capital; the quoted phrase must
 * stay in allow.said for that advice to work. Refusals can contain a consent: "не разрешаю"
 * includes "разрешаю", and "не меняй" includes "меняй", so a bare substring search for consent
 * would take a no for a yes. The perm.class phrases start in lower case to fit after a colon, as
 * in allowRunHint with {what} as "editing files in the enabled folders". That hint also limits the
 * grant to one answer and one window.
 */
export const permCardsStrings: Strings = {
  'composer.send': { ru: 'Отправить', en: 'Send', hy: 'Ուղարկել' },
  'perm.card.title': { ru: 'Нужно ваше решение', en: 'Your decision is needed', hy: 'Պետք է ձեր որոշումը' },
  'perm.card.allow': { ru: 'Разрешить', en: 'Allow', hy: 'Թույլատրել' },
  'perm.card.deny': { ru: 'Отклонить', en: 'Deny', hy: 'Մերժել' },
  // What people say in place of the buttons' names.
  'perm.card.allow.said': {
    ru: 'разрешить, разрешаю',
    en: 'allow, i allow, allow it, i allow it',
    hy: 'թույլատրել, թույլատրում եմ',
  },
  // To a command's card, and to a change's, these say as much.
  'perm.card.run.said': {
    ru: 'выполнить, выполняй, выполни, запустить, запускай, запусти',
    en: 'run it, execute it',
    hy: 'կատարիր, կատարեք, գործարկիր, գործարկեք',
  },
  'perm.card.change.said': {
    ru: 'изменить, меняй, правь',
    en: 'apply it, make the change',
    hy: 'փոխիր, փոխեք',
  },
  'perm.card.sayAllow': {
    ru: 'Чтобы разрешить, скажите «Разрешаю» или нажмите кнопку',
    en: 'To allow this, say “Allow” or press the button',
    hy: 'Թույլատրելու համար ասեք «Թույլատրում եմ» կամ սեղմեք կոճակը',
  },
  'perm.card.deny.said': {
    ru: 'не разрешаю, нельзя, не надо, не нужно, отмена, отмени, не выполняй, не создавай, не сохраняй, не меняй',
    en: "deny, i deny, deny it, don't, cancel, cancel it",
    hy: 'չեմ թույլատրում, պետք չէ',
  },
  'perm.card.replyToggle': { ru: 'Ответить', en: 'Reply', hy: 'Պատասխանել' },
  'perm.card.replyPlaceholder': {
    ru: 'Почему нет и что сделать',
    en: 'Why not, and what to do instead',
    hy: 'Ինչու ոչ, և ինչ անել փոխարենը',
  },
  'perm.card.queueMore': { ru: 'ещё в очереди: {n}', en: '{n} more waiting', hy: 'հերթում ևս {n}' },
  'perm.card.otherChat': {
    ru: 'Из другого чата: «{name}»',
    en: 'From another chat: “{name}”',
    hy: 'Մեկ այլ զրույցից՝ «{name}»',
  },
  'perm.card.steps': { ru: 'По шагам:', en: 'Step by step:', hy: 'Քայլերով՝' },
  'perm.card.folder': { ru: 'В папке {name}', en: 'In the folder {name}', hy: '{name} պանակում' },
  'perm.card.showCmd': { ru: 'Показать команду', en: 'Show the command', hy: 'Ցույց տալ հրամանը' },
  'perm.card.showPath': { ru: 'Показать путь', en: 'Show the path', hy: 'Ցույց տալ ուղին' },
  'perm.card.showMore': { ru: 'Подробности', en: 'Details', hy: 'Մանրամասներ' },
  'perm.card.hideRaw': { ru: 'Скрыть', en: 'Hide', hy: 'Թաքցնել' },
  'perm.card.why': {
    ru: 'Агент объясняет: «{text}»',
    en: 'The agent explains: “{text}”',
    hy: 'Գործակալը բացատրում է՝ «{text}»',
  },
  'perm.card.whyMissing': {
    ru: 'Агент не объяснил, зачем это нужно',
    en: 'The agent did not explain why this is needed',
    hy: 'Գործակալը չի բացատրել, թե ինչու է սա պետք',
  },
  'perm.card.outsideGrant': {
    ru: 'Если разрешить, папка {dir} откроется этому чату и для следующих сообщений',
    en: 'Allowing also opens the folder {dir} to this chat for later messages',
    hy: 'Թույլատրելու դեպքում {dir} պանակը կբացվի այս զրույցի համար նաև հաջորդ հաղորդագրություններում',
  },
  'perm.card.allowRun': {
    ru: 'Разрешать такие действия',
    en: 'Allow such actions',
    hy: 'Թույլատրել նման գործողությունները',
  },
  'perm.card.allowRunHint': {
    ru: 'Не спрашивать, пока не закончится этот ответ: {what}. Действует только в этом окне. Об удалении и переносе вас спросят всё равно.',
    en: 'Don’t ask again until this answer ends: {what}. Holds in this window only. You are still asked before anything is deleted or moved.',
    hy: 'Չհարցնել մինչև այս պատասխանի ավարտը՝ {what}։ Գործում է միայն այս պատուհանում։ Ջնջելուց և տեղափոխելուց առաջ ձեզ միևնույն է կհարցնեն։',
  },
  'perm.class.edit': {
    ru: 'правка файлов в открытых папках',
    en: 'editing files in the enabled folders',
    hy: 'ֆայլերի խմբագրում միացված պանակներում',
  },
  'perm.class.cmdRead': {
    ru: 'просмотр папок, чтение файлов и поиск в них',
    en: 'listing folders, reading and searching files',
    hy: 'պանակների դիտում, ֆայլերի ընթերցում և որոնում',
  },
  'perm.class.cmdFiles': {
    ru: 'создание папок и копирование без замены',
    en: 'creating folders and copying that replaces nothing',
    hy: 'պանակների ստեղծում և պատճենում առանց փոխարինման',
  },
  'perm.card.kind.subagent': { ru: 'помощник', en: 'helper', hy: 'օգնական' },
  'perm.card.subagent.title': {
    ru: 'Запустить помощника? Выберите ему модель',
    en: 'Start a helper? Choose its model',
    hy: 'Գործարկե՞լ օգնականին։ Ընտրեք նրա մոդելը',
  },
  'perm.card.subagent.inherit': { ru: 'Как в чате', en: 'Same as the chat', hy: 'Ինչպես զրույցում' },
  'perm.card.subagent.confirmAsk': {
    ru: '{name} расходует лимит заметно быстрее других моделей. Запустить помощника на ней?',
    en: '{name} uses up your limit much faster than the other models. Start the helper on it?',
    hy: '{name}-ը սահմանաչափը ծախսում է մյուս մոդելներից զգալիորեն արագ։ Գործարկե՞լ օգնականին դրանով։',
  },
  'perm.card.subagent.confirmYes': { ru: 'Да, на {name}', en: 'Yes, use {name}', hy: 'Այո, {name}-ով' },
  'perm.card.subagent.back': { ru: 'Назад', en: 'Back', hy: 'Հետ' },
  'perm.card.question.title': { ru: 'Вопрос агента', en: 'The agent’s question', hy: 'Գործակալի հարցը' },
  'perm.card.question.ownAnswer': { ru: 'Свой ответ', en: 'Your own answer', hy: 'Ձեր պատասխանը' },
  'perm.card.question.above': {
    ru: 'Ответьте на вопрос выше',
    en: 'Answer the question above',
    hy: 'Պատասխանեք վերևի հարցին',
  },
  'perm.card.question.skip': { ru: 'Пропустить', en: 'Skip', hy: 'Բաց թողնել' },
  'perm.card.question.open': { ru: 'Открыть вопрос', en: 'Open the question', hy: 'Բացել հարցը' },
  'perm.card.question.answered': { ru: 'Вы ответили', en: 'Answered', hy: 'Պատասխանված է' },
  'perm.card.question.unanswered': {
    ru: 'Остался без ответа',
    en: 'Left unanswered',
    hy: 'Մնացել է անպատասխան',
  },
  'perm.card.checklist.hint': {
    ru: 'Снимите отметку с того, что не принимаете',
    en: 'Untick whatever you don’t accept',
    hy: 'Հանեք նշումը նրանից, ինչը չեք ընդունում',
  },
  'perm.card.nobodyAnswered': {
    ru: 'На «{what}» слишком долго не было ответа. Напишите агенту, чтобы продолжить.',
    en: 'Nobody answered “{what}” in time. Write to the agent to go on.',
    hy: '«{what}» հարցը երկար մնաց անպատասխան։ Գրեք գործակալին՝ շարունակելու համար։',
  },
  'perm.toast.autoDenied': {
    ru: 'Ответа не было слишком долго, действие не выполнено: {what}',
    en: 'No answer came in time, so this was not done: {what}',
    hy: 'Պատասխանը շատ ուշացավ, գործողությունը չի կատարվել՝ {what}',
  },
  'perm.toast.closedUnanswered': {
    ru: 'Запрос закрыт без ответа: {what}',
    en: 'Closed without an answer: {what}',
    hy: 'Հարցումը փակվել է առանց պատասխանի՝ {what}',
  },
  'perm.toast.overtaken': {
    ru: 'Агент сначала прочтёт ваше сообщение и, если нужно, спросит снова. Запрос закрыт: {what}',
    en: 'The agent reads your message first, and asks again if needed. Closed: {what}',
    hy: 'Գործակալը նախ կկարդա ձեր հաղորդագրությունը և անհրաժեշտության դեպքում նորից կհարցնի։ Հարցումը փակվել է՝ {what}',
  },
  'perm.toast.replyRejected': {
    ru: 'Ваш ответ не удалось принять, ничего не выполнено. Напишите агенту в чате. Запрос: {what}',
    en: 'Your reply could not be accepted and nothing was done. Tell the agent in the chat. The request: {what}',
    hy: 'Ձեր պատասխանը չհաջողվեց ընդունել, ոչինչ չի կատարվել։ Գրեք գործակալին զրույցում։ Հարցումը՝ {what}',
  },
};
