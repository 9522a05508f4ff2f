/*
 * Words the project side of the interface in Russian, English and Armenian: adding folders,
 * finding them again, marks on files, chats inside projects and the project menu. A project is
 * tied to a folder path, so much of the text covers that tie breaking. A missing folder and one
 * replaced by a link get different explanations, since the first asks the user to find the folder
 * and the second to confirm it by choosing again. If the chosen folder already belongs to another
 * project, the text turns into a question about joining the two. Nothing is computed here; values
 * arrive through named placeholders.
 */
import type { Strings } from './entry.ts';

export const projectsStrings: Strings = {
  'files.projectsTitle': { ru: 'Проекты', en: 'Projects', hy: 'Նախագծեր' },
  'files.openProject': { ru: 'Добавить проект', en: 'Add a project', hy: 'Ավելացնել նախագիծ' },
  'files.openHint': {
    ru: 'Проект — это папка, в которой работают агенты. Перетащите её сюда или нажмите кнопку с папкой выше.',
    en: 'A project is a folder that the agents work in. Drop one here, or press the folder button above.',
    hy: 'Նախագիծը պանակ է, որտեղ աշխատում են գործակալները։ Քաշեք այն այստեղ կամ սեղմեք վերևի պանակի կոճակը։',
  },
  'files.treeOpenFailed': {
    ru: 'Папку не удалось прочитать',
    en: 'The folder could not be read',
    hy: 'Չհաջողվեց կարդալ պանակը',
  },
  'files.treeEmpty': { ru: 'Папка пуста', en: 'The folder is empty', hy: 'Պանակը դատարկ է' },
  'files.projOff': {
    ru: 'Доступ агентов к этой папке выключен',
    en: 'The agents’ access to this folder is off',
    hy: 'Գործակալների հասանելիությունն այս պանակին անջատված է',
  },
  'files.projOn': { ru: 'Включить доступ', en: 'Switch access on', hy: 'Միացնել հասանելիությունը' },
  'files.changeUndone': {
    ru: 'Агент менял файлы в «{name}», когда VARNOLT закрылся, и правка осталась сделанной наполовину. Она отменена: файлы снова такие, как до неё.',
    en: 'An agent was changing files in “{name}” when VARNOLT closed, and the change was only half done. It is undone: the files are as they were before.',
    hy: 'Գործակալը փոխում էր «{name}»-ի ֆայլերը, երբ VARNOLT-ը փակվեց, և փոփոխությունը մնաց կիսատ։ Այն չեղարկված է. ֆայլերը նորից այնպիսին են, ինչպիսին էին դրանից առաջ։',
  },
  'files.notFound': { ru: 'нет папки', en: 'not found', hy: 'չի գտնվել' },
  'files.pathMissing': {
    ru: 'Папка {path} не найдена: её переместили, удалили или не подключён диск, который ей нужен',
    en: 'The folder {path} was not found: it was moved or deleted, or a disk that it needs is not connected',
    hy: '{path} պանակը չի գտնվել. այն տեղափոխվել է, ջնջվել, կամ դրան անհրաժեշտ սկավառակը միացված չէ',
  },
  'files.findAgain': {
    ru: 'Если папку переместили или переименовали, нажмите и выберите её на новом месте',
    en: 'If it was moved or renamed, press here and choose it in its new place',
    hy: 'Եթե այն տեղափոխվել կամ վերանվանվել է, սեղմեք և ընտրեք այն նոր տեղում',
  },
  'files.joinAsk': { ru: 'Объединить проекты?', en: 'Join the projects?', hy: 'Միավորե՞լ նախագծերը։' },
  'files.folderNow': {
    ru: 'Папка проекта «{name}» теперь {path}',
    en: 'The folder of “{name}” is now {path}',
    hy: '«{name}» նախագծի պանակն այժմ՝ {path}',
  },
  'files.joinAskHint': {
    ru: 'Это папка другого проекта, «{to}». Чаты проекта «{from}» окажутся среди его чатов, и вернуть их можно будет только по одному.',
    en: 'This is the folder of another project, “{to}”. The chats of “{from}” would go among its own, and could be taken back only one by one.',
    hy: 'Սա մեկ այլ նախագծի՝ «{to}»-ի պանակն է։ «{from}» նախագծի զրույցները կհայտնվեն դրա զրույցների մեջ, և հետ բերել հնարավոր կլինի միայն մեկ առ մեկ։',
  },
  'files.join': { ru: 'Объединить', en: 'Join', hy: 'Միավորել' },
  'files.elsewhere': { ru: 'выбрать снова', en: 'choose again', hy: 'ընտրել նորից' },
  'files.pathElsewhere': {
    ru: 'На месте папки {path} теперь ссылка в другое место. Если так и нужно, выберите папку ещё раз',
    en: 'The folder {path} is now a link that leads elsewhere. If that is right, choose the folder again',
    hy: '{path} պանակի տեղում այժմ հղում է դեպի այլ տեղ։ Եթե այդպես է պետք, նորից ընտրեք պանակը',
  },
  'files.mark.red': {
    ru: 'Строка {line}: то же самое уже определено в {place}, строка {otherLine}',
    en: 'Line {line}: the same is already defined in {place}, line {otherLine}',
    hy: 'Տող {line}. նույնն արդեն սահմանված է {place}-ում, տող {otherLine}',
  },
  'files.mark.yellow': {
    ru: 'Строка {line}: похоже на повтор из {place}, строка {otherLine}',
    en: 'Line {line}: this seems to repeat {place}, line {otherLine}',
    hy: 'Տող {line}. կարծես կրկնում է {place}-ը, տող {otherLine}',
  },
  'files.mark.split': {
    ru: 'Документ лучше разделить: слов в нём {words}, а удобно читать до {measure}',
    en: 'Better split this document: it has {words} words, and up to {measure} are easy to read',
    hy: 'Փաստաթուղթն ավելի լավ է բաժանել. այն ունի {words} բառ, իսկ հեշտ է կարդալ մինչև {measure}',
  },
  'projChats.looseTitle': { ru: 'Без проекта', en: 'No project', hy: 'Առանց նախագծի' },
  'projChats.none': { ru: 'Без проекта', en: 'No project', hy: 'Առանց նախագծի' },
  'projChats.add': { ru: 'Новый чат в проекте', en: 'New chat in this project', hy: 'Նոր զրույց նախագծում' },
  'projChats.newTitle': {
    ru: 'Начать чат с агентом',
    en: 'Start a chat with',
    hy: 'Սկսել զրույց գործակալի հետ',
  },
  'projChats.attachTitle': {
    ru: 'Перенести сюда чат',
    en: 'Move a chat here',
    hy: 'Տեղափոխել զրույցն այստեղ',
  },
  'projChats.newIn': {
    ru: 'Новый чат в проекте «{name}»',
    en: 'New chat in “{name}”',
    hy: 'Նոր զրույց «{name}» նախագծում',
  },
  'projChats.moved': {
    ru: 'Чат перенесён в «{name}»',
    en: 'The chat was moved to “{name}”',
    hy: 'Զրույցը տեղափոխվեց «{name}»',
  },
  'projChats.chatMenu': { ru: 'Действия с чатом', en: 'Chat actions', hy: 'Զրույցի գործողություններ' },
  'projChats.moveTitle': { ru: 'Перенести в проект', en: 'Move to a project', hy: 'Տեղափոխել նախագիծ' },
  'projChats.look': { ru: 'Значок чата', en: 'The chat’s icon', hy: 'Զրույցի պատկերակը' },
  'projMenu.title': { ru: 'Действия с проектом', en: 'Project actions', hy: 'Նախագծի գործողություններ' },
  'projMenu.pin': { ru: 'Закрепить', en: 'Pin', hy: 'Ամրացնել' },
  'projMenu.unpin': { ru: 'Открепить', en: 'Unpin', hy: 'Ապամրացնել' },
  'projMenu.edit': { ru: 'Настроить…', en: 'Edit…', hy: 'Կարգավորել…' },
  'projMenu.archive': {
    ru: 'Убрать все чаты в архив',
    en: 'Archive all its chats',
    hy: 'Արխիվացնել բոլոր զրույցները',
  },
  'projMenu.archived': {
    ru: 'Чатов убрано в архив: {n}. Их можно найти поиском',
    en: 'Chats archived: {n}. The search still finds them',
    hy: 'Արխիվացվել է {n} զրույց։ Դրանք կարելի է գտնել որոնմամբ',
  },
  'projMenu.remove': { ru: 'Убрать из списка', en: 'Remove from the list', hy: 'Հանել ցանկից' },
};
