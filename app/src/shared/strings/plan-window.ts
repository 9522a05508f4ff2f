/*
 * Supplies the trilingual texts around an agent's plan: window buttons, progress counts, item
 * states, tooltips, and the actions for editing, copying, saving or handing a plan over. Most
 * entries are read by the user, but a few are written to the agent as instructions. Both kinds sit
 * in one table under the chat.plan prefix, so the key alone does not show who the reader is. The
 * texts for closing say that the agent keeps working or that nothing stops, which ties them to a
 * close action that only hides the view.
 */
import type { Strings } from './entry.ts';

/**
 * planEdited, planLinked and planHandoff speak to the agent, using the familiar Russian imperative
 * where the user's labels use the polite one, so rewording them changes what the agent is told to
 * do. The first two lead into the plan text that follows; planLinked also says not to redo ticked
 * items, which matters for a plan already partly done. Counts take {done} before {total}: 3 and 7
 * give "3 of 7 done", and "3/7" in the Armenian. planState.doing and planDoing differ only in
 * their capital letter, one standing alone as a label and the other fitting inside a line.
 */
export const planWindowStrings: Strings = {
  'win.close': { ru: 'Закрыть', en: 'Close', hy: 'Փակել' },
  'win.min': { ru: 'Свернуть', en: 'Minimise', hy: 'Ծալել' },
  'win.full': { ru: 'Во всю рабочую область', en: 'Fill the work area', hy: 'Ամբողջ աշխատանքային տարածքով' },
  'chat.planSplit': {
    ru: 'Потяните, чтобы изменить ширину документа и чата',
    en: 'Drag to share the width between document and chat',
    hy: 'Քաշեք՝ փաստաթղթի և զրույցի լայնությունը փոխելու համար',
  },
  'chat.planSheetClose': {
    ru: 'Закрыть окно: агент продолжит работу',
    en: 'Close the window: the agent keeps working',
    hy: 'Փակել պատուհանը. գործակալը կշարունակի աշխատել',
  },
  'chat.planDetach': {
    ru: 'Открыть в отдельном окне',
    en: 'Move to a separate window',
    hy: 'Բացել առանձին պատուհանում',
  },
  'chat.planAttach': {
    ru: 'Вернуть в приложение',
    en: 'Bring back into the app',
    hy: 'Վերադարձնել հավելված',
  },
  'chat.planDetachFail': {
    ru: 'Не удалось открыть отдельное окно',
    en: "Couldn't open a separate window",
    hy: 'Չհաջողվեց բացել առանձին պատուհան',
  },
  'chat.planTitle': { ru: 'План', en: 'Plan', hy: 'Պլան' },
  'chat.planCount': {
    ru: 'готово {done} из {total}',
    en: '{done} of {total} done',
    hy: 'պատրաստ է {done}/{total}',
  },
  'chat.planPanel': {
    ru: 'План: {title}, готово {done} из {total}',
    en: 'Plan: {title}, {done} of {total} done',
    hy: 'Պլան՝ {title}, պատրաստ է {done}/{total}',
  },
  'chat.planState.done': { ru: 'Готово', en: 'Done', hy: 'Պատրաստ է' },
  'chat.planState.doing': { ru: 'В работе', en: 'In progress', hy: 'Ընթացքում է' },
  'chat.planState.todo': { ru: 'Не начато', en: 'Not started', hy: 'Սկսված չէ' },
  'chat.planDoing': { ru: 'в работе', en: 'in progress', hy: 'ընթացքում է' },
  'chat.planEdited': {
    ru: 'Я изменил(а) план. Перенеси его пункты в свой список задач дословно и дальше работай по нему:',
    en: 'I have edited the plan. Take its items into your own to-do list word for word and work by it from here:',
    hy: 'Ես փոխել եմ պլանը։ Բառացի տեղափոխիր դրա կետերը քո առաջադրանքների ցանկ և այսուհետ աշխատիր դրանով.',
  },
  'chat.planLinked': {
    ru: 'Вот план, составленный раньше. Перенеси его пункты в свой список задач дословно и работай по нему, не повторяя отмеченное:',
    en: 'Here is a plan made earlier. Take its items into your own to-do list word for word and work by it, without redoing what is ticked:',
    hy: 'Ահա ավելի վաղ կազմված պլանը։ Բառացի տեղափոխիր դրա կետերը քո առաջադրանքների ցանկ և աշխատիր դրանով՝ չկրկնելով նշվածը.',
  },
  'chat.planHandoff': {
    ru: 'Продолжи работу по этому плану',
    en: 'Carry on with this plan',
    hy: 'Շարունակիր աշխատանքն այս պլանով',
  },
  'chat.planOpenDrag': {
    ru: 'Открыть план. Перетащите в окно другого агента, чтобы передать его',
    en: "Open the plan. Drag it onto another agent's window to hand it over",
    hy: 'Բացել պլանը։ Քաշեք այլ գործակալի պատուհան՝ փոխանցելու համար',
  },
  'chat.planClose': {
    ru: 'Убрать эту строку: план останется в чате, и ничего не остановится',
    en: 'Take this line away: the plan stays in the chat, and nothing stops',
    hy: 'Հեռացնել այս տողը․ պլանը կմնա զրույցում, և ոչինչ չի կանգնի',
  },
  'chat.planDownload': {
    ru: 'Сохранить в файл',
    en: 'Save as a file',
    hy: 'Պահպանել ֆայլում',
  },
  'chat.planDownloadFail': {
    ru: 'Не удалось сохранить файл',
    en: 'The file could not be saved',
    hy: 'Չհաջողվեց պահպանել ֆայլը',
  },
  'chat.planMore': { ru: 'Ещё', en: 'More', hy: 'Ավելին' },
  'chat.planCopyLink': {
    ru: 'Скопировать ссылку на план',
    en: 'Copy a link to the plan',
    hy: 'Պատճենել պլանի հղումը',
  },
  'chat.planLinkCopied': {
    ru: 'Ссылка скопирована: вставьте её в сообщение любому агенту',
    en: 'Link copied: paste it into a message to any agent',
    hy: 'Հղումը պատճենված է. տեղադրեք այն ցանկացած գործակալի հաղորդագրության մեջ',
  },
  'chat.planAddItem': { ru: 'Добавить пункт', en: 'Add an item', hy: 'Ավելացնել կետ' },
  'chat.planNoteAdd': {
    ru: 'Замечание агенту к пункту',
    en: 'Send the agent a note on the item',
    hy: 'Դիտողություն գործակալին այս կետի մասին',
  },
  'chat.planCopyText': {
    ru: 'Скопировать план текстом',
    en: 'Copy the plan as text',
    hy: 'Պատճենել պլանը որպես տեքստ',
  },
  'chat.planTextCopied': { ru: 'План скопирован', en: 'Plan copied', hy: 'Պլանը պատճենված է' },
  'chat.planTick': {
    ru: 'Отметить выполненным или снять отметку',
    en: 'Tick or untick',
    hy: 'Նշել կատարված կամ հանել նշումը',
  },
  'chat.planItemPh': { ru: 'Что нужно сделать', en: 'What is to be done', hy: 'Ինչ պետք է անել' },
  'chat.planNotePh': {
    ru: 'Замечание агенту, Enter отправит',
    en: 'A note to the agent, Enter sends it',
    hy: 'Դիտողություն գործակալին, Enter-ը կուղարկի',
  },
  'chat.planNoteQuote': {
    ru: 'Замечание к пункту плана: {item}',
    en: 'A note on this item of the plan: {item}',
    hy: 'Դիտողություն պլանի այս կետին՝ {item}',
  },
  'chat.planBackMedia': { ru: 'Вернуться к медиа', en: 'Back to Media', hy: 'Վերադառնալ մեդիային' },
  'chat.planBackDocs': {
    ru: 'Вернуться к документам',
    en: 'Back to the documents',
    hy: 'Վերադառնալ փաստաթղթերին',
  },
  'chat.planBackMediaShort': { ru: 'Медиа', en: 'Media', hy: 'Մեդիա' },
  'chat.planBackDocsShort': { ru: 'Документы', en: 'Documents', hy: 'Փաստաթղթեր' },
};
