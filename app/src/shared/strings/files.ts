/*
 * Supplies the messages for reading, writing, showing and attaching files, from refused access to
 * a full disk, along with a few labels for dialogs. A key picks an entry, and the entry holds the
 * same message in three languages; a few have a placeholder for a detail known only when the
 * failure occurs. Many messages name both the cause and the outcome, such as "so this was not
 * saved", so a key fits only where that outcome is true. Similar causes have separate keys because
 * the outcome or the advice to the user differs. The module has no logic and no state.
 */
import type { Strings } from './entry.ts';

/**
 * The annotation widens the keys to `string`, so the compiler won't catch a misspelled key where
 * the table is used; search for the key before renaming it. `badOffset` describes a range that
 * includes 0 but not -1 or 1.5, and `badChunk` one that starts at 2, so 1 is out and `{max}` is
 * still in. That 2, like the 8 MB in `tooBigPage`, is written into the text of each language and
 * must change along with the limit it describes. `tmpSwapped` says the write was cancelled;
 * `fileSwapped` speaks of a file already written, so it makes no such promise.
 */
export const filesStrings: Strings = {
  'main.dur.unsupported': {
    ru: 'Эта файловая система не даёт закрепить папку на диске, поэтому запись не начата',
    en: 'This file system cannot fix a folder on disk, so nothing was written',
    hy: 'Այս ֆայլային համակարգը չի կարող ամրագրել պանակը սկավառակի վրա, ուստի գրառումը չի սկսվել',
  },
  'main.dur.shortWrite': {
    ru: 'Диск принял не все данные',
    en: 'The disk did not take all the data',
    hy: 'Սկավառակը չընդունեց բոլոր տվյալները',
  },
  'main.files.fileOutOfAccess': {
    ru: 'Это лежит вне включённых проектов. Чтобы открыть, добавьте папку, в которой оно лежит, как проект',
    en: 'This lies outside the enabled projects. To open it, add the folder that it really lies in as a project',
    hy: 'Սա գտնվում է միացված նախագծերից դուրս։ Բացելու համար ավելացրեք այն պանակը, որտեղ այն իրոք գտնվում է, որպես նախագիծ',
  },
  'main.files.serviceFolder': {
    ru: 'Это служебная папка, она закрыта',
    en: 'This is a service folder and it is closed',
    hy: 'Սա ծառայողական պանակ է, այն փակ է',
  },
  'main.files.writeSecretDenied': {
    ru: 'В файлы с секретами запись запрещена',
    en: 'Files with secrets may not be written',
    hy: 'Գաղտնիքներ պարունակող ֆայլերում գրելն արգելված է',
  },
  'main.files.writeManyNames': {
    ru: 'У файла есть второе имя, возможно вне проекта, поэтому запись запрещена',
    en: 'The file has a second name, perhaps outside the project, so it may not be written',
    hy: 'Ֆայլն ունի երկրորդ անուն, հնարավոր է՝ նախագծից դուրս, ուստի այնտեղ գրելն արգելված է',
  },
  'main.files.projectOff': {
    ru: 'Проект выключен. Включите его на панели проектов',
    en: 'The project is off. Turn it on in the projects panel',
    hy: 'Նախագիծն անջատված է։ Միացրեք այն նախագծերի վահանակում',
  },
  'main.files.destOutside': {
    ru: 'Папка назначения лежит вне включённых проектов',
    en: 'The target folder lies outside the enabled projects',
    hy: 'Նպատակային պանակը գտնվում է միացված նախագծերից դուրս',
  },
  'main.files.tmpBusy': {
    ru: 'Не удалось создать временный файл: его имя занято',
    en: 'Could not create a temporary file: its name is taken',
    hy: 'Չհաջողվեց ստեղծել ժամանակավոր ֆայլ․ դրա անունը զբաղված է',
  },
  'main.files.tmpSwapped': {
    ru: 'Временный файл подменён другой программой, запись отменена',
    en: 'Another program replaced the temporary file, so the write was cancelled',
    hy: 'Ժամանակավոր ֆայլը փոխարինվել է այլ ծրագրի կողմից, գրառումը չեղարկվել է',
  },
  'main.files.fileSwapped': {
    ru: 'Сразу после записи файл подменён другой программой',
    en: 'Another program replaced the file right after it was written',
    hy: 'Գրելուց անմիջապես հետո ֆայլը փոխարինվել է այլ ծրագրի կողմից',
  },
  'main.files.outside': {
    ru: 'Файл лежит вне включённых проектов, прочитать его нельзя',
    en: 'The file lies outside the enabled projects and cannot be read',
    hy: 'Ֆայլը միացված նախագծերից դուրս է, այն կարդալ հնարավոր չէ',
  },
  'main.files.badOffset': {
    ru: 'Начало фрагмента должно быть целым числом не меньше нуля',
    en: 'The offset must be a whole number, zero or more',
    hy: 'Հատվածի սկիզբը պետք է լինի զրո կամ դրական ամբողջ թիվ',
  },
  'main.files.badChunk': {
    ru: 'Размер фрагмента должен быть целым числом от 2 до {max}',
    en: 'The chunk size must be a whole number from 2 to {max}',
    hy: 'Հատվածի չափը պետք է լինի ամբողջ թիվ՝ 2-ից մինչև {max}',
  },
  'main.files.secret': {
    ru: 'В этом файле хранятся секреты, он закрыт',
    en: 'This file holds secrets and it is closed',
    hy: 'Այս ֆայլում գաղտնիքներ են պահվում, այն փակ է',
  },
  'main.files.isDir': {
    ru: 'Это папка, а не файл',
    en: 'This is a folder, not a file',
    hy: 'Սա պանակ է, ոչ թե ֆայլ',
  },
  'main.files.hardlink': {
    ru: 'У файла есть второе имя, возможно вне проекта, прочитать его нельзя',
    en: 'The file has a second name, perhaps outside the project, and cannot be read',
    hy: 'Ֆայլն ունի երկրորդ անուն, հնարավոր է՝ նախագծից դուրս, այն կարդալ հնարավոր չէ',
  },
  'main.files.image': {
    ru: 'Это изображение, а не текст',
    en: 'This is an image, not a text',
    hy: 'Սա պատկեր է, ոչ թե տեքստ',
  },
  'main.files.tooBig': {
    ru: 'Файл слишком большой, чтобы читать его как текст. Часть его покажет команда, например `head`.',
    en: 'The file is too big to be read as text. A command such as `head` shows a part of it.',
    hy: 'Ֆայլը չափազանց մեծ է՝ որպես տեքստ կարդալու համար։ Դրա մի մասը ցույց կտա հրամանը, օրինակ՝ `head`։',
  },
  'main.files.binary': {
    ru: 'Это не текстовый файл. Его текст покажет команда, например `pdftotext a.pdf -`, `unzip -p a.docx word/document.xml` или скрипт.',
    en: 'This is not a text file. A command shows its text, such as `pdftotext a.pdf -`, `unzip -p a.docx word/document.xml` or a script.',
    hy: 'Սա տեքստային ֆայլ չէ։ Դրա տեքստը ցույց կտա հրամանը, օրինակ՝ `pdftotext a.pdf -`, `unzip -p a.docx word/document.xml` կամ սկրիպտ։',
  },
  'main.files.readFailed': {
    ru: 'Не удалось прочитать файл: {err}',
    en: 'Could not read the file: {err}',
    hy: 'Չհաջողվեց կարդալ ֆայլը․ {err}',
  },
  'main.files.secretHidden': {
    ru: 'В этом файле хранятся секреты, поэтому VARNOLT его не показывает',
    en: 'This file holds secrets, so VARNOLT does not show it',
    hy: 'Այս ֆայլում գաղտնիքներ են պահվում, ուստի VARNOLT-ն այն ցույց չի տալիս',
  },
  'main.files.manyNames': {
    ru: 'У файла есть второе имя, возможно вне проекта, поэтому он не показан',
    en: 'The file has a second name, perhaps outside the project, so it is not shown',
    hy: 'Ֆայլն ունի երկրորդ անուն, հնարավոր է՝ նախագծից դուրս, ուստի այն չի ցուցադրվում',
  },
  'main.files.tooBigPage': {
    ru: 'Страница больше 8 МБ и здесь не показывается. Уменьшите её картинки или откройте её в браузере',
    en: 'The page is larger than 8 MB and is not shown here. Make its pictures smaller, or open it in the browser',
    hy: 'Էջը մեծ է 8 ՄԲ-ից և այստեղ չի ցուցադրվում։ Փոքրացրեք դրա նկարները կամ բացեք այն դիտարկիչում',
  },
  'main.files.tooBigView': {
    ru: 'Файл слишком большой, чтобы показать его здесь. Спросите о нём агента или откройте в другой программе.',
    en: 'The file is too big to show here. Ask an agent about it, or open it in another program.',
    hy: 'Ֆայլը չափազանց մեծ է այստեղ ցուցադրելու համար։ Հարցրեք դրա մասին գործակալին կամ բացեք այլ ծրագրով։',
  },
  'main.files.noRight': {
    ru: 'Этот файл принадлежит другому пользователю, и читать его вам нельзя.',
    en: 'This file belongs to another user, and you may not read it.',
    hy: 'Այս ֆայլը պատկանում է մեկ այլ օգտատիրոջ, և դուք չեք կարող այն կարդալ։',
  },
  'main.files.gone': {
    ru: 'Этого файла больше нет: его переместили, переименовали или удалили.',
    en: 'This file is no longer there: it was moved, renamed or deleted.',
    hy: 'Այս ֆայլն այլևս չկա. այն տեղափոխվել, վերանվանվել կամ ջնջվել է։',
  },
  'main.files.oldName': {
    ru: 'Имя этого файла записано в старой кодировке, поэтому здесь его не открыть. Переименуйте его в программе, которой вы открываете папки.',
    en: 'The name of this file is in an old encoding, so it cannot be opened here. Rename it in the program that shows your folders.',
    hy: 'Այս ֆայլի անունը հին կոդավորմամբ է, ուստի այստեղ այն հնարավոր չէ բացել։ Վերանվանեք այն պանակները ցույց տվող ծրագրում։',
  },
  'main.files.binaryFile': {
    ru: 'Этот файл здесь не показать. Откройте его из папки.',
    en: "This file can't be shown here. Open it from its folder.",
    hy: 'Այս ֆայլը հնարավոր չէ այստեղ ցուցադրել։ Բացեք այն իր պանակից։',
  },
  'main.files.tempFull': {
    ru: 'В папке временных файлов {path} нет места, поэтому это не сохранено. Освободите его или перезагрузите компьютер и попробуйте ещё раз',
    en: 'The folder for temporary files, {path}, is full, so this was not saved. Free some space there or restart the computer, and try again',
    hy: 'Ժամանակավոր ֆայլերի {path} պանակում տեղ չկա, ուստի սա չի պահվել։ Տեղ ազատեք կամ վերագործարկեք համակարգիչը և նորից փորձեք',
  },
  'main.files.tooBigForDisk': {
    ru: 'Этот диск не принимает такие большие файлы: на флешке с FAT32 один файл — не больше 4 ГБ. Возьмите другой диск',
    en: 'This disk takes no file as large as this: on a stick with FAT32 one file may have 4 GB. Use another disk',
    hy: 'Այս սկավառակն այսքան մեծ ֆայլ չի ընդունում. FAT32-ով կրիչում մեկ ֆայլը կարող է լինել մինչև 4 ԳԲ։ Օգտագործեք այլ սկավառակ',
  },
  'main.files.diskFull': {
    ru: 'Диск заполнен, поэтому это не сохранено. Освободите место и попробуйте ещё раз',
    en: 'The disk is full, so this was not saved. Free some space and try again',
    hy: 'Սկավառակը լի է, ուստի սա չի պահվել։ Տեղ ազատեք և նորից փորձեք',
  },
  'main.files.folderGone': {
    ru: 'Папки больше нет на месте, поэтому это не сохранено. Подключите её диск или верните папку и попробуйте ещё раз',
    en: 'The folder is no longer there, so this was not saved. Connect its disk or put the folder back, and try again',
    hy: 'Պանակն այլևս տեղում չէ, ուստի սա չի պահպանվել։ Միացրեք դրա սկավառակը կամ վերադարձրեք պանակը և նորից փորձեք',
  },
  'main.files.readOnly': {
    ru: 'Папка или её диск открыты только для чтения, поэтому это не сохранено. Разрешите запись и попробуйте ещё раз',
    en: 'The folder or its disk is read-only, so this was not saved. Allow writing there and try again',
    hy: 'Պանակը կամ դրա սկավառակը միայն ընթերցման համար է, ուստի սա չի պահվել։ Թույլատրեք այնտեղ գրել և նորից փորձեք',
  },
  'main.files.writeConflict': {
    ru: 'Файл на диске изменился, пока он был открыт',
    en: 'The file on disk has changed while it was open',
    hy: 'Ֆայլը սկավառակի վրա փոխվել է, մինչ բաց էր',
  },
  'main.files.notUtf8': {
    ru: 'Здесь этот файл можно только читать: он записан не в UTF-8. Чтобы изменить его, откройте его в программе, которая его сохранила, или попросите агента',
    en: 'You can only read this file here, as it is not in UTF-8. To change it, open it in the program that saved it, or ask an agent',
    hy: 'Այս ֆայլն այստեղ կարելի է միայն կարդալ. այն UTF-8 կոդավորմամբ չէ։ Այն փոխելու համար բացեք այն պահպանած ծրագրով կամ խնդրեք գործակալին',
  },
  'main.files.imgFilter': {
    ru: 'Изображения',
    en: 'Images',
    hy: 'Պատկերներ',
  },
  'main.files.allFilter': {
    ru: 'Все файлы',
    en: 'All files',
    hy: 'Բոլոր ֆայլերը',
  },
  'main.files.notAdded': {
    ru: 'Проект не добавлен',
    en: 'The project was not added',
    hy: 'Նախագիծը չի ավելացվել',
  },
  'main.files.secretsBlockedTitle': {
    ru: 'Файлы с секретами не прикреплены',
    en: 'Files with secrets were not attached',
    hy: 'Գաղտնիքներ պարունակող ֆայլերը չեն կցվել',
  },
  'main.files.secretsBlockedMsg': {
    ru: 'В этих файлах хранятся пароли, ключи или токены. Они не прикреплены и не попадут к агенту.',
    en: 'These files hold passwords, keys or tokens. They were not attached and will not reach the agent.',
    hy: 'Այս ֆայլերում պահվում են գաղտնաբառեր, բանալիներ կամ թոքեններ։ Դրանք չեն կցվել և չեն հասնի գործակալին։',
  },
  'main.files.gotIt': {
    ru: 'Понятно',
    en: 'Got it',
    hy: 'Պարզ է',
  },
};
