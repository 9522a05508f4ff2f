/*
 * Holds the Russian, English and Armenian wording for reading and editing a file, for settling
 * clashes between unsaved edits and the disk, for searching documents from a chat, and for notices
 * about a project's documentation. It is plain data. The function t takes a key with optional
 * params, adds the current language at the moment of the call and hands all of it to pickString.
 * Its key parameter is a plain string, so the compiler does not notice when an entry is renamed
 * here and a caller still asks for the old key.
 */
import type { Strings } from './entry.ts';

/**
 * Some texts depend on others. files.changedMeanwhile quotes the label of files.saveRetry in each
 * language, so renaming that button means changing both. Names in braces, such as {files} and {n},
 * must be spelt alike in the three languages, since one set of params serves them. docs.remarks
 * holds word forms instead of a sentence: Russian has three, for 1 замечание, 3 замечания and 5
 * замечаний, while Armenian repeats one form because its noun stays singular after a number.
 * Several questions also make promises: files.clash says that all other edits are kept,
 * files.conflictReload that the person's edits are lost. Keep them true to the behaviour.
 */
export const viewerStrings: Strings = {
  'files.dock': { ru: 'Рядом с чатом', en: 'Beside the chat', hy: 'Զրույցի կողքին' },
  'files.undock': { ru: 'Открепить', en: 'Undock', hy: 'Անջատել' },
  'files.viewerEdit': { ru: 'Править', en: 'Edit', hy: 'Խմբագրել' },
  'files.viewerRead': { ru: 'Просмотр', en: 'View', hy: 'Դիտել' },
  'files.viewerEmpty': { ru: 'Файл пуст', en: 'The file is empty', hy: 'Ֆայլը դատարկ է' },
  'files.viewerBadPicture': {
    ru: 'Картинка повреждена или её формат не поддерживается',
    en: 'The picture is damaged, or its format is not supported',
    hy: 'Նկարը վնասված է, կամ դրա ձևաչափը չի աջակցվում',
  },
  'files.viewerCut': {
    ru: 'Файл большой: показано только начало, и править его здесь нельзя.',
    en: "The file is large: only its beginning is shown, and it can't be edited here.",
    hy: 'Ֆայլը մեծ է․ ցուցադրված է միայն սկիզբը, և այստեղ այն խմբագրել հնարավոր չէ։',
  },
  'files.viewerFound': {
    ru: 'Здесь то, что вы написали в прошлый раз и не сохранили.',
    en: 'This is what you wrote last time and did not save.',
    hy: 'Սա այն է, ինչ գրել էիք նախորդ անգամ և չէիք պահպանել։',
  },
  'files.viewerBehind': {
    ru: 'Файл тем временем изменился. Нажмите «Сохранить», чтобы увидеть новое вместе с вашими правками.',
    en: 'The file has changed meanwhile. Press “Save” to see what is new together with your edits.',
    hy: 'Ֆայլն այդ ընթացքում փոխվել է։ Սեղմեք «Պահպանել»՝ նորը ձեր փոփոխությունների հետ միասին տեսնելու համար։',
  },
  'files.viewerSecret': {
    ru: 'Похоже, в файле есть ключ или токен. Не публикуйте его.',
    en: "This file seems to hold a key or a token. Don't publish it.",
    hy: 'Ֆայլում կարծես բանալի կամ տոկեն կա։ Մի հրապարակեք այն։',
  },
  'files.viewerPagePart': {
    ru: 'Скрипты, файлы стилей и картинки страницы здесь не показаны. Откройте её в браузере, чтобы увидеть целиком.',
    en: "Shown without the page's scripts, style files and pictures. Open it in your browser to see it whole.",
    hy: 'Էջի սկրիպտները, ոճերի ֆայլերն ու նկարներն այստեղ չեն ցուցադրվում։ Ամբողջությամբ տեսնելու համար բացեք այն դիտարկչում։',
  },
  'files.changedMeanwhile': {
    ru: 'Ваши правки ещё не сохранены: файл на диске тем временем изменился в том же месте или исчез. Нажмите «Повторить», чтобы решить, что останется.',
    en: 'Your edits are not saved yet: the file on disk has changed in the same place meanwhile, or vanished. Press “Try again” to choose what stays.',
    hy: 'Ձեր փոփոխությունները դեռ պահպանված չեն․ ֆայլը սկավառակի վրա այդ ընթացքում փոխվել է նույն տեղում կամ անհետացել։ Սեղմեք «Կրկնել»՝ ընտրելու, թե ինչը մնա։',
  },
  'files.saveRetry': { ru: 'Повторить', en: 'Try again', hy: 'Կրկնել' },
  'files.clash': {
    ru: 'Вы и кто-то ещё изменили одно и то же место. Какой текст оставить? Все остальные правки, ваши и новые, сохранятся.',
    en: 'You and somebody else have changed the same place. Which text shall stay? All other edits, yours and the new ones, are kept.',
    hy: 'Դուք և ուրիշ մեկը փոխել եք նույն տեղը։ Ո՞ր տեքստը թողնել։ Մնացած բոլոր փոփոխությունները՝ ձերն ու նորերը, կպահպանվեն։',
  },
  'files.clashOwn': { ru: 'Ваш текст', en: 'Your text', hy: 'Ձեր տեքստը' },
  'files.clashOther': { ru: 'Новый текст в файле', en: 'New text in the file', hy: 'Նոր տեքստը ֆայլում' },
  'files.clashGone': {
    ru: 'Ничего: текст удалён',
    en: 'Nothing: the text is deleted',
    hy: 'Ոչինչ՝ տեքստը ջնջված է',
  },
  'files.clashKeepOwn': { ru: 'Оставить мой', en: 'Keep mine', hy: 'Թողնել իմը' },
  'files.clashTakeOther': { ru: 'Взять новый', en: 'Take the new one', hy: 'Վերցնել նորը' },
  'files.conflictOverwrite': {
    ru: 'Файл на диске изменился или исчез, пока вы его правили. Записать вашу версию поверх? То, что там сейчас, сохранится, и агент сможет это вернуть.',
    en: 'The file on disk changed or vanished while you were editing. Write your version over it? What is there now is kept, and an agent can bring it back.',
    hy: 'Ֆայլը սկավառակի վրա փոխվել կամ անհետացել է, մինչ դուք խմբագրում էիք։ Գրե՞լ ձեր տարբերակը դրա վրա։ Այն, ինչ հիմա այնտեղ է, կպահպանվի, և գործակալը կկարողանա վերադարձնել։',
  },
  'files.overwrite': { ru: 'Перезаписать', en: 'Overwrite', hy: 'Վերագրել' },
  'files.conflictReload': {
    ru: 'Загрузить версию с диска? Ваши правки пропадут.',
    en: 'Load the version from the disk? Your edits will be lost.',
    hy: 'Բեռնե՞լ սկավառակի տարբերակը։ Ձեր փոփոխությունները կկորչեն։',
  },
  'files.reload': { ru: 'Загрузить с диска', en: 'Load from disk', hy: 'Բեռնել սկավառակից' },
  'files.closeUnsaved': {
    ru: 'В файле есть несохранённые правки. Закрыть без них?',
    en: 'The file has unsaved edits. Close it without them?',
    hy: 'Ֆայլում չպահպանված փոփոխություններ կան։ Փակե՞լ առանց դրանց։',
  },
  'files.closeDiscard': { ru: 'Не сохранять', en: "Don't save", hy: 'Չպահպանել' },
  'chat.searchDocs': { ru: 'Документы', en: 'Documents', hy: 'Փաստաթղթեր' },
  'chat.searchMore': {
    ru: 'Поиск дошёл не до конца: может найтись ещё.',
    en: 'The search did not get everywhere, so there may be more.',
    hy: 'Որոնումը մինչև վերջ չհասավ, կարող է էլի գտնվել։',
  },
  'chat.searchTooLarge': {
    ru: 'Не просмотрено, слишком большой размер: {files}',
    en: 'Too large to be searched: {files}',
    hy: 'Չափազանց մեծ է որոնման համար՝ {files}',
  },
  'chat.searchDocsWait': {
    ru: 'Ищу в документах…',
    en: 'Searching the documents…',
    hy: 'Որոնում եմ փաստաթղթերում…',
  },
  'docs.projBadge': { ru: 'док. {n}', en: 'docs {n}', hy: 'փաստ. {n}' },
  'docs.noticeSummary': {
    ru: 'К документации проекта есть {n} {word}',
    en: "The project's documentation has {n} {word}",
    hy: 'Նախագծի փաստաթղթերի վերաբերյալ կա {n} {word}',
  },
  'docs.remarks': {
    ru: ['замечание', 'замечания', 'замечаний'],
    en: ['remark', 'remarks'],
    hy: ['դիտողություն', 'դիտողություն'],
  },
  'docs.dismiss': { ru: 'Скрыть', en: 'Dismiss', hy: 'Թաքցնել' },
  'docs.close': {
    ru: 'Закрыть до новых ошибок',
    en: 'Close until there are new errors',
    hy: 'Փակել մինչև նոր սխալներ',
  },
  'docs.errorTitle': {
    ru: 'Ошибки в документации',
    en: 'Errors in the documentation',
    hy: 'Սխալներ փաստաթղթերում',
  },
  'docs.errorHint': {
    ru: 'Исправьте их сами или попросите агента. Окно закроется, когда ошибок не останется.',
    en: 'Mend them, or ask an agent to. This window closes when none is left.',
    hy: 'Ուղղեք դրանք կամ խնդրեք գործակալին։ Պատուհանը կփակվի, երբ սխալ չմնա։',
  },
};
