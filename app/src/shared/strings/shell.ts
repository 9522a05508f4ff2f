/*
 * Holds the Russian, English and Armenian texts for program errors, warnings on closing the
 * window, window page failures, failed starts, the file dialog and a text menu. Each key leads to
 * one object with the fields ru, en and hy, so the same key serves all three languages. The table
 * does no work of its own: names in braces, such as {err} or {path}, are literal text here and
 * mark where a value goes. Several texts form a short message plus a longer detail, and the detail
 * leans on the message before it. Many also promise what happens to chats, files or running work.
 */
import type { Strings } from './entry.ts';

/**
 * Keep a message and its detail together. In openElsewhere, "It is already open" has no subject
 * unless noStart, "VARNOLT can’t open.", comes first, and noZenity leans on noFileDialog in the
 * same way. Placeholder names must stay identical in ru, en and hy, or a value finds its place in
 * one language and not in another. The quotes around {display} belong to the text, so an empty
 * value shows as DISPLAY="". makingDetail keeps two cases apart: a file still being made is lost
 * with its payment, while a finished one arrives at the next start. Changing either behaviour
 * means rewriting all three languages.
 */
export const shellStrings: Strings = {
  'main.errnet.userMessage': {
    ru: 'В программе произошла ошибка. Чаты и сообщения сохранены. Лучше перезапустить VARNOLT; пока вы не ответили, новая работа не начинается.',
    en: 'Something went wrong in the program. Your chats and messages are saved. It is best to restart VARNOLT; no new work begins until you answer.',
    hy: 'Ծրագրում սխալ է տեղի ունեցել։ Զրույցներն ու հաղորդագրությունները պահպանված են։ Լավ է վերագործարկել VARNOLT-ը․ քանի դեռ չեք պատասխանել, նոր աշխատանք չի սկսվում։',
  },
  'main.errnet.hold': {
    ru: 'После ошибки программа ждёт вашего ответа: перезапустить или продолжить. До этого новая работа не начинается.',
    en: 'After an error the program waits for your answer: restart or continue. No new work begins before that.',
    hy: 'Սխալից հետո ծրագիրը սպասում է ձեր պատասխանին՝ վերագործարկել կամ շարունակել։ Մինչ այդ նոր աշխատանք չի սկսվում։',
  },
  'main.errnet.restart': { ru: 'Перезапустить', en: 'Restart', hy: 'Վերագործարկել' },
  'main.errnet.continue': { ru: 'Продолжить', en: 'Continue', hy: 'Շարունակել' },
  'main.wg.busyMsg': {
    ru: 'Агент ещё отвечает',
    en: 'An agent is still answering',
    hy: 'Գործակալը դեռ պատասխանում է',
  },
  'main.wg.busyDetail': {
    ru: 'Если закрыть окно сейчас, его работа остановится. Уже написанное останется в чате.',
    en: 'Closing the window now stops its work. What it has written so far stays in the chat.',
    hy: 'Եթե հիմա փակեք պատուհանը, նրա աշխատանքը կկանգնի։ Արդեն գրվածը կմնա զրույցում։',
  },
  'main.wg.makingMsg': {
    ru: 'Студия ещё делает файл',
    en: 'A studio is still making a file',
    hy: 'Ստուդիան դեռ ֆայլ է պատրաստում',
  },
  'main.wg.makingDetail': {
    ru: 'Если закрыть окно сейчас, файл, который делает студия, не будет готов, а уже оплаченное не вернётся. Готовый файл, который ещё копируется или ждёт лишь места на диске или своего проекта, появится при следующем запуске.',
    en: 'If the window is closed now, the file that a studio is making is lost, and what was paid for it does not come back. A finished one that is still being copied, or only waits for the disk or its project, arrives at the next start.',
    hy: 'Եթե հիմա փակեք պատուհանը, ստուդիայի պատրաստած ֆայլը կիսատ կմնա, իսկ արդեն վճարվածը չի վերադարձվի։ Պատրաստի ֆայլը, որը դեռ պատճենվում է կամ միայն սկավառակին կամ իր նախագծին է սպասում, կհայտնվի հաջորդ գործարկման ժամանակ։',
  },
  'main.wg.wordsMsg': {
    ru: 'Последние правки не сохранены',
    en: 'Your last changes are not saved',
    hy: 'Վերջին փոփոխությունները պահպանված չեն',
  },
  'main.wg.wordsDetail': {
    ru: 'Ваших последних правок ещё нет на диске: скорее всего, он заполнен. Освободите место, и они сохранятся сами. Если закрыть окно сейчас, они могут пропасть.',
    en: 'Your own last changes are not on the disk yet: most likely it is full. Free some space, and they are saved by themselves. If the window is closed now, they may be lost.',
    hy: 'Ձեր վերջին փոփոխությունները դեռ սկավառակի վրա չեն. ամենայն հավանականությամբ այն լի է։ Տեղ ազատեք, և դրանք ինքնաբերաբար կպահպանվեն։ Եթե հիմա փակեք պատուհանը, դրանք կարող են կորչել։',
  },
  'main.wg.wait': { ru: 'Подождать', en: 'Wait', hy: 'Սպասել' },
  'main.wg.close': { ru: 'Остановить и закрыть', en: 'Stop and close', hy: 'Կանգնեցնել և փակել' },
  'main.wg.crashMsg': {
    ru: 'Страница окна перестала работать',
    en: 'The window’s page has stopped working',
    hy: 'Պատուհանի էջը դադարել է աշխատել',
  },
  'main.wg.crashDetail': {
    ru: 'Чаты сохранены, а агенты продолжают работать. Перезагрузите окно, чтобы снова их видеть.',
    en: 'Your chats are saved and the agents go on working. Reload the window to see them again.',
    hy: 'Զրույցները պահպանված են, իսկ գործակալները շարունակում են աշխատել։ Վերաբեռնեք պատուհանը՝ դրանք նորից տեսնելու համար։',
  },
  'main.wg.loadMsg': {
    ru: 'Страница окна не загрузилась',
    en: 'The window’s page did not load',
    hy: 'Պատուհանի էջը չբեռնվեց',
  },
  'main.wg.loadDetail': { ru: 'Причина: {err}', en: 'Reason: {err}', hy: 'Պատճառը՝ {err}' },
  'main.wg.reload': { ru: 'Перезагрузить', en: 'Reload', hy: 'Վերաբեռնել' },
  'main.wg.closeWin': { ru: 'Закрыть окно', en: 'Close the window', hy: 'Փակել պատուհանը' },
  'main.shell.noStart': {
    ru: 'VARNOLT не может открыться.',
    en: 'VARNOLT can’t open.',
    hy: 'VARNOLT-ը չի կարող բացվել։',
  },
  'main.shell.browserEnded': {
    ru: 'Chromium, который показывает окно, сам завершил работу. Чаты сохранены. Запустите chromium в терминале, чтобы прочитать причину, а затем снова VARNOLT.',
    en: 'Chromium, which shows its window, ended by itself. Your chats are saved. Run chromium in a terminal to read why, then start VARNOLT again.',
    hy: 'Պատուհանը ցուցադրող Chromium-ն ինքնուրույն փակվեց։ Զրույցները պահպանված են։ Գործարկեք chromium-ը տերմինալում՝ պատճառը կարդալու համար, ապա նորից VARNOLT-ը։',
  },
  'main.shell.openElsewhere': {
    ru: 'Он уже открыт от имени другого пользователя или в другой сети (например, через sudo или VPN), и отсюда до его окна не достучаться. Продолжайте в том окне или закройте его и запустите VARNOLT снова.',
    en: 'It is already open as another user or in another network (through sudo or a VPN, for example), and its window can’t be reached from here. Go on in that window, or close it and start VARNOLT again.',
    hy: 'Այն արդեն բաց է այլ օգտատիրոջ անունից կամ այլ ցանցում (օրինակ՝ sudo-ի կամ VPN-ի միջոցով), և նրա պատուհանն այստեղից հասանելի չէ։ Շարունակեք այդ պատուհանում կամ փակեք այն և նորից գործարկեք VARNOLT-ը։',
  },
  'main.shell.noScreen': {
    ru: 'Экран не найден (DISPLAY="{display}"). Запустите VARNOLT в сеансе рабочего стола, а по ssh — с ключом -X.',
    en: 'No screen was found (DISPLAY="{display}"). Start VARNOLT in a desktop session, or over ssh with the option -X.',
    hy: 'Էկրան չի գտնվել (DISPLAY="{display}")։ Գործարկեք VARNOLT-ը աշխատասեղանի նիստում, իսկ ssh-ով՝ -X ընտրանքով։',
  },
  'main.shell.noWriting': {
    ru: 'Сюда нельзя записать: {path} ({reason}). Здесь лежат чаты и настройки; ничего не потеряно. Верните себе право записи или освободите место на диске и запустите снова.',
    en: 'Nothing can be written here: {path} ({reason}). This is where your chats and settings are; nothing is lost. Give yourself the right to write there, or free some disk space, and start again.',
    hy: 'Այստեղ հնարավոր չէ գրել՝ {path} ({reason})։ Այստեղ են ձեր զրույցներն ու կարգավորումները․ ոչինչ չի կորել։ Վերականգնեք գրելու իրավունքը կամ ազատեք տեղ սկավառակի վրա և նորից գործարկեք։',
  },
  'main.shell.noFileDialog': {
    ru: 'Окно выбора файлов не открылось',
    en: 'The file dialog did not open',
    hy: 'Ֆայլերի ընտրության պատուհանը չբացվեց',
  },
  'main.shell.noZenity': {
    ru: 'Для него нужна программа zenity. Установите её командой: sudo apt-get install zenity',
    en: 'It needs the program zenity. Install it with: sudo apt-get install zenity',
    hy: 'Դրա համար անհրաժեշտ է zenity ծրագիրը։ Տեղադրեք այն հրամանով՝ sudo apt-get install zenity',
  },
  'main.app.menuCut': { ru: 'Вырезать', en: 'Cut', hy: 'Կտրել' },
  'main.app.menuCopy': { ru: 'Копировать', en: 'Copy', hy: 'Պատճենել' },
  'main.app.menuPaste': { ru: 'Вставить', en: 'Paste', hy: 'Տեղադրել' },
  'main.app.menuSelectAll': { ru: 'Выделить всё', en: 'Select all', hy: 'Ընտրել ամբողջը' },
  'main.app.menuFixWord': { ru: 'Исправить слово', en: 'Fix the word', hy: 'Ուղղել բառը' },
  'main.app.menuTranslate': { ru: 'Перевести', en: 'Translate', hy: 'Թարգմանել' },
  'main.app.empty': { ru: 'Текста нет', en: 'There is no text', hy: 'Տեքստ չկա' },
};
