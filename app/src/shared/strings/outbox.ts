import type { Strings } from './entry.ts';

export const outboxStrings: Strings = {
  'main.outbox.fileAtt': {
    ru: 'Прикреплён файл «{name}». Он лежит здесь: {path}',
    en: 'A file is attached: “{name}”. It is stored here: {path}',
    hy: 'Կցված է «{name}» ֆայլը։ Այն գտնվում է այստեղ՝ {path}',
  },
  'main.outbox.pictureAtt': {
    ru: 'Прикреплённая картинка «{name}» как файл, для текста, страницы или команды: {path}',
    en: 'The attached picture “{name}” as a file, for a text, a page or a command: {path}',
    hy: 'Կցված «{name}» նկարը որպես ֆայլ՝ տեքստի, էջի կամ հրամանի համար՝ {path}',
  },
  'main.outbox.docAtt': {
    ru: 'Прикреплён документ «{name}». Читай его текст: {text}. Сам документ лежит здесь: {path}',
    en: 'A document is attached: “{name}”. Read its text: {text}. The document itself is stored here: {path}',
    hy: 'Կցված է «{name}» փաստաթուղթը։ Կարդա դրա տեքստը՝ {text}։ Ինքը՝ փաստաթուղթը, այստեղ է՝ {path}',
  },
};
