/*
 * Supplies the wording for connecting a GitHub account and sending saved versions to it, as plain
 * data with no logic. Each key maps to one text in Russian, English and Armenian under ru, en and
 * hy. The texts follow two paths: signing in with a personal access token, through checking,
 * success or failure to signing out and the sign-in journal; and sending, from finding out what
 * would go, through the confirmation, to the result. Names in braces are slots that stay in the
 * text literally until a caller replaces them. The import is type-only, so it adds no runtime
 * dependency on entry.ts.
 */
import type { Strings } from './entry.ts';

/**
 * Slots have to be filled by name, not by position, because word order differs: pushFirst has
 * {branch} mid-sentence in English but at the very start in Armenian. Keep the same slot names in
 * all three languages when editing. The \n in pushWhere gives {what} a line of its own, so it
 * takes a whole sentence: with remote "origin", branch "main" and pushAhead at n = 3, the English
 * reads "Repository: origin", "Branch: main", "Versions to send: 3". The number follows a colon,
 * so 1, 2 or 5 needs no plural form. safeText and signOutConfirm make promises about the token, so
 * they must change whenever its handling does.
 */
export const githubStrings: Strings = {
  'files.githubName': { ru: 'GitHub', en: 'GitHub', hy: 'GitHub' },
  'files.githubLogin': { ru: 'Войти в GitHub', en: 'Sign in to GitHub', hy: 'Մուտք գործել GitHub' },
  'github.signedIn': { ru: 'GitHub подключён', en: 'GitHub is connected', hy: 'GitHub-ը միացված է' },
  'github.rowTitleIn': { ru: 'GitHub: {login}', en: 'GitHub: {login}', hy: 'GitHub՝ {login}' },
  'github.loggedInWord': { ru: 'ваш аккаунт', en: 'your account', hy: 'ձեր հաշիվը' },
  'github.conn.title': { ru: 'Вход в GitHub', en: 'Sign in to GitHub', hy: 'Մուտք GitHub' },
  'github.conn.tokenTitle': {
    ru: 'Личный токен доступа',
    en: 'Personal access token',
    hy: 'Անձնական մուտքի տոկեն',
  },
  'github.conn.tokenText': {
    ru: 'Он нужен, чтобы отправлять сохранённые версии в ваши репозитории. Создайте токен с правом repo и вставьте его сюда.',
    en: 'It lets you send saved versions to your repositories. Create a token with the repo scope and paste it here.',
    hy: 'Այն պետք է պահպանված տարբերակները ձեր պահոցներ ուղարկելու համար։ Ստեղծեք repo իրավունքով տոկեն և տեղադրեք այստեղ։',
  },
  'github.tokenPlaceholder': { ru: 'Вставьте токен', en: 'Paste the token', hy: 'Տեղադրեք տոկենը' },
  'github.conn.save': { ru: 'Войти', en: 'Sign in', hy: 'Մուտք գործել' },
  'github.conn.create': {
    ru: 'Создать токен на GitHub',
    en: 'Create a token on GitHub',
    hy: 'Ստեղծել տոկեն GitHub-ում',
  },
  'github.conn.safeTitle': {
    ru: 'Где хранится токен',
    en: 'Where the token is kept',
    hy: 'Որտեղ է պահվում տոկենը',
  },
  'github.conn.safeText': {
    ru: 'Только на этом компьютере, в зашифрованном файле. Агенты его не получают, а версии уходят на GitHub только по вашей кнопке.',
    en: 'Only on this computer, in an encrypted file. Agents never get it, and versions go to GitHub only when you press the button.',
    hy: 'Միայն այս համակարգչում՝ գաղտնագրված ֆայլում։ Գործակալներն այն չեն ստանում, իսկ տարբերակները GitHub են գնում միայն ձեր կոճակով։',
  },
  'github.checking': { ru: 'Проверяю…', en: 'Checking…', hy: 'Ստուգում եմ…' },
  'github.tokenEmpty': {
    ru: 'Сначала вставьте токен.',
    en: 'Paste the token first.',
    hy: 'Նախ տեղադրեք տոկենը։',
  },
  'github.loginFailed': { ru: 'Войти не удалось.', en: 'Could not sign in.', hy: 'Չհաջողվեց մուտք գործել։' },
  'github.signedInAs': {
    ru: 'Вы вошли в GitHub как {login}',
    en: 'Signed in to GitHub as {login}',
    hy: 'Դուք մուտք գործեցիք GitHub որպես {login}',
  },
  'github.signOut': { ru: 'Выйти', en: 'Sign out', hy: 'Դուրս գալ' },
  'github.signOutConfirm': {
    ru: 'Выйти из GitHub ({login})? Токен будет удалён с этого компьютера.',
    en: 'Sign out of GitHub ({login})? The token will be removed from this computer.',
    hy: 'Դուրս գա՞լ GitHub-ից ({login})։ Տոկենը կջնջվի այս համակարգչից։',
  },
  'github.signedOut': {
    ru: 'Вы вышли из GitHub',
    en: 'Signed out of GitHub',
    hy: 'Դուք դուրս եկաք GitHub-ից',
  },
  'github.journal.title': {
    ru: 'Журнал входов в GitHub',
    en: 'GitHub sign-in journal',
    hy: 'GitHub մուտքերի մատյան',
  },
  'github.journal.strip': { ru: 'Журнал', en: 'Journal', hy: 'Մատյան' },
  'github.journal.empty': { ru: 'Записей пока нет.', en: 'No entries yet.', hy: 'Գրառումներ դեռ չկան։' },
  'github.journal.event.login': { ru: 'вход', en: 'signed in', hy: 'մուտք' },
  'github.journal.event.logout': { ru: 'выход', en: 'signed out', hy: 'ելք' },
  'github.journal.event.missing': { ru: 'вход потерян', en: 'sign-in lost', hy: 'մուտքը կորել է' },
  'github.pushTitle': { ru: 'Отправить на GitHub', en: 'Send to GitHub', hy: 'Ուղարկել GitHub' },
  'github.pushChecking': {
    ru: 'Смотрю, что будет отправлено…',
    en: 'Checking what would be sent…',
    hy: 'Ստուգում եմ, թե ինչ կուղարկվի…',
  },
  'github.pushInfoFailed': {
    ru: 'Не удалось узнать, что будет отправлено.',
    en: 'Could not find out what would be sent.',
    hy: 'Չհաջողվեց պարզել, թե ինչ կուղարկվի։',
  },
  'github.pushWhere': {
    ru: 'Репозиторий: {remote}\nВетка: {branch}\n{what}',
    en: 'Repository: {remote}\nBranch: {branch}\n{what}',
    hy: 'Պահոց՝ {remote}\nՃյուղ՝ {branch}\n{what}',
  },
  'github.pushFirst': {
    ru: 'Ветка {branch} уйдёт на GitHub впервые, со всей своей историей.',
    en: 'The branch {branch} goes to GitHub for the first time, with its whole history.',
    hy: '{branch} ճյուղն առաջին անգամ է ուղարկվում GitHub՝ իր ամբողջ պատմությամբ։',
  },
  'github.pushAhead': {
    ru: 'Версий к отправке: {n}',
    en: 'Versions to send: {n}',
    hy: 'Ուղարկվող տարբերակներ՝ {n}',
  },
  'github.pushNothing': {
    ru: 'Отправлять нечего: все версии уже на GitHub.',
    en: 'Nothing to send: every version is on GitHub already.',
    hy: 'Ուղարկելու բան չկա․ բոլոր տարբերակներն արդեն GitHub-ում են։',
  },
  'github.send': { ru: 'Отправить', en: 'Send', hy: 'Ուղարկել' },
  'github.sending': { ru: 'Отправляю…', en: 'Sending…', hy: 'Ուղարկում եմ…' },
  'github.pushed': {
    ru: 'Версии отправлены на GitHub',
    en: 'The versions were sent to GitHub',
    hy: 'Տարբերակներն ուղարկվել են GitHub',
  },
  'github.pushFailed': { ru: 'Не получилось: {err}', en: 'That failed: {err}', hy: 'Չստացվեց․ {err}' },
};
