import type { Strings } from './entry.ts';

// Logging in to the agents' subscriptions.
export const loginsStrings: Strings = {
  'main.noAccess': { ru: 'Нет доступа', en: 'No access', hy: 'Մուտք չկա' },
  'main.emptyToken': { ru: 'Пустой токен', en: 'The token is empty', hy: 'Թոքենը դատարկ է' },
  'main.conn.on': { ru: 'Подключено', en: 'Connected', hy: 'Միացված է' },
  'main.conn.off': { ru: 'Не подключено', en: 'Not connected', hy: 'Միացված չէ' },
  'main.conn.stale': {
    ru: 'Вход устарел, войдите снова',
    en: 'The login has expired, sign in again',
    hy: 'Մուտքը հնացել է, մուտք գործեք նորից',
  },
  'main.oauth.encFail': {
    ru: 'Вход не сохранён: хранилище секретов не шифрует данные',
    en: 'The login was not saved: the secret store does not encrypt',
    hy: 'Մուտքը չպահվեց. գաղտնիքների պահոցը չի գաղտնագրում տվյալները',
  },
  'main.oauth.notSet': {
    ru: 'Адреса службы входа не заданы. Впишите их в файл {file} в папке данных и повторите вход',
    en: "The login service's addresses are not set. Write them into {file} in the data folder and sign in again",
    hy: 'Մուտքի ծառայության հասցեները նշված չեն։ Գրեք դրանք տվյալների պանակի {file} ֆայլում և մուտք գործեք նորից',
  },
  'main.oauth.noConnection': {
    ru: 'Нет связи со службой входа. Проверьте интернет и повторите',
    en: 'The login service cannot be reached. Check the internet connection and try again',
    hy: 'Մուտքի ծառայության հետ կապ չկա։ Ստուգեք ինտերնետը և փորձեք նորից',
  },
  'main.oauth.serverRejected': {
    ru: 'Служба входа отказала (код {status}). Начните вход заново',
    en: 'The login service refused (code {status}). Start the login again',
    hy: 'Մուտքի ծառայությունը մերժեց (կոդ {status}): Սկսեք մուտքը նորից',
  },
  'main.oauth.badResponse': {
    ru: 'Служба входа ответила непонятно. Повторите вход',
    en: 'The login service gave an unclear answer. Sign in again',
    hy: 'Մուտքի ծառայության պատասխանն անհասկանալի է։ Մուտք գործեք նորից',
  },
  'main.oauth.cancelled': { ru: 'Вход отменён', en: 'The login was cancelled', hy: 'Մուտքը չեղարկվեց' },
  'main.app.osEncFailLogin': {
    ru: 'Войти нельзя: хранилище секретов не шифрует данные, и вход негде сохранить',
    en: 'Signing in is not possible: the secret store does not encrypt, so the login could not be kept',
    hy: 'Մուտք գործել հնարավոր չէ. գաղտնիքների պահոցը չի գաղտնագրում, և մուտքը պահելու տեղ չկա',
  },
  'main.app.loginTimedOut': {
    ru: 'Вход не завершён за 5 минут. Начните заново',
    en: 'The login was not finished within 5 minutes. Start again',
    hy: 'Մուտքը չավարտվեց 5 րոպեում։ Սկսեք նորից',
  },
  'main.app.loginOpenBrowserFail': {
    ru: 'Не удалось открыть браузер для входа',
    en: 'The browser could not be opened for the login',
    hy: 'Չհաջողվեց բացել դիտարկիչը մուտքի համար',
  },
  'main.app.loginConfirmBrowserCatch': {
    ru: 'Подтвердите вход в браузере. Если страница покажет код, вставьте его сюда',
    en: 'Confirm the login in the browser. If the page shows a code, paste it here',
    hy: 'Հաստատեք մուտքը դիտարկիչում։ Եթե էջը կոդ ցույց տա, տեղադրեք այն այստեղ',
  },
  'main.app.callbackOk': {
    ru: 'Вход подтверждён. Можно закрыть эту страницу и вернуться в VARNOLT.',
    en: 'The login is confirmed. You can close this page and go back to VARNOLT.',
    hy: 'Մուտքը հաստատված է։ Կարող եք փակել այս էջը և վերադառնալ VARNOLT։',
  },
  'main.app.callbackFail': {
    ru: 'Этот вход уже не ждёт ответа. Начните вход заново в VARNOLT.',
    en: 'This login is no longer waiting. Start it again in VARNOLT.',
    hy: 'Այս մուտքն այլևս չի սպասում պատասխանի։ Սկսեք մուտքը նորից VARNOLT-ում։',
  },
  'main.app.loginFinishingOrCanceled': {
    ru: 'Вход уже завершается или отменён',
    en: 'The login is already being finished or was cancelled',
    hy: 'Մուտքն արդեն ավարտվում է կամ չեղարկվել է',
  },
  'main.app.loginCanceled': {
    ru: 'Вход отменён, ничего не сохранено',
    en: 'The login was cancelled, nothing was saved',
    hy: 'Մուտքը չեղարկվեց, ոչինչ չի պահվել',
  },
  'main.app.loginBusy': {
    ru: 'Вход уже начинается, подождите',
    en: 'A login is already being started, please wait',
    hy: 'Մուտքն արդեն սկսվում է, սպասեք',
  },
  'main.app.unknownAgent': { ru: 'Неизвестный агент', en: 'Unknown agent', hy: 'Անհայտ գործակալ' },
  'main.app.emptyCode': { ru: 'Вставьте код', en: 'Paste the code', hy: 'Տեղադրեք կոդը' },
  'main.app.codeMismatch': {
    ru: 'Код не от этого входа. Скопируйте его целиком со страницы, которая открылась последней',
    en: 'The code is not from this login. Copy all of it from the page that was opened last',
    hy: 'Կոդն այս մուտքից չէ։ Պատճենեք այն ամբողջությամբ վերջինը բացված էջից',
  },
  'main.app.loginNotStarted': {
    ru: 'Вход не начат. Нажмите «Войти»',
    en: 'No login is running. Press “Sign in”',
    hy: 'Մուտքը սկսված չէ։ Սեղմեք «Մուտք գործել»',
  },
  'main.app.chatgptBrowserNote': {
    ru: 'Подтвердите вход в ChatGPT в браузере',
    en: 'Confirm the ChatGPT login in the browser',
    hy: 'Հաստատեք ChatGPT-ի մուտքը դիտարկիչում',
  },
  'main.app.claudeLoginStartFail': {
    ru: 'Не удалось начать вход: {err}',
    en: 'The login could not be started: {err}',
    hy: 'Չհաջողվեց սկսել մուտքը՝ {err}',
  },
  'main.app.loginNoTokenBrowser': {
    ru: 'Вход не завершён: программа не выдала токен. Войдите заново и подтвердите вход в браузере',
    en: 'The login is not finished: the program gave no token. Sign in again, and confirm it in the browser',
    hy: 'Մուտքը չավարտվեց. ծրագիրը թոքեն չտվեց։ Մուտք գործեք նորից և հաստատեք մուտքը դիտարկիչում',
  },
  'main.app.loginNoTokenRetry': {
    ru: 'Вход не завершён. Попробуйте ещё раз',
    en: 'The login is not finished. Try again',
    hy: 'Մուտքը չավարտվեց։ Փորձեք ևս մեկ անգամ',
  },
  'main.app.codeNoAnswer': {
    ru: 'Программа не ответила на код за минуту. Начните вход заново',
    en: 'The program did not answer the code within a minute. Start the login again',
    hy: 'Ծրագիրը մեկ րոպեում չպատասխանեց կոդին։ Սկսեք մուտքը նորից',
  },
  'main.codex.loginNeeded': {
    ru: 'Codex не вошёл в ChatGPT, или вход устарел. Войдите в настройках, в разделе «Подключения».',
    en: 'Codex is not signed in to ChatGPT, or the login has expired. Open Connections in the settings and sign in.',
    hy: 'Codex-ը մուտք չի գործել ChatGPT, կամ մուտքը հնացել է։ Մուտք գործեք կարգավորումների «Միացումներ» բաժնում։',
  },
  'conn.openTab': { ru: 'Открыть «Подключения»', en: 'Open Connections', hy: 'Բացել «Միացումներ»-ը' },
};
