/*
 * Words the settings section where a user sees what the agents remember about them, in Russian,
 * English and Armenian. The texts follow that section from its explanation and on/off switch to
 * the list of facts, the ways to forget one or all of them, and the messages for an empty list or
 * a failed read or write. Several of them make promises about behaviour, so they have to change
 * together with the code that stores the facts and sends them to models.
 */
import type { Strings } from './entry.ts';

/**
 * The hint tells the user that facts stay on this computer, yet go to every model with a message,
 * and that passwords and keys are left out; a change to any of these makes it untrue in three
 * languages. Switching off differs from clearing: toggleSub is the text for the off state and says
 * the facts are kept, while clearConfirm warns that they cannot be brought back. The entry
 * fromSuffix begins with a middle dot because it continues a line already begun: {who} as Anna
 * gives "· from Anna". The empty text quotes a sample request, so its inner quotation marks belong
 * to the wording.
 */
export const memoryStrings: Strings = {
  'memory.hint': {
    ru: 'Агенты запоминают короткие факты о вас, когда вы сами о них говорите, и учитывают их в следующих чатах. Память общая: факты хранятся на этом компьютере и уходят каждой модели вместе с вашим сообщением. Пароли и ключи не запоминаются.',
    en: 'Agents remember short facts about you when you mention them, and use them in later chats. The memory is shared: facts are kept on this computer and go to every model with your message. Passwords and keys are not remembered.',
    hy: 'Գործակալները հիշում են ձեր մասին կարճ փաստեր, երբ դուք ինքներդ եք նշում դրանք, և հաշվի են առնում հաջորդ զրույցներում։ Հիշողությունն ընդհանուր է․ փաստերը պահվում են այս համակարգչում և ձեր հաղորդագրության հետ ուղարկվում ամեն մոդելի։ Գաղտնաբառերն ու բանալիները չեն հիշվում։',
  },
  'memory.toggleTitle': { ru: 'Память о вас', en: 'Memory of you', hy: 'Հիշողություն ձեր մասին' },
  'memory.toggleName': {
    ru: 'Запоминать и учитывать',
    en: 'Remember and use facts',
    hy: 'Հիշել և հաշվի առնել',
  },
  'memory.toggleSubOn': {
    ru: 'Включено: агенты знают эти факты и могут добавлять новые',
    en: 'On: agents know these facts and may add new ones',
    hy: 'Միացված է․ գործակալները գիտեն այս փաստերը և կարող են նորերն ավելացնել',
  },
  'memory.toggleSub': {
    ru: 'Выключено: факты остаются здесь, но агенты их не получают и новых не добавляют',
    en: "Off: the facts stay here, but agents don't get them and add none",
    hy: 'Անջատված է․ փաստերը մնում են այստեղ, բայց գործակալները դրանք չեն ստանում և նորերը չեն ավելացնում',
  },
  'memory.listTitle': { ru: 'Что запомнено', en: 'What is remembered', hy: 'Ինչ է հիշված' },
  'memory.clearBtn': { ru: 'Забыть всё', en: 'Forget everything', hy: 'Մոռանալ ամենը' },
  'memory.clearConfirm': {
    ru: 'Забыть всё, что агенты о вас знают? Вернуть эти факты будет нельзя.',
    en: "Forget all that the agents know about you? These facts can't be brought back.",
    hy: 'Մոռանա՞լ ամենը, ինչ գործակալները գիտեն ձեր մասին։ Այս փաստերը հնարավոր չի լինի վերականգնել։',
  },
  'memory.empty': {
    ru: 'Пока ничего. Напишите любому агенту, например: «Запомни, что я пишу на TypeScript».',
    en: 'Nothing yet. Tell any agent, for example: “Remember that I write TypeScript.”',
    hy: 'Դեռ ոչինչ չկա։ Գրեք ցանկացած գործակալի, օրինակ՝ «Հիշիր, որ ես գրում եմ TypeScript-ով»։',
  },
  'memory.loadFailed': {
    ru: 'Не удалось прочитать память. Откройте настройки ещё раз.',
    en: 'The memory could not be read. Open the settings again.',
    hy: 'Չհաջողվեց կարդալ հիշողությունը։ Նորից բացեք կարգավորումները։',
  },
  'memory.saveFailed': {
    ru: 'Изменение не сохранилось. Проверьте, есть ли место на диске, и повторите.',
    en: 'The change was not saved. Check that the disk has room, and try again.',
    hy: 'Փոփոխությունը չպահպանվեց։ Ստուգեք՝ սկավառակի վրա տեղ կա, և կրկնեք։',
  },
  'memory.fromSuffix': { ru: '· от {who}', en: '· from {who}', hy: '· աղբյուրը՝ {who}' },
  'memory.forgetAria': { ru: 'Забыть этот факт', en: 'Forget this fact', hy: 'Մոռանալ այս փաստը' },
};
