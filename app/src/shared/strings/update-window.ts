/*
 * Holds the texts of the update window in Russian, English and Armenian, from the check for a new
 * version to the restart. The texts follow one path: checking, then either the latest version or
 * an offer, then download, verify and restart. If agents are still working, the user can update
 * now and cut an answer off, or wait until they finish, which the queued text confirms. The
 * update.err texts cover the ways this path can stop, and they tell the user what to do next.
 * Braced names are literal marks for a version or a percentage, the same in all three languages.
 */
import type { Strings } from './entry.ts';

/**
 * {v} changes its meaning: in latest it is the version the user has, while in aria, availableTitle
 * and availableBody it is the new one, and {cur} is the installed one. The percent sign is part of
 * the download text, so {pct} must be a bare number: 42 gives "42%" in English and "42 %" in
 * Russian and Armenian. The error texts split similar failures because the advice differs: a wrong
 * size says try again, a wrong sha256 says use another network, and a wrong signature or another
 * application asks for a report through Help. In disabled the order counts: quit, git pull, then
 * npm start.
 */
export const updateWindowStrings: Strings = {
  'update.install': { ru: 'Обновить', en: 'Update', hy: 'Թարմացնել' },
  'update.aria': {
    ru: 'Доступна версия {v}. Обновить VARNOLT',
    en: 'Version {v} is available. Update VARNOLT',
    hy: 'Հասանելի է {v} տարբերակը։ Թարմացնել VARNOLT-ը',
  },
  'update.modalTitle': { ru: 'Обновление VARNOLT', en: 'VARNOLT update', hy: 'VARNOLT-ի թարմացում' },
  'update.checking': {
    ru: 'Проверяем, есть ли новая версия…',
    en: 'Checking for a new version…',
    hy: 'Ստուգում ենք՝ կա արդյոք նոր տարբերակ…',
  },
  'update.latest': {
    ru: 'У вас последняя версия: {v}.',
    en: 'You have the latest version, {v}.',
    hy: 'Դուք ունեք վերջին տարբերակը՝ {v}։',
  },
  'update.kicker': { ru: 'Есть обновление', en: 'An update is available', hy: 'Կա թարմացում' },
  'update.availableTitle': { ru: 'VARNOLT {v}', en: 'VARNOLT {v}', hy: 'VARNOLT {v}' },
  'update.availableBody': {
    ru: 'Сейчас у вас {cur}. VARNOLT скачает и проверит версию {v}, затем перезапустится. Чаты и проекты останутся на месте.',
    en: 'You have {cur}. VARNOLT downloads and verifies version {v}, then restarts. Your chats and projects stay as they are.',
    hy: 'Այժմ ունեք {cur}։ VARNOLT-ը կներբեռնի և կստուգի {v} տարբերակը, ապա կվերագործարկվի։ Զրույցներն ու նախագծերը կմնան տեղում։',
  },
  'update.whatsNew': { ru: 'Что нового', en: 'What’s new', hy: 'Ինչն է նոր' },
  'update.stage.download': {
    ru: 'Скачиваем: {pct} %',
    en: 'Downloading: {pct}%',
    hy: 'Ներբեռնվում է՝ {pct} %',
  },
  'update.stage.verify': {
    ru: 'Проверяем скачанное…',
    en: 'Verifying the download…',
    hy: 'Ստուգում ենք ներբեռնվածը…',
  },
  'update.stage.restart': {
    ru: 'Перезапускаем VARNOLT…',
    en: 'Restarting VARNOLT…',
    hy: 'VARNOLT-ը վերագործարկվում է…',
  },
  'update.queued': {
    ru: 'Обновление установится само, как только агенты закончат работу.',
    en: 'The update installs by itself as soon as the agents have finished.',
    hy: 'Թարմացումն ինքը կտեղադրվի, հենց գործակալներն ավարտեն աշխատանքը։',
  },
  'update.agentsBusy': {
    ru: 'Агент ещё работает. Если обновить сейчас, его ответ оборвётся.',
    en: 'An agent is still working. Updating now cuts its answer off.',
    hy: 'Գործակալը դեռ աշխատում է։ Հիմա թարմացնելու դեպքում նրա պատասխանը կընդհատվի։',
  },
  'update.now': { ru: 'Обновить сейчас', en: 'Update now', hy: 'Թարմացնել հիմա' },
  'update.whenIdle': {
    ru: 'Когда агенты закончат',
    en: 'When the agents finish',
    hy: 'Երբ գործակալներն ավարտեն',
  },
  'update.err.network': {
    ru: 'Не удалось связаться с сервером обновлений. Проверьте интернет и попробуйте ещё раз.',
    en: 'The update server could not be reached. Check your connection and try again.',
    hy: 'Չհաջողվեց կապվել թարմացումների սերվերի հետ։ Ստուգեք կապը և փորձեք կրկին։',
  },
  'update.err.badFeed': {
    ru: 'Сервер обновлений прислал непонятный ответ. Попробуйте позже.',
    en: 'The update server sent an answer that can’t be read. Try again later.',
    hy: 'Թարմացումների սերվերն անհասկանալի պատասխան ուղարկեց։ Փորձեք ավելի ուշ։',
  },
  'update.err.noUpdate': {
    ru: 'Новая версия не найдена. Закройте это окно и проверьте ещё раз.',
    en: 'No newer version was found. Close this window and check again.',
    hy: 'Նոր տարբերակ չի գտնվել։ Փակեք այս պատուհանը և կրկին ստուգեք։',
  },
  'update.err.busy': {
    ru: 'Обновление уже устанавливается. Дождитесь перезапуска.',
    en: 'An update is being installed already. Wait for the restart.',
    hy: 'Թարմացումն արդեն տեղադրվում է։ Սպասեք վերագործարկմանը։',
  },
  'update.err.notInstalled': {
    ru: 'VARNOLT запущен не из папки «Программы». Перенесите его туда, откройте оттуда и повторите.',
    en: 'VARNOLT isn’t running from the Applications folder. Move it there, open it from there and try again.',
    hy: 'VARNOLT-ը գործարկված չէ Applications պանակից։ Տեղափոխեք այն այնտեղ, բացեք այնտեղից և կրկնեք։',
  },
  'update.err.noWrite': {
    ru: 'Нет права заменить VARNOLT в его папке. Войдите в систему как администратор и повторите.',
    en: 'VARNOLT may not be replaced in its folder. Log in to the system as an administrator and try again.',
    hy: 'VARNOLT-ն իր պանակում փոխարինելու իրավունք չկա։ Մուտք գործեք համակարգ որպես ադմինիստրատոր և կրկնեք։',
  },
  'update.err.size': {
    ru: 'Обновление скачалось не целиком и не установлено. Попробуйте ещё раз.',
    en: 'The download has the wrong size and was not installed. Try again.',
    hy: 'Ներբեռնվածի չափը սխալ է, և այն չի տեղադրվել։ Փորձեք կրկին։',
  },
  'update.err.sha256': {
    ru: 'Скачанный файл повреждён или подменён и не установлен. Попробуйте ещё раз из другой сети.',
    en: 'The download is damaged or was altered, and was not installed. Try again from another network.',
    hy: 'Ներբեռնված ֆայլը վնասված կամ փոխված է և չի տեղադրվել։ Փորձեք կրկին այլ ցանցից։',
  },
  'update.err.unzip': {
    ru: 'Обновление не удалось распаковать. Освободите место на диске и повторите.',
    en: 'The update could not be unpacked. Free some disk space and try again.',
    hy: 'Չհաջողվեց բացել թարմացման արխիվը։ Ազատեք տեղ սկավառակում և կրկնեք։',
  },
  'update.err.signature': {
    ru: 'Подпись обновления не совпала с подписью VARNOLT, оно не установлено. Сообщите нам через «Помощь».',
    en: 'The update’s signature isn’t VARNOLT’s, so it was not installed. Please tell us through Help.',
    hy: 'Թարմացման ստորագրությունը VARNOLT-ինը չէ, այն չի տեղադրվել։ Հայտնեք մեզ «Օգնություն» բաժնով։',
  },
  'update.err.bundleId': {
    ru: 'В обновлении оказалась другая программа, оно не установлено. Сообщите нам через «Помощь».',
    en: 'The update holds another application, so it was not installed. Please tell us through Help.',
    hy: 'Թարմացման մեջ այլ ծրագիր է, այն չի տեղադրվել։ Հայտնեք մեզ «Օգնություն» բաժնով։',
  },
  'update.err.version': {
    ru: 'В обновлении оказалась не та версия, что объявлена. Попробуйте позже.',
    en: 'The update holds another version than the one announced. Try again later.',
    hy: 'Թարմացման մեջ հայտարարվածից տարբեր տարբերակ է։ Փորձեք ավելի ուշ։',
  },
  'update.err.currentUnsigned': {
    ru: 'У этой копии VARNOLT нет подписи, и обновление не с чем сверить. Установите новую версию вручную.',
    en: 'This copy of VARNOLT is unsigned, so an update can’t be verified. Install the new version by hand.',
    hy: 'VARNOLT-ի այս օրինակը ստորագրված չէ, և թարմացումը հնարավոր չէ ստուգել։ Տեղադրեք նոր տարբերակը ձեռքով։',
  },
  'update.err.disabled': {
    ru: 'Эта копия VARNOLT сама не обновляется. Закройте её и выполните в её папке git pull, затем npm start.',
    en: 'This copy of VARNOLT doesn’t update itself. Quit it, and in its folder run git pull, then npm start.',
    hy: 'VARNOLT-ի այս օրինակն ինքնուրույն չի թարմացվում։ Փակեք այն և նրա պանակում կատարեք git pull, ապա՝ npm start։',
  },
  'update.err.notSet': {
    ru: 'Для этой копии VARNOLT не указан сервер обновлений. Установите новую версию вручную.',
    en: 'No update server is set for this copy of VARNOLT. Install a new version by hand.',
    hy: 'VARNOLT-ի այս օրինակի համար թարմացումների սերվեր նշված չէ։ Տեղադրեք նոր տարբերակը ձեռքով։',
  },
};
