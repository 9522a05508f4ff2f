/*
 * Supplies the messages for keeping versions of a project with git: showing changes, saving,
 * discarding, rolling back, sending to GitHub and signing in there with a token. Keys under
 * `main.git` cover the work on versions and those under `main.gh` the token and the account. Most
 * entries are whole messages to the user, but some are names for things that git stores, and a few
 * are only parts of a longer message. Many tell what state the files are in after a failure, so
 * the steps that lead to a message must really leave them in that state. The module itself holds
 * only data.
 */
import type { Strings } from './entry.ts';

/**
 * `checkRefused` says "refused it" without naming the version, so it needs a sentence before it,
 * and `pointRefused` ends in a colon, so git's own words must follow. `commitDefault`,
 * `pointBeforeRollback`, `rollbackTo` and `stashReserve` are titles, not messages: with the
 * subject "New menu", `rollbackTo` reads "Back to “New menu”". In `unfinished` the English puts
 * "a" before `{what}` and the Armenian adds an ending to it, so the value must be a noun such as
 * "merge". `revertHalf` and `pointFail` hold only if the reserve or safety version is made before
 * the files are touched.
 */
export const gitStrings: Strings = {
  'main.git.diskFull': {
    ru: 'Диск заполнен. Освободите место и попробуйте ещё раз.',
    en: 'The disk is full. Free some space and try again.',
    hy: 'Սկավառակը լի է։ Տեղ ազատեք և նորից փորձեք։',
  },
  'main.git.locked': {
    ru: 'С версиями проекта сейчас работает другая программа. Попробуйте ещё раз, когда она закончит. Если такой нет, удалите файл {lock}',
    en: 'Another program is working on the versions of this project. Try again when it has finished. If there is none, delete the file {lock}',
    hy: 'Նախագծի տարբերակների հետ այս պահին աշխատում է այլ ծրագիր։ Փորձեք նորից, երբ այն ավարտի։ Եթե այդպիսին չկա, ջնջեք {lock} ֆայլը',
  },
  'main.git.timeout': {
    ru: 'Git не ответил за {min} мин и был остановлен. Попробуйте ещё раз; в терминале видно, чего он ждёт.',
    en: 'Git did not answer within {min} min and was stopped. Try again; in the terminal you can see what it waits for.',
    hy: 'Git-ը {min} րոպեում չպատասխանեց և կանգնեցվեց։ Փորձեք ևս մեկ անգամ․ տերմինալում երևում է, թե ինչի է այն սպասում։',
  },
  'main.git.statusErr': {
    ru: 'Не удалось узнать, что изменилось в проекте.',
    en: 'Could not find out what changed in the project.',
    hy: 'Չհաջողվեց պարզել, թե ինչ է փոխվել նախագծում։',
  },
  'main.git.badProject': {
    ru: 'Этой папки нет среди включённых проектов.',
    en: 'This folder is not one of the enabled projects.',
    hy: 'Այս պանակը միացված նախագծերի մեջ չէ։',
  },
  'main.git.commitNoDir': {
    ru: 'Сохранять нечего: не включён ни один проект.',
    en: 'There is nothing to save: no project is enabled.',
    hy: 'Պահպանելու բան չկա․ ոչ մի նախագիծ միացված չէ։',
  },
  'main.git.chooseProject': {
    ru: 'Сначала выберите проект.',
    en: 'Choose a project first.',
    hy: 'Նախ ընտրեք նախագիծը։',
  },
  'main.git.notRepo': {
    ru: 'Проект не под git, поэтому у него нет версий. Выполните git init в его папке.',
    en: 'The project is not under git, so it has no versions. Run git init in its folder.',
    hy: 'Նախագիծը git-ի տակ չէ, ուստի տարբերակներ չունի։ Կատարեք git init նրա պանակում։',
  },
  'main.git.unreadable': {
    ru: 'Файл «{file}» принадлежит другому пользователю, и прочитать его нельзя, поэтому версия не сохранена. Откройте к нему доступ или впишите его в .gitignore и повторите.',
    en: 'The file “{file}” belongs to another user and cannot be read, so no version was saved. Make it readable or name it in .gitignore, and try again.',
    hy: '«{file}» ֆայլը պատկանում է մեկ այլ օգտատիրոջ և հնարավոր չէ կարդալ, ուստի տարբերակը չի պահպանվել։ Բացեք դրա հասանելիությունը կամ գրեք այն .gitignore-ում և նորից փորձեք։',
  },
  'main.git.foreign': {
    ru: 'Папка принадлежит другому пользователю или пришла с другого компьютера, поэтому git не открывает её версии. Если вы ей доверяете, выполните в терминале: {line}',
    en: 'This folder belongs to another user or comes from another computer, so git does not open its versions. If you trust it, run in the terminal: {line}',
    hy: 'Պանակը պատկանում է մեկ այլ օգտատիրոջ կամ այլ համակարգչից է, ուստի git-ը չի բացում նրա տարբերակները։ Եթե վստահում եք դրան, տերմինալում կատարեք՝ {line}',
  },
  'main.git.notRepoShort': {
    ru: 'Проект не под git.',
    en: 'The project is not under git.',
    hy: 'Նախագիծը git-ի տակ չէ։',
  },
  'main.git.commitDetached': {
    ru: 'Проект сейчас не на ветке (detached HEAD), и версия потерялась бы. Сначала вернитесь на ветку.',
    en: 'The project is on no branch (detached HEAD), so the version would get lost. Return to a branch first.',
    hy: 'Նախագիծը ոչ մի ճյուղի վրա չէ (detached HEAD), և տարբերակը կկորչեր։ Նախ վերադարձեք ճյուղին։',
  },
  'main.git.unfinished': {
    ru: 'Git ещё не закончил {what}. Исправьте файлы с метками конфликта и выполните в терминале {go}. Отменит всё это {back}',
    en: 'Git has not finished a {what}. Settle the files with marks of a conflict and run {go} in the terminal. To take it back, run {back}',
    hy: 'Git-ը դեռ չի ավարտել {what}-ը։ Ուղղեք հակասության նշաններով ֆայլերը և տերմինալում կատարեք {go}։ Այն հետ կվերցնի {back}',
  },
  'main.git.unsolvedConflict': {
    ru: 'В «{file}» остались метки конфликта слияния. Исправьте файл и повторите: пока ничего не изменено.',
    en: '“{file}” still holds the marks of a merge conflict. Mend the file and try again: nothing was changed.',
    hy: '«{file}»-ում դեռ կան միաձուլման հակասության նշաններ։ Ուղղեք ֆայլը և կրկին փորձեք․ ոչինչ չի փոխվել։',
  },
  'main.git.twoVersions': {
    ru: 'Файл «{file}» изменён с обеих сторон, а в версии останется один. Чтобы оставить тот, что лежал в папке, выполните в терминале {keep}. Чтобы взять другой: {take}. Затем повторите: пока ничего не изменено.',
    en: 'Both sides have changed “{file}”, and a version holds only one of them. To keep the one that was in the folder, run {keep} in the terminal. To take the other one, run {take}. Then try again: nothing was changed.',
    hy: '«{file}»-ը փոխվել է երկու կողմից, իսկ տարբերակում կմնա միայն մեկը։ Պանակում եղածը պահելու համար տերմինալում կատարեք {keep}։ Մյուսը վերցնելու համար՝ {take}։ Հետո կրկին փորձեք․ ոչինչ չի փոխվել։',
  },
  'main.git.addFail': {
    ru: 'Не удалось собрать изменения для сохранения.',
    en: 'Could not gather the changes for saving.',
    hy: 'Չհաջողվեց հավաքել փոփոխությունները պահպանելու համար։',
  },
  'main.git.noChanges': {
    ru: 'Сохранять нечего: изменений нет.',
    en: 'Nothing to save: there are no changes.',
    hy: 'Պահպանելու բան չկա․ փոփոխություններ չկան։',
  },
  'main.git.commitFail': {
    ru: 'Не удалось сохранить версию.',
    en: 'Could not save the version.',
    hy: 'Չհաջողվեց պահպանել տարբերակը։',
  },
  'main.git.checkRefused': {
    ru: 'Её не пропустила собственная проверка проекта:\n{error}\nВсё, что она говорит, покажет в терминале {line}',
    en: "The project's own check refused it:\n{error}\nIn the terminal {line} shows all that it says",
    hy: 'Նախագծի սեփական ստուգումը մերժեց այն՝\n{error}\nՏերմինալում {line} ցույց կտա ամբողջ պատասխանը',
  },
  'main.git.commitDefault': { ru: 'Сохранённая версия', en: 'Saved version', hy: 'Պահպանված տարբերակ' },
  'main.git.documentDiff': {
    ru: 'Чтобы увидеть изменённые слова, нажмите имя этого файла выше.',
    en: 'To see the changed words, press this file’s name above.',
    hy: 'Փոփոխված բառերը տեսնելու համար սեղմեք այս ֆայլի անունը վերևում։',
  },
  'main.git.logErr': {
    ru: 'Не удалось прочитать список версий.',
    en: 'Could not read the list of versions.',
    hy: 'Չհաջողվեց կարդալ տարբերակների ցանկը։',
  },
  'main.git.noUnsaved': {
    ru: 'В папке этого проекта несохранённых изменений нет.',
    en: 'There are no unsaved changes in this project’s folder.',
    hy: 'Այս նախագծի պանակում չպահպանված փոփոխություններ չկան։',
  },
  'main.git.savedWithout': {
    ru: 'Версия сохранена без файлов из «{folder}»: это отдельный репозиторий, и его версии хранятся в нём самом.',
    en: 'The version is saved without the files in “{folder}”: it is a repository of its own and keeps its versions itself.',
    hy: 'Տարբերակը պահպանված է առանց «{folder}»-ի ֆայլերի․ դա առանձին պահոց է և իր տարբերակները պահում է ինքը։',
  },
  'main.git.secretsLeft': {
    ru: 'В версии не попадает: {files}. Там могут быть пароли или ключи, а то, что хранит git, читают и агенты. Добавить файл всё же можно в терминале: git add -f',
    en: 'Left out of all versions: {files}. It may hold passwords or keys, and agents can read what git keeps. To take a file in all the same, run git add -f in the terminal',
    hy: 'Տարբերակների մեջ չի մտնում՝ {files}։ Այնտեղ կարող են լինել գաղտնաբառեր կամ բանալիներ, իսկ git-ի պահածը գործակալները նույնպես կարդում են։ Այնուամենայնիվ ավելացնելու համար տերմինալում կատարեք git add -f',
  },
  'main.git.largeLeft': {
    ru: 'В версии не попадает: {files}. GitHub не принимает файлы больше 100 МБ. На этом компьютере файл остаётся как есть',
    en: 'Left out of all versions: {files}. GitHub takes no file of more than 100 MB. On this computer it stays as it is',
    hy: 'Տարբերակների մեջ չի մտնում՝ {files}։ GitHub-ը 100 ՄԲ-ից մեծ ֆայլեր չի ընդունում։ Այս համակարգչում ֆայլը մնում է ինչպես կա',
  },
  'main.git.ownRepository': {
    ru: 'Не сохранено только в «{folder}», а это отдельный репозиторий. Сохраните или отмените его изменения в нём самом.',
    en: 'Only “{folder}” is unsaved, and it is a repository of its own. Save or discard its changes there.',
    hy: 'Չպահպանված է միայն «{folder}»-ը, իսկ դա առանձին պահոց է։ Պահպանեք կամ չեղարկեք դրա փոփոխությունները հենց այնտեղ։',
  },
  'main.git.revertFail': {
    ru: 'Не удалось отложить изменения.',
    en: 'Could not put the changes aside.',
    hy: 'Չհաջողվեց փոփոխությունները մի կողմ դնել։',
  },
  'main.git.revertHalf': {
    ru: 'Папка очищена не до конца, но все изменения лежат в резерве. Устраните причину и отмените ещё раз; вернёт их {line}. Причина: {error}',
    en: 'The folder was not cleared to the end, but all changes are in the reserve. Remove the cause and discard again; {line} brings them back. The cause: {error}',
    hy: 'Պանակը մինչև վերջ չի մաքրվել, բայց բոլոր փոփոխությունները պահուստում են։ Վերացրեք պատճառը և կրկին չեղարկեք․ դրանք կվերադարձնի {line} հրամանը։ Պատճառը՝ {error}',
  },
  'main.git.stashReserve': {
    ru: 'VARNOLT: резерв отменённых изменений',
    en: 'VARNOLT: reserve of discarded changes',
    hy: 'VARNOLT․ չեղարկված փոփոխությունների պահուստ',
  },
  'main.git.restoreDetached': {
    ru: 'Проект сейчас не на ветке (detached HEAD). Вернитесь на ветку, чтобы откатить его.',
    en: 'The project is on no branch (detached HEAD). Return to a branch to roll it back.',
    hy: 'Նախագիծը ոչ մի ճյուղի վրա չէ (detached HEAD)։ Հետ գնալու համար վերադարձեք ճյուղին։',
  },
  'main.git.badVersion': {
    ru: 'Такой версии нет.',
    en: 'There is no such version.',
    hy: 'Այդպիսի տարբերակ չկա։',
  },
  'main.git.currentVersion': {
    ru: 'Это и есть текущая версия.',
    en: 'This is already the current version.',
    hy: 'Սա հենց ընթացիկ տարբերակն է։',
  },
  'main.git.stillOpen': {
    ru: 'Похоже, ещё открыто в другой программе: {files}. Там видно то, что было до этого: закройте файл без сохранения и откройте снова.',
    en: 'Still open in another program, it seems: {files}. What you see there is from before: close it without saving, and open it again.',
    hy: 'Կարծես դեռ բաց է այլ ծրագրում՝ {files}։ Այնտեղ երևում է նախկինը. փակեք ֆայլն առանց պահելու և կրկին բացեք։',
  },
  'main.git.restoreIgnored': {
    ru: 'Откат затёр бы «{file}»: git его сейчас не отслеживает, и копии нигде нет. Перенесите его в другое место и повторите.',
    en: 'Going back would overwrite “{file}”, which git now ignores and keeps no copy of. Move it elsewhere and try again.',
    hy: 'Հետ գնալը կվերագրեր «{file}»-ը, որը git-ն այժմ անտեսում է և պատճեն չունի։ Տեղափոխեք այն և կրկին փորձեք։',
  },
  'main.git.restoreStudio': {
    ru: 'В этой версии вместо папки, где лежит «{file}», было что-то другое, а документы студий остаются. Перенесите их в другое место и повторите.',
    en: 'In that version something else was in place of the folder that holds “{file}”, and the studios’ documents stay. Move them elsewhere and try again.',
    hy: 'Այդ տարբերակում «{file}»-ը պարունակող պանակի տեղում այլ բան էր, իսկ ստուդիաների փաստաթղթերը մնում են։ Տեղափոխեք դրանք այլ տեղ և կրկին փորձեք։',
  },
  'main.git.pointBeforeRollback': {
    ru: 'Страховочная версия перед откатом',
    en: 'Safety version before a rollback',
    hy: 'Ապահովագրական տարբերակ հետ գնալուց առաջ',
  },
  'main.git.pointFail': {
    ru: 'Не удалось сохранить страховочную версию, поэтому откат не начат.',
    en: 'The safety version could not be saved, so nothing was rolled back.',
    hy: 'Ապահովագրական տարբերակը չպահպանվեց, ուստի ոչինչ հետ չի բերվել։',
  },
  'main.git.pointRefused': {
    ru: 'Git не принял несохранённые изменения как страховочную версию, поэтому откат не начат. Отмените их (они уйдут в резерв) или исправьте то, о чём он говорит:',
    en: 'Git did not take the unsaved changes as a safety version, so nothing was rolled back. Discard them (they are kept in reserve), or mend what it tells:',
    hy: 'Git-ը չընդունեց չպահպանված փոփոխությունները որպես ապահովագրական տարբերակ, ուստի ոչինչ հետ չի բերվել։ Չեղարկեք դրանք (կպահվեն պահուստում) կամ ուղղեք այն, ինչի մասին նա ասում է․',
  },
  'main.git.revertConflict': {
    ru: 'Откат упёрся в конфликт и отменён. Файлы остались как были, а несохранённое, если было, теперь в отдельной версии.',
    en: 'The rollback ran into a conflict and was cancelled. The files are as they were, and unsaved changes, if any, are now a version of their own.',
    hy: 'Հետ գնալիս հակասություն առաջացավ, և այն չեղարկվեց։ Ֆայլերը մնացին անփոփոխ, իսկ չպահպանվածը, եթե կար, այժմ առանձին տարբերակ է։',
  },
  'main.git.ofBranch': {
    ru: 'Эта версия сделана в другой ветке, которую влили позже: сам проект таким не был. Выберите версию до неё или после.',
    en: 'This version was made on another branch, which was merged later: the project itself never was like this. Choose a version before or after it.',
    hy: 'Այս տարբերակն արվել է մեկ այլ ճյուղում, որը հետո է միաձուլվել. նախագիծն ինքը երբեք այդպիսին չի եղել։ Ընտրեք դրանից առաջ կամ հետո եղած տարբերակ։',
  },
  'main.git.rollbackTo': {
    ru: 'Возврат к «{subject}»',
    en: 'Back to “{subject}”',
    hy: 'Վերադարձ «{subject}» տարբերակին',
  },
  'main.git.rollbackFail': {
    ru: 'Не удалось сохранить откат как версию.',
    en: 'Could not save the rollback as a version.',
    hy: 'Չհաջողվեց վերադարձը պահպանել որպես տարբերակ։',
  },
  'main.git.studioStays': {
    ru: 'От этой версии отличаются только документы студий, а они остаются.',
    en: 'Only documents of the studios differ from that version, and they stay.',
    hy: 'Այդ տարբերակից տարբերվում են միայն ստուդիաների փաստաթղթերը, և դրանք մնում են։',
  },
  'main.git.studioKept': {
    ru: 'Не возвращено, потому что лежит в студии: {files}. Чтобы вернуть и это, попросите агента взять его из той версии.',
    en: 'Not taken back, as it belongs to a studio: {files}. For that, too, ask an agent to fetch it from that version.',
    hy: 'Հետ չի բերվել, քանի որ ստուդիայում է՝ {files}։ Դա էլ վերադարձնելու համար խնդրեք գործակալին վերցնել այն այդ տարբերակից։',
  },
  'main.git.alreadyThere': {
    ru: 'Файлы проекта уже такие же, как в этой версии.',
    en: "The project's files are already the same as in that version.",
    hy: 'Նախագծի ֆայլերն արդեն նույնն են, ինչ այդ տարբերակում։',
  },
  'main.git.pushNoToken': {
    ru: 'Сначала войдите в GitHub.',
    en: 'Sign in to GitHub first.',
    hy: 'Նախ մուտք գործեք GitHub։',
  },
  'main.git.pushWindows': {
    ru: 'В Windows отправка на GitHub не работает.',
    en: 'Sending to GitHub does not work on Windows.',
    hy: 'Windows-ում GitHub ուղարկելը չի աշխատում։',
  },
  'main.git.pushNoRemote': {
    ru: 'У проекта ещё нет адреса на GitHub. Создайте пустой репозиторий на странице github.com/new. Потом выполните в терминале, со своим адресом:\n{line}',
    en: 'The project has no address on GitHub yet. Make an empty repository on the page github.com/new. Then run this in the terminal, with your own address:\n{line}',
    hy: 'Նախագիծը դեռ հասցե չունի GitHub-ում։ Ստեղծեք դատարկ պահոց github.com/new էջում։ Հետո կատարեք տերմինալում՝ ձեր հասցեով․\n{line}',
  },
  'main.git.pushNotGithub': {
    ru: 'Адрес origin или его адрес для отправки ведёт не в этот репозиторий на GitHub. Ничего не отправлено.',
    en: 'The origin, or its push address, does not lead to this repository on GitHub. Nothing was sent.',
    hy: 'origin-ը կամ դրա ուղարկման հասցեն չի տանում GitHub-ի այս պահոցը։ Ոչինչ չի ուղարկվել։',
  },
  'main.git.pushDetached': {
    ru: 'Отправлять нечего: проект не на ветке или в ней ещё нет версий.',
    en: 'There is no branch to send: the project is on none, or it has no versions yet.',
    hy: 'Ուղարկելու ճյուղ չկա․ նախագիծը ճյուղի վրա չէ կամ դեռ տարբերակներ չունի։',
  },
  'main.git.pushSshDenied': {
    ru: 'GitHub не принял ваш ключ SSH. Проверьте, что он добавлен в ваш аккаунт GitHub и что вам можно писать в этот репозиторий.',
    en: 'GitHub did not accept your SSH key. Check that it is added to your GitHub account and that you may write to this repository.',
    hy: 'GitHub-ը չընդունեց ձեր SSH բանալին։ Ստուգեք, որ այն ավելացված է ձեր GitHub հաշվին, և որ դուք կարող եք գրել այս պահոցում։',
  },
  'main.git.pushDenied': {
    ru: 'GitHub отказал в доступе. Проверьте, что токен действует и разрешает запись в этот репозиторий.',
    en: 'GitHub denied access. Check that the token is valid and may write to this repository.',
    hy: 'GitHub-ը մերժեց մուտքը։ Ստուգեք, որ տոկենը վավեր է և թույլ է տալիս գրել այս պահոցում։',
  },
  'main.git.pushRejected': {
    ru: 'На GitHub есть версии, которых нет у вас. Заберите их, выполнив в терминале: {line}. Потом отправьте снова.',
    en: 'GitHub has versions that you lack. Take them in by running in the terminal: {line}. Then send again.',
    hy: 'GitHub-ում կան տարբերակներ, որոնք դուք չունեք։ Վերցրեք դրանք՝ տերմինալում կատարելով՝ {line}։ Հետո նորից ուղարկեք։',
  },
  'main.git.pushTooBig': {
    ru: 'GitHub не принимает файлы больше 100 МБ, а в ваших версиях есть «{file}», поэтому ничего не отправлено. Уберите этот файл из проекта и выполните в терминале: {line}. Остальные файлы останутся, а неотправленные версии станут одной, когда вы сохраните версию снова.',
    en: 'GitHub takes no file of more than 100 MB, and your versions hold “{file}”, so nothing was sent. Move that file out of the project and run in the terminal: {line}. The other files stay, and the versions that were not sent become one when you save a version again.',
    hy: 'GitHub-ը 100 ՄԲ-ից մեծ ֆայլեր չի ընդունում, իսկ ձեր տարբերակներում կա «{file}», ուստի ոչինչ չի ուղարկվել։ Հանեք այդ ֆայլը նախագծից և տերմինալում կատարեք՝ {line}։ Մյուս ֆայլերը կմնան, իսկ չուղարկված տարբերակները կդառնան մեկը, երբ նորից տարբերակ պահպանեք։',
  },
  'main.git.pushNoNet': {
    ru: 'Нет связи с GitHub. Проверьте интернет.',
    en: 'GitHub is out of reach. Check your connection.',
    hy: 'GitHub-ի հետ կապ չկա։ Ստուգեք ինտերնետը։',
  },
  'main.git.pushFailGeneric': {
    ru: 'Не удалось отправить версии.',
    en: 'Could not send the versions.',
    hy: 'Չհաջողվեց ուղարկել տարբերակները։',
  },
  'main.gh.emptyField': { ru: 'Вставьте токен.', en: 'Paste a token.', hy: 'Տեղադրեք տոկենը։' },
  'main.gh.badToken': {
    ru: 'GitHub не принял токен: он неверный или отозван.',
    en: 'GitHub refused the token: it is wrong or was revoked.',
    hy: 'GitHub-ը չընդունեց տոկենը․ այն սխալ է կամ հետ է կանչված։',
  },
  'main.gh.httpError': {
    ru: 'GitHub ответил ошибкой {code}. Попробуйте позже.',
    en: 'GitHub answered with error {code}. Try again later.',
    hy: 'GitHub-ը պատասխանեց {code} սխալով։ Փորձեք ավելի ուշ։',
  },
  'main.gh.noLogin': {
    ru: 'GitHub не назвал владельца токена.',
    en: "GitHub did not name the token's account.",
    hy: 'GitHub-ը չնշեց տոկենի հաշիվը։',
  },
  'main.gh.timeout': {
    ru: 'GitHub не ответил вовремя.',
    en: 'GitHub did not answer in time.',
    hy: 'GitHub-ը ժամանակին չպատասխանեց։',
  },
  'main.gh.offline': {
    ru: 'Нет связи с GitHub.',
    en: 'There is no connection to GitHub.',
    hy: 'GitHub-ի հետ կապ չկա։',
  },
  'main.gh.cannotStore': {
    ru: 'Токен не сохранён: не удалось его зашифровать.',
    en: 'The token was not stored: it could not be encrypted.',
    hy: 'Տոկենը չի պահպանվել․ չհաջողվեց այն գաղտնագրել։',
  },
  'main.gh.logoutFail': {
    ru: 'Выйти не удалось: файл с токеном не удаляется.',
    en: "Could not sign out: the token's file can't be removed.",
    hy: 'Չհաջողվեց դուրս գալ․ տոկենի ֆայլը չի ջնջվում։',
  },
};
