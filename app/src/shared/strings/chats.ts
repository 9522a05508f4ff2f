/*
 * Holds the wording for saving a chat or another document to a file, and for a chat whose file
 * could not be deleted. It covers the file types offered, a default name, the speaker labels
 * inside the saved text and the messages for when there is nothing to save or the format is not
 * available.
 */
import type { Strings } from './entry.ts';

/**
 * The labels 'export.you' and 'export.agent' already end in the mark their language uses, a colon
 * in Russian and English and ՝ in Armenian, so code that adds its own would double it.
 * 'main.export.fallbackName' and 'main.export.chatHead' hold the same words under two keys and can
 * be changed apart.
 */
export const chatsStrings: Strings = {
  'main.chats.deletePartial': {
    ru: 'Чат убран из списка, но файл переписки удалить не удалось: {reason}',
    en: 'The chat is gone from the list, but its file could not be deleted: {reason}',
    hy: 'Զրույցը հանվել է ցանկից, բայց նրա ֆայլը չհաջողվեց ջնջել՝ {reason}',
  },
  'main.export.empty': {
    ru: 'Сохранять нечего: в чате нет сообщений',
    en: 'There is nothing to save: the chat has no messages',
    hy: 'Պահպանելու բան չկա. զրույցում հաղորդագրություններ չկան',
  },
  'main.export.textOnly': {
    ru: 'Здесь сохраняется только текст: оставьте предложенное окончание имени. Для PDF распечатайте его (Ctrl+P или ⌘P), для Word выделите, скопируйте и вставьте туда.',
    en: 'Only text is saved here: keep the ending that was offered. For a PDF, print it (Ctrl+P or ⌘P); for Word, select it, copy it and paste it there.',
    hy: 'Այստեղ պահպանվում է միայն տեքստ. թողեք անվան առաջարկված վերջավորությունը։ PDF-ի համար տպեք այն (Ctrl+P կամ ⌘P), Word-ի համար նշեք, պատճենեք և տեղադրեք այնտեղ։',
  },
  'main.export.fallbackName': { ru: 'Чат', en: 'Chat', hy: 'Զրույց' },
  'main.export.chatHead': { ru: 'Чат', en: 'Chat', hy: 'Զրույց' },
  'main.export.mdFilter': { ru: 'Текст с разметкой', en: 'Markdown', hy: 'Markdown' },
  'main.export.txtFilter': { ru: 'Простой текст', en: 'Plain text', hy: 'Պարզ տեքստ' },
  'main.export.dsFilter': { ru: 'Дизайн-система', en: 'Design system', hy: 'Դիզայն-համակարգ' },
  'main.export.archFilter': { ru: 'План дома', en: 'House plan', hy: 'Տան հատակագիծ' },
  'main.export.pdfFilter': { ru: 'Документ PDF', en: 'PDF document', hy: 'PDF փաստաթուղթ' },
  'main.export.htmlFilter': { ru: 'Веб-страница', en: 'Web page', hy: 'Վեբ էջ' },
  'export.you': { ru: 'Вы:', en: 'You:', hy: 'Դուք՝' },
  'export.agent': { ru: 'Агент:', en: 'Agent:', hy: 'Գործակալ՝' },
};
