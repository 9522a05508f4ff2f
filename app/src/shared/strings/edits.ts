/*
 * Words the outcome of file changes proposed by an agent: why a change is refused or fails, what
 * an approval card says about it, and how an interrupted change can be undone. The texts have two
 * readers. Many under main.pe instruct the agent and speak of "the user" or "them", while those
 * under main.perm and main.control speak to the person as "you". Labels under main.shown name the
 * parts and formatting of a document that a change touches. Keep the reader in mind when editing,
 * since an instruction meant for one makes no sense to the other.
 */
import type { Strings } from './entry.ts';

/**
 * diskFull, badName and readOnly start in lower case in Russian and English, so they fit the {err}
 * slot of applyFailed: "The change could not be written: the user’s disk is full." The 128 MB
 * limit and varnolt_command are written out, not filled in, so a change to either means editing
 * all three languages. Keys under main.shown are matched exactly, including the space in "Text
 * box", and Struck and Field differ from their English labels. Armenian puts {folder}
 * mid-sentence, so the path must be substituted, not appended. halfChangeStays follows a failed
 * undo and offers Accept again as the retry.
 */
export const editsStrings: Strings = {
  'main.pe.needPath': {
    ru: 'Нужен полный путь к файлу.',
    en: 'The absolute path of the file is needed.',
    hy: 'Անհրաժեշտ է ֆայլի ամբողջական ուղին։',
  },
  'main.pe.outside': {
    ru: 'Этот путь лежит вне включённых папок проектов. Нужен полный путь внутри проекта.',
    en: 'This path lies outside the enabled project folders. An absolute path inside a project is needed.',
    hy: 'Այս ուղին միացված նախագծերի պանակներից դուրս է։ Անհրաժեշտ է ամբողջական ուղի նախագծի ներսում։',
  },
  'main.pe.serviceFolder': {
    ru: 'Служебные папки (.git, node_modules и подобные) агент не меняет.',
    en: 'Agents do not change service folders such as .git or node_modules.',
    hy: 'Գործակալը չի փոխում ծառայողական պանակները (.git, node_modules և նմանները)։',
  },
  'main.pe.secret': {
    ru: 'В этом файле могут быть секреты, поэтому его меняет только человек. Завершите остальное и назовите ему точную правку.',
    en: 'This file may hold secrets, so only the user changes it. Finish the rest, and give them the exact change to make.',
    hy: 'Այս ֆայլում կարող են գաղտնիքներ լինել, ուստի այն փոխում է միայն մարդը։ Ավարտեք մնացածը և նրան ասեք ճշգրիտ փոփոխությունը։',
  },
  'main.pe.measureRecord': {
    ru: 'Этот файл задаёт, сколько строк может быть в файлах проекта. Его меняет только человек: скажите ему, какой предел нужен и зачем.',
    en: 'This file sets how long the files of the project may grow, and only the user decides that. Tell them which limit you need, and why.',
    hy: 'Այս ֆայլը սահմանում է, թե քանի տող կարող են ունենալ նախագծի ֆայլերը։ Այն փոխում է միայն մարդը. ասեք նրան, թե որ սահմանն է պետք և ինչու։',
  },
  'main.pe.hardlink': {
    ru: 'У этого файла есть второе имя (жёсткая ссылка), возможно вне проекта, поэтому менять его нельзя.',
    en: 'This file has a second name (a hard link), perhaps outside the project, so it cannot be changed.',
    hy: 'Այս ֆայլը երկրորդ անուն ունի (կոշտ հղում), հնարավոր է՝ նախագծից դուրս, ուստի այն փոխել չի կարելի։',
  },
  'main.pe.textOnly': {
    ru: 'Файлы этого вида — не текст, поэтому менять и создавать их так нельзя.',
    en: 'Files of this kind are no text, so they cannot be changed or created like this.',
    hy: 'Այս տեսակի ֆայլերը տեքստ չեն, ուստի դրանք այսպես փոխել կամ ստեղծել չի կարելի։',
  },
  'main.pe.noFile': { ru: 'Такого файла нет.', en: 'There is no such file.', hy: 'Այդպիսի ֆայլ չկա։' },
  'main.pe.isDir': {
    ru: 'Это папка, а не файл.',
    en: 'This is a folder, not a file.',
    hy: 'Սա պանակ է, ոչ թե ֆայլ։',
  },
  'main.pe.tooBig': {
    ru: 'Файл слишком велик для правки. Таблицу и другие данные до 128 МБ меняет скрипт, запущенный через varnolt_command. Для файла больше или другого вида, если пользователь просил об этом, сохраните скрипт и дайте пользователю строку, которая его запустит, с командой cd в его папку: терминал может стоять в другом проекте.',
    en: 'This file is too large for an edit. A table or other data of up to 128 MB is changed by a script that you run with varnolt_command. For a larger file or one of another kind, if the user asked for that, save a script that does it and give them the line that runs it, with a cd to its folder: their terminal may stand in another project.',
    hy: 'Ֆայլը չափազանց մեծ է խմբագրման համար։ Մինչև 128 ՄԲ աղյուսակը և այլ տվյալներ փոխում է varnolt_command-ով գործարկված սկրիպտը։ Ավելի մեծ կամ այլ տեսակի ֆայլի համար, եթե օգտատերը դա է խնդրել, պահպանեք սկրիպտ և տվեք նրան այն գործարկող տողը՝ cd հրամանով դեպի նրա պանակը. տերմինալը կարող է լինել այլ նախագծում։',
  },
  'main.pe.binary': {
    ru: 'Это не текстовый файл в кодировке UTF-8, и правкой его не изменить. Таблицу и другие данные в старой кодировке меняет скрипт, запущенный через varnolt_command. Для другого текста дайте пользователю команду, которая переведёт его в UTF-8, и продолжите, когда он её выполнит.',
    en: 'This is not a text file in UTF-8, and no edit can change it. A table or other data in an old encoding is changed by a script that you run with varnolt_command. For another text, give the user the command that turns it into UTF-8, and go on once they have run it.',
    hy: 'Սա UTF-8 կոդավորմամբ տեքստային ֆայլ չէ, և խմբագրումն այն չի փոխի։ Հին կոդավորմամբ աղյուսակը և այլ տվյալներ փոխում է varnolt_command-ով գործարկված սկրիպտը։ Այլ տեքստի համար տվեք օգտատիրոջը այն UTF-8-ի փոխարկող հրամանը և շարունակեք, երբ նա այն կատարի։',
  },
  'main.pe.gone': {
    ru: 'По этой правке уже принято решение.',
    en: 'This change has already been decided.',
    hy: 'Այս փոփոխության մասին որոշումն արդեն կայացված է։',
  },
  'main.pe.fileAppeared': {
    ru: 'Тем временем появился файл с таким именем. Он остался как был.',
    en: 'A file of this name has appeared meanwhile. It was left as it is.',
    hy: 'Այդ ընթացքում նույն անունով ֆայլ է հայտնվել։ Այն մնացել է անփոփոխ։',
  },
  'main.pe.fileChanged': {
    ru: 'Файл изменился после того, как правка была предложена. Ничего не записано.',
    en: 'The file changed after the edit was proposed. Nothing was written.',
    hy: 'Ֆայլը փոխվել է խմբագրումն առաջարկելուց հետո։ Ոչինչ չի գրվել։',
  },
  'main.pe.applyFailed': {
    ru: 'Не удалось записать правку: {err}',
    en: 'The change could not be written: {err}',
    hy: 'Չհաջողվեց գրել փոփոխությունը՝ {err}',
  },
  'main.pe.diskFull': {
    ru: 'диск пользователя заполнен. Попросите его освободить место и после этого написать «Продолжай».',
    en: 'the user’s disk is full. Tell them to free some space and to write “Go on” then.',
    hy: 'օգտատիրոջ սկավառակը լի է։ Խնդրեք նրան տեղ ազատել և դրանից հետո գրել «Շարունակիր»։',
  },
  'main.pe.badName': {
    ru: 'в имени есть один из знаков \\ : * ? " < > |, а диск проекта их не принимает. Выберите другое имя.',
    en: 'the name holds one of \\ : * ? " < > |, which the disk of this project does not take. Choose another name.',
    hy: 'անվան մեջ կա \\ : * ? " < > | նշաններից մեկը, որոնք նախագծի սկավառակը չի ընդունում։ Ընտրեք այլ անուն։',
  },
  'main.pe.readOnly': {
    ru: 'пользователю нельзя писать в эту папку, или её диск только для чтения. Попросите его разрешить там запись и после этого написать «Продолжай».',
    en: 'the user may not write in this folder, or its disk is read-only. Tell them to allow writing there and to write “Go on” then.',
    hy: 'օգտատերը չի կարող գրել այս պանակում, կամ դրա սկավառակը միայն կարդալու համար է։ Խնդրեք նրան թույլ տալ գրելն այնտեղ և դրանից հետո գրել «Շարունակիր»։',
  },
  'main.pe.noBackupDir': {
    ru: 'Нет папки для резервных копий, а без копии файл не меняется.',
    en: 'There is no folder for backups, and no file is changed without one.',
    hy: 'Պահուստային պատճենների պանակ չկա, իսկ առանց պատճենի ֆայլը չի փոխվում։',
  },
  'main.perm.lines': { ru: 'строк: {n}', en: 'lines: {n}', hy: 'տողեր՝ {n}' },
  'main.perm.unseen': {
    ru: 'Что изменилось внутри, показать нельзя, поэтому решаете вы.',
    en: 'What changed inside can’t be shown, so you decide.',
    hy: 'Թե ներսում ինչ է փոխվել, ցույց տալ հնարավոր չէ, ուստի որոշողը դուք եք։',
  },
  'main.perm.wordsStay': {
    ru: 'Все слова в нём остаются.',
    en: 'All words in it stay.',
    hy: 'Դրա բոլոր բառերը մնում են։',
  },
  'main.shown.Picture': { ru: 'Картинка', en: 'Picture', hy: 'Նկար' },
  'main.shown.Chart': { ru: 'Диаграмма', en: 'Chart', hy: 'Գծապատկեր' },
  'main.shown.Comment': { ru: 'Комментарий', en: 'Comment', hy: 'Մեկնաբանություն' },
  'main.shown.Text box': { ru: 'Надпись', en: 'Text box', hy: 'Տեքստային դաշտ' },
  'main.shown.Shape': { ru: 'Фигура', en: 'Shape', hy: 'Ձև' },
  'main.shown.Deleted': { ru: 'Удалено', en: 'Deleted', hy: 'Ջնջված է' },
  'main.shown.Added': { ru: 'Добавлено', en: 'Added', hy: 'Ավելացված է' },
  'main.shown.Colour': { ru: 'Цвет', en: 'Colour', hy: 'Գույն' },
  'main.shown.Bold': { ru: 'Полужирный', en: 'Bold', hy: 'Թավ' },
  'main.shown.Italic': { ru: 'Курсив', en: 'Italic', hy: 'Շեղատառ' },
  'main.shown.Underlined': { ru: 'Подчёркнутый', en: 'Underlined', hy: 'Ընդգծված' },
  'main.shown.Struck': { ru: 'Зачёркнутый', en: 'Struck out', hy: 'Գծանցված' },
  'main.shown.Style': { ru: 'Стиль', en: 'Style', hy: 'Ոճ' },
  'main.shown.Formula': { ru: 'Формула', en: 'Formula', hy: 'Բանաձև' },
  'main.shown.Field': { ru: 'Поле или ссылка', en: 'Field or link', hy: 'Դաշտ կամ հղում' },
  'main.perm.oldStays': {
    ru: 'Прежний файл останется в папке {folder}',
    en: 'The old file stays in {folder}',
    hy: 'Նախկին ֆայլը կմնա {folder} պանակում',
  },
  'main.perm.workedIn': {
    ru: 'В этом файле работали вы или агент по вашей просьбе.',
    en: 'You, or an agent by your order, have worked in this file.',
    hy: 'Այս ֆայլում աշխատել եք դուք կամ գործակալը՝ ձեր պատվերով։',
  },
  'main.perm.isYours': { ru: 'ваш', en: 'yours', hy: 'ձերը' },
  'main.perm.isNew': { ru: 'новый', en: 'new', hy: 'նոր' },
  'main.perm.isDeleted': { ru: 'удаляется', en: 'is deleted', hy: 'ջնջվում է' },
  'main.perm.goes': {
    ru: 'Файл удаляется. Копия останется в папке {folder}',
    en: 'The file is deleted. A copy stays in {folder}',
    hy: 'Ֆայլը ջնջվում է։ Պատճենը կմնա {folder} պանակում',
  },
  'main.perm.restoreFile': {
    ru: 'Отменить прерванную правку',
    en: 'Undo an interrupted change',
    hy: 'Չեղարկել ընդհատված փոփոխությունը',
  },
  'main.perm.restoreCreated': {
    ru: 'До прерванной правки этого не было. При отмене оно будет удалено.',
    en: 'This did not exist before the interrupted change. Undoing the change removes it.',
    hy: 'Ընդհատված փոփոխությունից առաջ սա գոյություն չուներ։ Չեղարկելիս այն կհեռացվի։',
  },
  'main.perm.restoreOriginal': {
    ru: 'В файл вернётся то, что было в нём до прерванной правки.',
    en: 'The file gets back what it held before the interrupted change.',
    hy: 'Ֆայլը կվերականգնվի այնպես, ինչպես կար ընդհատված փոփոխությունից առաջ։',
  },
  'main.perm.restoreMany': {
    ru: 'В эти файлы вернётся то, что было в них до прерванной правки. Созданное ею будет удалено.',
    en: 'These files get back what they held before the interrupted change. What it had created is removed.',
    hy: 'Այս ֆայլերը կվերականգնվեն այնպես, ինչպես կային ընդհատված փոփոխությունից առաջ։ Դրա ստեղծածը կհեռացվի։',
  },
  'main.perm.halfChange': {
    ru: 'Агент менял эти файлы, когда работу прервал перезапуск, и правка осталась сделанной наполовину. «Принять» — отменить её: файлы станут такими, как до неё, а созданное ею будет удалено. Что изменилось после перезапуска, останется. «Отклонить» — оставить всё как есть.',
    en: 'A restart cut the agent off while it was changing these files, and the change is only half done. Accept undoes it: the files become what they were before, and what it had created is removed. What was changed after the restart stays. Reject leaves everything as it is.',
    hy: 'Գործակալը փոխում էր այս ֆայլերը, երբ վերագործարկումն ընդհատեց աշխատանքը, և փոփոխությունը կատարված է միայն կիսով չափ։ «Ընդունել»-ը չեղարկում է այն. ֆայլերը կդառնան այնպիսին, ինչպիսին էին դրանից առաջ, իսկ դրա ստեղծածը կջնջվի։ Վերագործարկումից հետո փոխվածը կմնա։ «Մերժել»-ը թողնում է ամեն ինչ անփոփոխ։',
  },
  'main.perm.halfChangeStays': {
    ru: 'Отменить прерванную правку целиком не удалось. Проверьте, что диск с этими файлами подключён и на нём есть место, и нажмите «Принять» ещё раз. «Отклонить» — оставить всё как есть.',
    en: 'The interrupted change could not be undone completely. Check that the disk with these files is connected and has free space, then press Accept again. Reject leaves everything as it is.',
    hy: 'Ընդհատված փոփոխությունը չհաջողվեց ամբողջությամբ չեղարկել։ Ստուգեք, որ այս ֆայլերով սկավառակը միացված է և ունի ազատ տեղ, ապա կրկին սեղմեք «Ընդունել»։ «Մերժել»-ը թողնում է ամեն ինչ անփոփոխ։',
  },
  'main.control.untaskedTestCard': {
    ru: 'Команда запустится в копии проекта, и всё, что она изменит, останется там. Ваше разрешение действует и для других таких команд, пока ответ не закончен.',
    en: 'The command runs in a copy of the project, and whatever it changes stays there. Your permission also covers other such commands until the answer ends.',
    hy: 'Հրամանը կգործարկվի նախագծի պատճենում, և ինչ էլ որ այն փոխի, կմնա այնտեղ։ Ձեր թույլտվությունը գործում է նաև այլ նման հրամանների համար, մինչև պատասխանի ավարտը։',
  },
};
