/*
 * Provides the texts for the life of a chat, in Russian, English and Armenian: titles and marks on
 * cut-off answers, saving and reading problems, search, archiving, links, deletion, branching and
 * export. It is a constant table, so which message applies is decided by the code that looks up a
 * key. Several situations have neighbouring variants that differ in cause or in available detail,
 * such as an answer ended by an error, by the program closing or by the window reloading. Some
 * entries are complete notices, while others are pieces meant to be joined to a chat name, a
 * number or another sentence.
 */
import type { Strings } from './entry.ts';

/**
 * The trailing space in branchPrefix matters: joined to "Budget" it gives "Branch: Budget", and
 * trimming it would run the words together. The deletion sentences depend on their order:
 * deleteStudio begins with "Its", which needs the chat named in deleteAskHint, and "them" in
 * deleteArchive refers to the items in deleteStudio. deleteArchive also quotes the chat.archive
 * label in all three languages, so renaming that label means editing both. {size} in spaceWarning
 * has no unit beside it, so the value must bring its own, as in "2 GB". branchFailed needs {err};
 * branchFailedShort serves when there is no reason to show. Curly apostrophes, as in "can’t", do
 * not end the single-quoted literals.
 */
export const historyStrings: Strings = {
  'agent.newChat': { ru: 'Новый чат', en: 'New chat', hy: 'Նոր զրույց' },
  'chat.untitled': { ru: 'Без названия', en: 'Untitled', hy: 'Անվանում չկա' },
  'chat.branchPrefix': { ru: 'Ветка: ', en: 'Branch: ', hy: 'Ճյուղ՝ ' },
  'chat.stopMark': { ru: 'Остановлено', en: 'Stopped', hy: 'Կանգնեցված է' },
  'chat.doneBefore': { ru: 'До этого сделано:', en: 'Done before that:', hy: 'Մինչ այդ արվել է՝' },
  'chat.failedMark': {
    ru: 'Ответ оборвался из-за ошибки',
    en: 'The answer was cut off by an error',
    hy: 'Պատասխանն ընդհատվեց սխալի պատճառով',
  },
  'chat.diedMark': {
    ru: 'Ответ оборвался: VARNOLT закрылся',
    en: 'The answer was cut off: VARNOLT closed',
    hy: 'Պատասխանն ընդհատվեց. VARNOLT-ը փակվեց',
  },
  'chat.reloadedMark': {
    ru: 'Ответ оборвался: окно загрузилось заново',
    en: 'The answer was cut off: the window was loaded again',
    hy: 'Պատասխանն ընդհատվեց. պատուհանը նորից բեռնվեց',
  },
  'chat.turnStillRunning': {
    ru: 'Агент ещё работает в фоне. Ответ появится в этом чате сам',
    en: 'The agent is still working in the background. Its answer will appear in this chat by itself',
    hy: 'Գործակալը դեռ աշխատում է ֆոնում։ Պատասխանն ինքը կհայտնվի այս զրույցում',
  },
  'chat.saveFail': {
    ru: 'Чат пока не сохранился. VARNOLT попробует ещё раз',
    en: 'The chat is not saved yet. VARNOLT will try again',
    hy: 'Զրույցը դեռ չի պահպանվել։ VARNOLT-ը նորից կփորձի',
  },
  'chat.tooMany': {
    ru: 'Чатов этого агента слишком много, новый не сохраняется. Удалите старые: он сохранится сам',
    en: 'This agent has too many chats, so the new one is not saved. Delete old ones, and it saves itself',
    hy: 'Այս գործակալի զրույցները չափազանց շատ են, նորը չի պահպանվում։ Ջնջեք հները, և այն ինքը կպահպանվի',
  },
  'chat.readFail': {
    ru: 'Этот чат сейчас не читается с диска. Его файл не тронут: откройте чат ещё раз, чтобы попробовать снова',
    en: 'This chat can’t be read from the disk now. Its file stays as it is: open the chat again to try once more',
    hy: 'Այս զրույցն այժմ չի ընթերցվում սկավառակից։ Դրա ֆայլն անփոփոխ է․ նորից բացեք զրույցը՝ կրկին փորձելու համար',
  },
  'chat.storeFail': {
    ru: 'История чатов не открылась. До перезапуска чаты хранятся в самом окне',
    en: 'The chat history did not open. Until a restart the window itself keeps your chats',
    hy: 'Զրույցների պատմությունը չբացվեց։ Մինչև վերագործարկումը զրույցները պահվում են պատուհանում',
  },
  'chat.migrateFail': {
    ru: 'Прежние чаты пока не перенеслись. Они целы, VARNOLT повторит при следующем запуске',
    en: 'Your earlier chats are not moved yet. They are safe, and VARNOLT will try again at the next start',
    hy: 'Նախկին զրույցները դեռ չեն տեղափոխվել։ Դրանք անվնաս են, VARNOLT-ը կկրկնի հաջորդ մեկնարկին',
  },
  'chat.saveQuotaFull': {
    ru: 'В хранилище окна нет места: последние изменения чатов могут не пережить сбой',
    en: 'The window’s storage is full: the latest chat changes may not survive a crash',
    hy: 'Պատուհանի պահոցում տեղ չկա. զրույցների վերջին փոփոխությունները կարող են կորչել խափանման դեպքում',
  },
  'chat.wordsUnsaved': {
    ru: 'Диск заполнен: то, что вы пишете, при сбое пропадёт. Освободите место',
    en: 'The disk is full: a crash would lose what you are writing. Free some space',
    hy: 'Սկավառակը լի է․ խափանման դեպքում ձեր գրածը կկորչի։ Տեղ ազատեք',
  },
  'chat.spaceWarning': {
    ru: 'История чатов занимает уже {size}',
    en: 'The chat history already takes {size}',
    hy: 'Զրույցների պատմությունն արդեն զբաղեցնում է {size}',
  },
  'projChats.more': { ru: 'Ещё {n}', en: '{n} more', hy: 'Եվս {n}' },
  'projChats.less': { ru: 'Свернуть', en: 'Show fewer', hy: 'Ծալել' },
  'chat.searchPlaceholder': {
    ru: 'Найти чат или документ',
    en: 'Find a chat or document',
    hy: 'Զրույց կամ փաստաթուղթ',
  },
  'chat.searchEmpty': { ru: 'Ничего не найдено', en: 'Nothing was found', hy: 'Ոչինչ չի գտնվել' },
  'chat.rename': { ru: 'Переименовать', en: 'Rename', hy: 'Վերանվանել' },
  'chat.archive': { ru: 'Убрать в архив', en: 'Archive', hy: 'Արխիվացնել' },
  'chat.unarchive': { ru: 'Вернуть из архива', en: 'Take out of the archive', hy: 'Վերադարձնել արխիվից' },
  'chat.archived': {
    ru: 'Чат убран в архив. Его можно найти поиском',
    en: 'The chat is archived. The search still finds it',
    hy: 'Զրույցն արխիվացվել է։ Այն կարելի է գտնել որոնմամբ',
  },
  'chat.archivedMark': { ru: 'архив', en: 'archived', hy: 'արխիվ' },
  'chat.copyLink': { ru: 'Скопировать ссылку', en: 'Copy link', hy: 'Պատճենել հղումը' },
  'chat.linkCopied': {
    ru: 'Ссылка скопирована. Вставьте её в сообщение любому агенту',
    en: 'Link copied. Paste it into a message to any agent',
    hy: 'Հղումը պատճենվեց։ Տեղադրեք այն ցանկացած գործակալին ուղղված հաղորդագրությունում',
  },
  'chat.linked': {
    ru: 'Переписка из другого чата, на который дана ссылка',
    en: 'The conversation of the linked chat',
    hy: 'Հղումով նշված զրույցի նամակագրությունը',
  },
  'chat.export': { ru: 'Сохранить в файл…', en: 'Export to a file…', hy: 'Պահպանել ֆայլում…' },
  'chat.deleteAsk': { ru: 'Удалить чат?', en: 'Delete this chat?', hy: 'Ջնջե՞լ զրույցը։' },
  'chat.deleteAskHint': {
    ru: 'Чат «{name}» и все его сообщения будут удалены. Отменить это нельзя.',
    en: '“{name}” and all its messages will be deleted. This can’t be undone.',
    hy: '«{name}» զրույցը և դրա բոլոր հաղորդագրությունները կջնջվեն։ Սա հնարավոր չէ հետարկել։',
  },
  'chat.deleteStudio': {
    ru: 'Его фильм, страницы и документы больше не откроются в «Медиа»: в папке проекта останутся только файлы.',
    en: 'Its film, pages and documents will no longer open in “Media”: only their files stay in the project’s folder.',
    hy: 'Դրա ֆիլմը, էջերն ու փաստաթղթերն այլևս չեն բացվի «Մեդիա»-ում․ նախագծի պանակում կմնան միայն ֆայլերը։',
  },
  'chat.deleteArchive': {
    ru: 'Чтобы сохранить их, выберите «Убрать в архив».',
    en: 'To keep them, choose “Archive” instead.',
    hy: 'Դրանք պահելու համար ընտրեք «Արխիվացնել»։',
  },
  'chat.deleteBusy': {
    ru: 'Агент ещё отвечает в этом чате. Остановите его или дождитесь ответа',
    en: 'The agent is still answering in this chat. Stop it or wait for the answer',
    hy: 'Գործակալը դեռ պատասխանում է այս զրույցում։ Կանգնեցրեք նրան կամ սպասեք պատասխանին',
  },
  'chat.branchCreated': {
    ru: 'Ветка создана. Исходный чат не изменился',
    en: 'Branch created. The original chat is unchanged',
    hy: 'Ճյուղը ստեղծվեց։ Սկզբնական զրույցը չի փոխվել',
  },
  'chat.branchFailed': {
    ru: 'Не удалось создать ветку: {err}',
    en: 'The branch could not be created: {err}',
    hy: 'Չհաջողվեց ստեղծել ճյուղը՝ {err}',
  },
  'chat.branchFailedShort': {
    ru: 'Не удалось создать ветку. Попробуйте ещё раз',
    en: 'The branch could not be created. Try again',
    hy: 'Չհաջողվեց ստեղծել ճյուղը։ Փորձեք կրկին',
  },
  'chat.noBranchPoint': {
    ru: 'От этого ответа ветку начать нельзя',
    en: 'No branch can start from this answer',
    hy: 'Այս պատասխանից ճյուղ սկսել հնարավոր չէ',
  },
  'chat.noThread': {
    ru: 'Ветку можно создать после первого ответа Codex',
    en: 'A branch can be made after Codex’s first answer',
    hy: 'Ճյուղ կարելի է ստեղծել Codex-ի առաջին պատասխանից հետո',
  },
  'chat.codexBranchTitle': {
    ru: 'Ветка в новом чате. У Codex она продолжается с конца переписки',
    en: 'Branch into a new chat. With Codex it continues from the end of the conversation',
    hy: 'Ճյուղ նոր զրույցում։ Codex-ի դեպքում այն շարունակվում է զրույցի վերջից',
  },
  'export.files': { ru: 'Файлы: {names}', en: 'Files: {names}', hy: 'Ֆայլեր՝ {names}' },
  'export.done': { ru: 'Чат сохранён в файл', en: 'The chat was exported', hy: 'Զրույցը պահպանվեց ֆայլում' },
  'export.empty': {
    ru: 'В этом чате пока нет текста',
    en: 'This chat has no text yet',
    hy: 'Այս զրույցում դեռ տեքստ չկա',
  },
  'export.fail': {
    ru: 'Не удалось сохранить чат в файл',
    en: 'The chat could not be exported',
    hy: 'Չհաջողվեց զրույցը պահպանել ֆայլում',
  },
};
