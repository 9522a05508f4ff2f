import type { Strings } from './entry.ts';

export const outboxStrings: Strings = {
  'main.outbox.fileAtt': {
    ru: 'Прикреплён файл «{name}». Он лежит здесь: {path}',
    en: 'A file is attached: “{name}”. It is stored here: {path}',
    hy: 'Կցված է «{name}» ֆայլը։ Այն գտնվում է այստեղ՝ {path}',
  },
};
