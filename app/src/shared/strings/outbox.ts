/*
 * Provides the sentences that describe attached files by name and location, in three languages.
 * They speak of "the user's own file" and tell the reader to read a text, so they address the
 * agent that receives the message, not the person who sent it. Which sentence fits depends on the
 * kind of attachment: a plain file, a picture, a reduced picture's full-size source, or a document
 * with its text extracted.
 */
import type { Strings } from './entry.ts';

/**
 * The entry wholeAtt says "That one is reduced" and has no {name}, so it makes sense only straight
 * after something that identifies the picture. In pdfAtt and docAtt, {path} belongs to the
 * document and {text} to its text; swapping them would point the agent at the wrong thing. Their
 * order differs on purpose of meaning: pdfAtt leads with the document, docAtt with the text to
 * read. With {name} as plan.txt and {path} as /tmp/plan.txt, fileAtt reads: A file is attached:
 * “plan.txt”. It is stored here: /tmp/plan.txt.
 */
export const outboxStrings: Strings = {
  'main.outbox.fileAtt': {
    ru: 'Прикреплён файл «{name}». Он лежит здесь: {path}',
    en: 'A file is attached: “{name}”. It is stored here: {path}',
    hy: 'Կցված է «{name}» ֆայլը։ Այն գտնվում է այստեղ՝ {path}',
  },
  'main.outbox.pictureAtt': {
    ru: 'Прикреплённая картинка «{name}» как файл, для текста, команды или, встроенная через data:, страницы: {path}',
    en: 'The attached picture “{name}” as a file, for a text, a command or, embedded as a data: URL, a page: {path}',
    hy: 'Կցված «{name}» նկարը որպես ֆայլ՝ տեքստի, հրամանի կամ, data: հասցեով ներդրված, էջի համար՝ {path}',
  },
  'main.outbox.wholeAtt': {
    ru: 'Эта картинка уменьшена. Файл пользователя в полном размере, чтобы сохранить в проекте или напечатать: {path}',
    en: "That one is reduced. The user's own file in its full size, to keep in the project or to print: {path}",
    hy: 'Այդ նկարը փոքրացված է։ Օգտատիրոջ ֆայլն ամբողջ չափով՝ նախագծում պահելու կամ տպելու համար՝ {path}',
  },
  'main.outbox.pdfAtt': {
    ru: 'Прикреплён документ «{name}». Он лежит здесь: {path}. Только его текст: {text}',
    en: 'A document is attached: “{name}”. It is stored here: {path}. Its text alone: {text}',
    hy: 'Կցված է «{name}» փաստաթուղթը։ Այն գտնվում է այստեղ՝ {path}։ Միայն դրա տեքստը՝ {text}',
  },
  'main.outbox.docAtt': {
    ru: 'Прикреплён документ «{name}». Читай его текст: {text}. Сам документ лежит здесь: {path}',
    en: 'A document is attached: “{name}”. Read its text: {text}. The document itself is stored here: {path}',
    hy: 'Կցված է «{name}» փաստաթուղթը։ Կարդա դրա տեքստը՝ {text}։ Ինքը՝ փաստաթուղթը, այստեղ է՝ {path}',
  },
};
