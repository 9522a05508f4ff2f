/*
 * Holds the wording for what an agent may do: the names and descriptions of the access levels, the
 * questions that widen its rights, and the messages about a step that was not carried out or a
 * folder that is not open yet. The table is plain data that gets merged with the other areas into
 * one dictionary, where lookups find a text by key and language. Some texts speak to the person at
 * the window, others to the agent that asked for the step. Which of the two reads an entry decides
 * how it may be reworded.
 */
import type { Strings } from './entry.ts';

/**
 * A description key ending in ".codex" stands beside the general one. For full access the two hold
 * the same words, and nothing ties them together, so an edit to one leaves the other as it was. In
 * the messages about a step that was not done, the English often says more than the Russian and
 * Armenian: it also tells the agent what to do next, for example not to call silence a refusal.
 * Shortening it to match the others would drop that instruction. {agent}, {what} and {words} must
 * stay spelled alike in all three languages, or the dictionary test fails.
 */
export const accessStrings: Strings = {
  'access.plan.name': { ru: 'Планирование', en: 'Planning', hy: 'Պլանավորում' },
  'access.plan.sub': {
    ru: 'Видит всё, кроме паролей и ключей, и ничего не меняет',
    en: 'Sees everything except passwords and keys, and changes nothing',
    hy: 'Տեսնում է ամեն ինչ, բացի գաղտնաբառերից և բանալիներից, և ոչինչ չի փոխում',
  },
  'access.plan.sub.codex': {
    ru: 'Читает файлы, но ничего не меняет',
    en: 'Reads files but changes nothing',
    hy: 'Կարդում է ֆայլերը, բայց ոչինչ չի փոխում',
  },
  'access.folder.name': { ru: 'Работа в папке', en: 'Work in the folder', hy: 'Աշխատանք պանակում' },
  'access.folder.sub': {
    ru: 'Работает в открытых папках; за их пределы выходит и опасное делает только с вашего разрешения',
    en: 'Works in the open folders; leaves them or does anything dangerous only with your permission',
    hy: 'Աշխատում է բաց պանակներում. դրանցից դուրս և վտանգավոր քայլերը՝ միայն ձեր թույլտվությամբ',
  },
  'access.folder.sub.codex': {
    ru: 'Меняет файлы только в открытых папках; об опасном спрашивает',
    en: 'Changes files only in the open folders; asks before anything dangerous',
    hy: 'Փոխում է ֆայլերը միայն բաց պանակներում. վտանգավորից առաջ հարցնում է',
  },
  'access.full.name': { ru: 'Полный доступ', en: 'Full access', hy: 'Լիակատար մուտք' },
  'access.full.sub': {
    ru: 'Команды выходят и в интернет, если вы разрешите; файлы меняются только в открытых папках',
    en: 'Commands also reach the internet, if you agree; files change only in the open folders',
    hy: 'Հրամանները հասնում են նաև համացանց, եթե թույլ տաք. ֆայլերը փոխվում են միայն բաց պանակներում',
  },
  'access.full.sub.codex': {
    ru: 'Команды выходят и в интернет, если вы разрешите; файлы меняются только в открытых папках',
    en: 'Commands also reach the internet, if you agree; files change only in the open folders',
    hy: 'Հրամանները հասնում են նաև համացանց, եթե թույլ տաք. ֆայլերը փոխվում են միայն բաց պանակներում',
  },
  'access.unavailable': {
    ru: 'Список уровней доступа сейчас недоступен',
    en: 'The list of access levels is not available right now',
    hy: 'Մուտքի մակարդակների ցանկն այժմ հասանելի չէ',
  },
  'main.confirm.cancel': { ru: 'Отмена', en: 'Cancel', hy: 'Չեղարկել' },
  'main.perm.editsTitle': {
    ru: 'Правки без вопросов',
    en: 'Edits without asking',
    hy: 'Խմբագրում առանց հարցի',
  },
  'main.perm.editsAsk': {
    ru: 'Разрешить агенту {agent} менять файлы без вопросов?',
    en: 'Let {agent} change files without asking?',
    hy: 'Թույլ տա՞լ {agent} գործակալին փոխել ֆայլերն առանց հարցնելու։',
  },
  'main.perm.editsDetail': {
    ru: 'Во всех своих чатах агент будет сразу менять файлы в открытых папках. О командах, защищённых файлах и всём, что вне этих папок, он по-прежнему спросит.',
    en: 'In all its chats the agent will change files in the open folders at once. It will still ask about commands, protected files and everything outside those folders.',
    hy: 'Իր բոլոր զրույցներում գործակալը միանգամից կփոխի բաց պանակների ֆայլերը։ Հրամանների, պաշտպանված ֆայլերի և այդ պանակներից դուրս ամեն ինչի մասին այն դարձյալ կհարցնի։',
  },
  'main.perm.editsConfirm': { ru: 'Разрешить правки', en: 'Allow edits', hy: 'Թույլատրել խմբագրումը' },
  'main.perm.autonomyTitle': { ru: 'Работает сам', en: 'Works by itself', hy: 'Աշխատում է ինքնուրույն' },
  'main.perm.autonomyAsk': {
    ru: 'Разрешить агенту {agent} работать самому?',
    en: 'Let {agent} work by itself?',
    hy: 'Թույլ տա՞լ {agent} գործակալին աշխատել ինքնուրույն։',
  },
  'main.perm.autonomyDetail': {
    ru: 'Во всех своих чатах агент будет менять файлы и запускать команды, не спрашивая о каждом шаге. Об опасном он всё равно спросит, а файлы с паролями и ключами, такие как .env, останутся закрыты.',
    en: 'In all its chats the agent will change files and run commands without asking about each step. It will still ask before anything dangerous, and files of passwords and keys, such as .env, stay closed.',
    hy: 'Իր բոլոր զրույցներում գործակալը կփոխի ֆայլերը և կգործարկի հրամաններ՝ առանց ամեն քայլի մասին հարցնելու։ Վտանգավոր քայլից առաջ այն դարձյալ կհարցնի, իսկ գաղտնաբառերի ու բանալիների ֆայլերը, օրինակ՝ .env, կմնան փակ։',
  },
  'main.perm.autonomyConfirm': {
    ru: 'Разрешить',
    en: 'Allow',
    hy: 'Թույլատրել',
  },
  'main.perm.closedByReload': {
    ru: 'Окно загрузилось заново, и вопрос закрылся без ответа: {what}',
    en: 'The window was loaded anew, and this question closed without an answer: {what}',
    hy: 'Պատուհանը նորից բեռնվեց, և այս հարցը փակվեց առանց պատասխանի. {what}',
  },
  'main.perm.unanswered': {
    ru: 'Человек не ответил на карточку, поэтому действие не выполнено. Это не отказ.',
    en: 'The person did not answer the card, so the action was not carried out. This is not a refusal: do not say that they refused. Tell them what still waits for their yes, and that you ask again once they write.',
    hy: 'Մարդը չի պատասխանել քարտին, ուստի գործողությունը չի կատարվել։ Սա մերժում չէ։',
  },
  'main.perm.neverShown': {
    ru: 'Действие содержит что-то похожее на секрет или слишком велико, поэтому не было показано человеку и не выполнено.',
    en: 'The action holds something that looks like a secret (or is too large to show whole), so it was never shown to the person and was not carried out. They did not refuse. Do not ask for it again as it is: leave the secret out, or tell the person what to do by hand.',
    hy: 'Գործողությունը գաղտնիքի նման բան է պարունակում կամ չափազանց մեծ է, ուստի մարդուն ցույց չի տրվել և չի կատարվել։',
  },
  'main.perm.opensNext': {
    ru: 'Человек разрешил это, но папка откроется только со следующим его сообщением.',
    en: 'The user allowed this, and the folder is open from their next message on: until then it is hidden from you. Do what you can without it, say that you have not read it yet, and ask the user to write "go on". No command ever sees that folder: where one is to read a file there, ask them to attach it to that message.',
    hy: 'Մարդը թույլատրեց սա, բայց պանակը կբացվի միայն նրա հաջորդ հաղորդագրությունից։',
  },
  'main.perm.opensAtDesk': {
    ru: 'Эту папку можно открыть только на карточке в самом окне.',
    en: 'The user allowed this, but such a folder opens only by a yes on the card in the window at the desk. Go on without it, or ask the user to paste the text.',
    hy: 'Այս պանակը կարելի է բացել միայն պատուհանի քարտից։',
  },
  'main.perm.userReplied': {
    ru: 'Человек не разрешил этот шаг и ответил: «{words}». Шаг не выполнен.',
    en: 'The person did not allow this, and it was not done. They replied: “{words}” Do or answer now what they say. Make the same call again only if they ask for it.',
    hy: 'Մարդը չթույլատրեց այս քայլը և պատասխանեց՝ «{words}»։ Քայլը չի կատարվել։',
  },
  'main.perm.userDenied': {
    ru: 'Человек не разрешил этот шаг.',
    en: 'The person did not allow this step. Do not try it another way; go on without it, or ask what they would like instead.',
    hy: 'Մարդը չթույլատրեց այս քայլը։',
  },
};
