import type { Strings } from './entry.ts';

/** What an agent's change does to a house, a design or a film, on the card where it is allowed. */
export const changesStrings: Strings = {
  'change.differs': { ru: '{what}: {how}', en: '{what}: {how}', hy: '{what}՝ {how}' },
  'change.new': { ru: 'Новое: {what}', en: 'New: {what}', hy: 'Նոր՝ {what}' },
  'change.gone': { ru: 'Убирается: {what}', en: 'Removed: {what}', hy: 'Հանվում է՝ {what}' },
  'change.written': {
    ru: 'На ней написано: {text}',
    en: 'Written in it: {text}',
    hy: 'Մեջը գրված է՝ {text}',
  },
  'change.drawn': {
    ru: 'Буквы на ней нарисованы. В файле сказано, что там: {text}',
    en: 'Its letters are drawn. The file says they read: {text}',
    hy: 'Տառերը գծված են։ Ֆայլում ասված է, որ այնտեղ է՝ {text}',
  },
  'media.order.photo': { ru: 'Картинка', en: 'Picture', hy: 'Նկար' },
  'media.order.film': { ru: 'Весь фильм заново', en: 'The whole film anew', hy: 'Ամբողջ ֆիլմը նորից' },
  'media.order.song': { ru: 'Песня', en: 'Song', hy: 'Երգ' },
  'media.order.auto': {
    ru: '{price}, без второго вопроса',
    en: '{price}, without another question',
    hy: '{price}, առանց երկրորդ հարցի',
  },
  'media.order.asks': {
    ru: '{price}, перед оплатой спросим ещё раз',
    en: '{price}, and you are asked again before it is paid',
    hy: '{price}, վճարելուց առաջ կհարցնենք ևս մեկ անգամ',
  },
  'media.order.draft': {
    ru: '{price}. Только заполнит форму, запускаете вы',
    en: '{price}. It only fills in the form, and you start it',
    hy: '{price}։ Միայն կլրացնի ձևը, մեկնարկը ձերն է',
  },
  'mvideo.job.cut': {
    ru: 'Вырезается с {from} по {to}, дальнейшее сдвигается',
    en: 'Cuts out {from} to {to}, and what follows moves up',
    hy: 'Կտրվում է {from}–{to}, հաջորդը մոտենում է',
  },
  'mvideo.job.blank': {
    ru: 'С {from} по {to} остаётся чёрный экран',
    en: 'Leaves {from} to {to} black',
    hy: '{from}–{to} հատվածում մնում է սև էկրան',
  },
  'mvideo.job.split': { ru: 'Разрез на {at}', en: 'Splits the clip at {at}', hy: 'Կտրվածք {at}-ին' },
  'mvideo.job.from': { ru: 'из файла с {at}', en: 'from {at} of the file', hy: 'ֆայլի {at}-ից' },
  'mvideo.job.gap': { ru: 'Чёрное перед ним', en: 'Black before it', hy: 'Սև էկրան դրանից առաջ' },
  'mvideo.job.ln': { ru: 'Дорожка', en: 'Lane', hy: 'Շերտ' },
  'mvideo.job.type': { ru: 'Переход', en: 'Transition', hy: 'Անցում' },
  'arch.change.moves': { ru: 'сдвиг на {by}', en: 'moves {by}', hy: 'տեղաշարժ {by}' },
  'arch.change.north': { ru: '{by} к северу', en: '{by} north', hy: '{by} դեպի հյուսիս' },
  'arch.change.south': { ru: '{by} к югу', en: '{by} south', hy: '{by} դեպի հարավ' },
  'arch.change.east': { ru: '{by} к востоку', en: '{by} east', hy: '{by} դեպի արևելք' },
  'arch.change.west': { ru: '{by} к западу', en: '{by} west', hy: '{by} դեպի արևմուտք' },
  'arch.change.between': {
    ru: '{what} между «{a}» и «{b}»',
    en: '{what} between {a} and {b}',
    hy: '{what} «{a}» և «{b}» սենյակների միջև',
  },
  'arch.change.wall.0': { ru: 'южная стена', en: 'south wall', hy: 'հարավային պատ' },
  'arch.change.wall.90': { ru: 'западная стена', en: 'west wall', hy: 'արևմտյան պատ' },
  'arch.change.wall.180': { ru: 'северная стена', en: 'north wall', hy: 'հյուսիսային պատ' },
  'arch.change.wall.270': { ru: 'восточная стена', en: 'east wall', hy: 'արևելյան պատ' },
  'arch.change.area': { ru: 'Площадь', en: 'Area', hy: 'Մակերես' },
};
