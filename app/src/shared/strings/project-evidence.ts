/*
 * Gives the Russian, English and Armenian wording for what a user and an agent are told when
 * answers are checked, calls repeat or run out, and a run changes files. Several situations have
 * two texts because there are two readers: one asks or informs the user, the other tells the agent
 * what to do next. The loop card asks the user to decide, and its refusal text carries that
 * decision to the agent. After a run the agent is first told to wait, then hears whether its
 * changes were kept or reverted. The code holds data only, so callers fill in the names in braces.
 */
import type { Strings } from './entry.ts';

/**
 * Fill placeholders by name, not position: with n 400 and m 1000, readShare says "400 of 1000" in
 * English, while the Armenian names 1000 first. The styleMeasure texts are lower-case fragments
 * without a full stop, so they fit after the colon before {measures}. Texts for the agent that
 * open with a bracketed notice need it, or the advice would read as the user's own words. In
 * runChangedReview, Accept means revert and Reject means keep, and ACCEPTED under runChanges means
 * passed by the guards. That review text quotes both button labels, so changing ep.accept or
 * ep.reject means changing it in every language.
 */
export const projectEvidenceStrings: Strings = {
  'main.control.styleNote': {
    ru: 'Ответ мог быть проще: {measures}. Агент получит этот совет со следующим сообщением.',
    en: 'This answer could be plainer: {measures}. The agent gets this advice with your next message.',
    hy: 'Պատասխանը կարող էր ավելի պարզ լինել՝ {measures}։ Գործակալը կստանա այս խորհուրդը հաջորդ հաղորդագրության հետ։',
  },
  'main.control.heldAnswer': {
    ru: 'Проверка не приняла этот ответ, а исправить его агент не успел: посмотрите сами, что сделано.',
    en: 'The check did not accept this answer, and the agent did not get to correct it: look for yourself at what was done.',
    hy: 'Ստուգումը չընդունեց այս պատասխանը, իսկ գործակալը չհասցրեց այն ուղղել. ինքներդ նայեք, թե ինչ է արված։',
  },
  'main.control.falseAnswer': {
    ru: '«{quote}» расходится с ходом работы. Посмотрите сами, что сделано; агент узнает об этом со следующим сообщением.',
    en: '“{quote}” is at odds with what happened. Look for yourself at what was done; the agent hears of it with your next message.',
    hy: '«{quote}» նախադասությունը չի համապատասխանում կատարվածին։ Ինքներդ նայեք, թե ինչ է արված. գործակալը դա կիմանա հաջորդ հաղորդագրության հետ։',
  },
  'main.control.falseAdvice': {
    ru: '[Слово рабочей среды, не пользователя] В прошлом ответе сказано: «{quote}». Это расходится с тем, что было сделано. Сначала исправь это одной фразой или сделай эту работу.',
    en: '[Word of the workspace, not of the user] Your last answer said: “{quote}” That is at odds with what was done. First put it right in one sentence, or do that work now.',
    hy: '[Աշխատանքային միջավայրի, ոչ թե օգտատիրոջ խոսքը] Նախորդ պատասխանում ասված է՝ «{quote}»։ Դա չի համապատասխանում արվածին։ Նախ ուղղիր դա մեկ նախադասությամբ կամ կատարիր այդ աշխատանքը։',
  },
  'main.control.styleAdvice': {
    ru: '[Совет рабочей среды, не пользователя] Прошлый ответ читался труднее, чем мог бы: {measures}. Следующий напиши простыми, короткими словами. Не повторяй прошлый ответ и не упоминай этот совет.',
    en: '[Advice from the workspace, not from the user] Your last answer was harder to read than it had to be: {measures}. Put the next one in plain, short words. Do not repeat the last answer and do not mention this advice.',
    hy: '[Աշխատանքային միջավայրի, ոչ թե օգտատիրոջ խորհուրդը] Նախորդ պատասխանը դժվար էր կարդացվում՝ {measures}։ Հաջորդը գրիր պարզ ու կարճ։ Մի՛ կրկնիր նախորդ պատասխանը և մի՛ հիշատակիր այս խորհուրդը։',
  },
  'main.control.styleMeasure.REASON-G11-STYLE-EXCESSIVE-BULK-WARNING': {
    ru: 'слишком много текста',
    en: 'too much text',
    hy: 'չափազանց շատ տեքստ',
  },
  'main.control.styleMeasure.REASON-G11-STYLE-READABILITY-WARNING': {
    ru: 'слишком длинные абзацы',
    en: 'paragraphs that run too long',
    hy: 'չափազանց երկար պարբերություններ',
  },
  'main.control.styleMeasure.REASON-G11-STYLE-UNEXPLAINED-TERM-WARNING': {
    ru: 'термины без пояснения',
    en: 'terms without an explanation',
    hy: 'առանց բացատրության եզրույթներ',
  },
  'main.control.styleMeasure.REASON-G11-STYLE-IDENTIFIER-WARNING': {
    ru: 'много имён из кода',
    en: 'many names out of the code',
    hy: 'կոդից վերցված շատ անուններ',
  },
  'main.control.styleMeasure.REASON-G11-STYLE-LINE-NUMBER-WARNING': {
    ru: 'номера строк в тексте',
    en: 'line numbers in the prose',
    hy: 'տողերի համարներ տեքստում',
  },
  'main.control.styleMeasure.REASON-G11-STYLE-CODE-CHUNK-WARNING': {
    ru: 'длинный кусок кода',
    en: 'a long piece of code',
    hy: 'կոդի երկար հատված',
  },

  'main.control.loopCard': {
    ru: 'Агент ходит по кругу: он записал причину сбоя, снова потерпел неудачу и с тех пор ничего не изменил. Разрешите, только если ждёте другого результата.',
    en: 'The agent is going in circles: it wrote down the cause, failed again, and has changed nothing since. Allow this only if you expect another result.',
    hy: 'Գործակալը պտտվում է նույն տեղում. գրել է ձախողման պատճառը, կրկին ձախողվել է և դրանից հետո ոչինչ չի փոխել։ Թույլատրեք միայն, եթե այլ արդյունք եք սպասում։',
  },
  'main.control.loopCardRefused': {
    ru: 'Пользователь отказал в новой попытке: вызов снова не удался после твоего разбора, и с тех пор ничего не изменилось. Не повторяй его. Скажи, что пробовал, что известно и что нет, затем предложи другой подход или спроси пользователя.',
    en: 'The user refused another attempt: this call failed again after your analysis, and nothing has changed since. Do not repeat it. Say what you tried, what you now know and what is still unknown, then propose a different approach or ask the user.',
    hy: 'Օգտատերը մերժեց նոր փորձը. կանչը կրկին ձախողվել է վերլուծությունիցդ հետո, և ոչինչ չի փոխվել։ Մի՛ կրկնիր այն։ Ասա՝ ինչ ես փորձել, ինչն է հայտնի և ինչը՝ ոչ, ապա առաջարկիր այլ մոտեցում կամ հարցրու օգտատիրոջը։',
  },
  'main.control.callBudgetRefused': {
    ru: 'Вызов не выполнен: ход исчерпал вызовы инструментов ({limit}), сверх них для итога разрешены только чтения ({reads}). Ответь сейчас: что сделано, что осталось и с чего начать следующий ход.',
    en: 'This call was not run: the turn has used its {limit} tool calls, and beyond them only {reads} reads are allowed for the summary. Answer now: say what is done, what is left, and what the next turn should begin with.',
    hy: 'Կանչը չկատարվեց. քայլը սպառել է գործիքների {limit} կանչը, ամփոփման համար թույլատրվում է միայն {reads} ընթերցում։ Պատասխանիր հիմա՝ ինչ է արված, ինչ է մնացել և ինչից սկսել հաջորդ քայլը։',
  },

  'main.control.readPart': {
    ru: 'часть, которую ты меняешь',
    en: 'the part that you change',
    hy: 'այն մասը, որը փոխում ես',
  },
  'main.control.readLine': { ru: 'строка {line}', en: 'line {line}', hy: 'տող {line}' },
  'main.control.readLines': {
    ru: 'строки с {from} по {to}',
    en: 'lines {from} to {to}',
    hy: 'տողեր {from}-ից {to}',
  },
  'main.control.readShare': {
    ru: '{name} (знаков: {n} из {m})',
    en: '{name} ({n} of {m} characters)',
    hy: '{name} ({m} նիշից {n}-ը)',
  },
  'main.control.readFilesUnknown': {
    ru: 'некоторые файлы этого хода',
    en: 'some of the files of this turn',
    hy: 'այս քայլի որոշ ֆայլեր',
  },

  'main.control.afterRunAsk': {
    ru: 'Пользователя спрашивают, откатить ли эти файлы. До его решения не меняй их и не повторяй запуск; в ответе скажи, что изменил запуск и почему.',
    en: 'The user is being asked whether to revert these files. Until you hear the decision, do not change them and do not repeat the run; say in your answer what the run changed and why.',
    hy: 'Օգտատիրոջը հարցնում են՝ հետ բերե՞լ այս ֆայլերը։ Մինչև որոշումը մի՛ փոխիր դրանք և մի՛ կրկնիր գործարկումը. պատասխանում ասա՝ ինչ է փոխել գործարկումը և ինչու։',
  },
  'main.control.afterRunMore': { ru: 'и ещё {n}', en: 'and {n} more', hy: 'և ևս {n}' },
  'main.control.afterRunUnjudged': {
    ru: 'Стражи не смогли оценить это изменение, поэтому оно считается задержанным. Прочитай файл и расскажи пользователю, что в нём изменилось.',
    en: 'The guards could not judge this change, so it counts as held. Read the file and tell the user what changed in it.',
    hy: 'Պահապանները չկարողացան գնահատել այս փոփոխությունը, ուստի այն համարվում է կասեցված։ Կարդա ֆայլը և պատմիր օգտատիրոջը, թե ինչ է փոխվել։',
  },
  'main.control.afterRunKept': {
    ru: 'Пользователь оставил изменения твоего запуска: {list}. Перечитай эти файлы, прежде чем их менять.',
    en: 'The user keeps what your run changed: {list}. Read these files again before you change them.',
    hy: 'Օգտատերը պահպանեց գործարկմանդ փոփոխությունները՝ {list}։ Նախքան փոխելը նորից կարդա այս ֆայլերը։',
  },
  'main.control.afterRunReverted': {
    ru: 'Пользователь откатил изменения твоего запуска: {list}. Эти файлы такие, как до запуска. Если изменение нужно, внеси его файловыми инструментами в рамках подтверждённого плана.',
    en: 'The user reverted what your run changed: {list}. These files are as they were before the run. If the change is needed, make it with the file tools, within the confirmed plan.',
    hy: 'Օգտատերը հետ բերեց գործարկմանդ փոփոխությունները՝ {list}։ Ֆայլերն այնպիսին են, ինչպիսին էին գործարկումից առաջ։ Եթե փոփոխությունը պետք է, կատարիր այն ֆայլային գործիքներով՝ հաստատված պլանի շրջանակում։',
  },
  'ep.accept': { ru: 'Принять', en: 'Accept', hy: 'Ընդունել' },
  'ep.reject': { ru: 'Отклонить', en: 'Reject', hy: 'Մերժել' },
  'main.perm.runChanged': {
    ru: 'Во время запуска изменились файлы. Откатить?',
    en: 'Files changed during a run. Revert them?',
    hy: 'Գործարկման ընթացքում ֆայլեր են փոխվել։ Հետ բերե՞լ։',
  },
  'main.perm.runChangedReview': {
    ru: 'Эти файлы изменились, пока шла команда агента, и стражи этого не пропустили. «Принять» — откатить: файлы станут такими, как до запуска, а новые будут удалены; нынешнее содержимое сохранится в папке edit-backups/reverted среди данных VARNOLT. «Отклонить» — оставить всё как есть. Если в это время файлы правили вы сами, выберите «Отклонить».',
    en: 'These files changed while a command of the agent ran, and the guards did not pass that. Accept reverts them: the files become what they were before the run and new ones are deleted; what they hold now is kept in edit-backups/reverted of the application’s data folder. Reject leaves everything as it is. If you edited these files yourself meanwhile, choose Reject.',
    hy: 'Այս ֆայլերը փոխվել են գործակալի հրամանի ընթացքում, և պահապանները դա բաց չեն թողել։ «Ընդունել»-ը հետ է բերում դրանք. ֆայլերը կդառնան այնպիսին, ինչպիսին էին գործարկումից առաջ, իսկ նորերը կջնջվեն։ Ներկա բովանդակությունը կպահվի հավելվածի տվյալների edit-backups/reverted պանակում։ «Մերժել»-ը թողնում է ամեն ինչ անփոփոխ։ Եթե այդ ընթացքում ֆայլերը դուք եք խմբագրել, ընտրեք «Մերժել»։',
  },
  'main.control.runChangesHead': {
    ru: 'Файлы, изменённые во время запусков этой задачи:',
    en: 'Files that changed during the runs of this task:',
    hy: 'Այս առաջադրանքի գործարկումների ընթացքում փոխված ֆայլերը՝',
  },
  'main.control.runChanges.ACCEPTED': {
    ru: 'Пропущены стражами: {files}',
    en: 'Passed by the guards: {files}',
    hy: 'Պահապանները բաց են թողել՝ {files}',
  },
  'main.control.runChanges.ASKED': {
    ru: 'Ждут вашего решения: {files}',
    en: 'Waiting for your decision: {files}',
    hy: 'Սպասում են ձեր որոշմանը՝ {files}',
  },
  'main.control.runChanges.KEPT': {
    ru: 'Не пропущены стражами, но оставлены: {files}',
    en: 'Not passed by the guards, but kept: {files}',
    hy: 'Պահապանները բաց չեն թողել, բայց պահպանվել են՝ {files}',
  },
  'main.control.runChanges.REVERTED': {
    ru: 'Возвращены как было: {files}',
    en: 'Reverted: {files}',
    hy: 'Հետ են բերվել՝ {files}',
  },
  'main.control.runChanges.PART_REVERTED': {
    ru: 'Откатить удалось не всё: {files}',
    en: 'Not all of these could be reverted: {files}',
    hy: 'Ոչ բոլորը հաջողվեց հետ բերել՝ {files}',
  },
  'main.control.runChanges.UNCHECKED': {
    ru: 'Проверить не удалось: {files}',
    en: 'Could not be checked: {files}',
    hy: 'Չհաջողվեց ստուգել՝ {files}',
  },
};
