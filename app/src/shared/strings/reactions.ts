/*
 * Holds the wording for message reactions, the actions on a message, replies with a quote and the
 * emoji picker, in Russian (ru), English (en) and Armenian (hy). It is plain data: nothing is
 * computed here, and the type-only import leaves no trace at run time. A text is reached by its
 * key first and by the language code second.
 */
import type { Strings } from './entry.ts';

/**
 * The dots in a key are part of one flat name, not a path through nested objects, so a lookup
 * needs brackets: reactionsStrings['emoji.none'].en gives 'Nothing found'. The emoji.group.* keys
 * use underscores inside the last part, as in smileys_emotion, and a lookup has to spell them
 * exactly so.
 */
export const reactionsStrings: Strings = {
  'react.title': { ru: 'Реакция', en: 'React', hy: 'Արձագանք' },
  'react.remove': { ru: 'Убрать реакцию', en: 'Remove the reaction', hy: 'Հեռացնել արձագանքը' },
  'msg.edit': {
    ru: 'Изменить и отправить новым сообщением',
    en: 'Edit and send as a new message',
    hy: 'Խմբագրել և ուղարկել որպես նոր հաղորդագրություն',
  },
  'msg.draftReplaced': {
    ru: 'Сообщение заняло место того, что стояло в поле',
    en: 'The message took the place of what stood in the field',
    hy: 'Հաղորդագրությունը զբաղեցրեց դաշտում եղածի տեղը',
  },
  'msg.more': { ru: 'Ещё', en: 'More', hy: 'Ավելին' },
  'msg.copyPlain': { ru: 'Копировать как текст', en: 'Copy as text', hy: 'Պատճենել որպես տեքստ' },
  'msg.copyMd': { ru: 'Копировать как Markdown', en: 'Copy as Markdown', hy: 'Պատճենել որպես Markdown' },
  'reply.title': { ru: 'Ответить с цитатой', en: 'Reply with a quote', hy: 'Պատասխանել մեջբերումով' },
  'reply.svgMark': { ru: '[рисунок]', en: '[drawing]', hy: '[նկար]' },
  'emoji.more': { ru: 'Все эмодзи', en: 'All emoji', hy: 'Բոլոր էմոջիները' },
  'emoji.search': { ru: 'Найти эмодзи', en: 'Find an emoji', hy: 'Գտնել էմոջի' },
  'emoji.found': { ru: 'Найдено', en: 'Found', hy: 'Գտնվել է' },
  'emoji.none': { ru: 'Ничего не нашлось', en: 'Nothing found', hy: 'Ոչինչ չի գտնվել' },
  'emoji.recent': { ru: 'Недавние', en: 'Recent', hy: 'Վերջինները' },
  'emoji.group.smileys_emotion': {
    ru: 'Лица и чувства',
    en: 'Faces and feelings',
    hy: 'Դեմքեր և զգացմունքներ',
  },
  'emoji.group.people_body': { ru: 'Люди и жесты', en: 'People and gestures', hy: 'Մարդիկ և ժեստեր' },
  'emoji.group.animals_nature': {
    ru: 'Животные и природа',
    en: 'Animals and nature',
    hy: 'Կենդանիներ և բնություն',
  },
  'emoji.group.food_drink': { ru: 'Еда и напитки', en: 'Food and drink', hy: 'Ուտելիք և ըմպելիք' },
  'emoji.group.travel_places': {
    ru: 'Поездки и места',
    en: 'Travel and places',
    hy: 'Ճամփորդություն և վայրեր',
  },
  'emoji.group.activities': { ru: 'Занятия', en: 'Activities', hy: 'Զբաղմունքներ' },
  'emoji.group.objects': { ru: 'Предметы', en: 'Objects', hy: 'Առարկաներ' },
  'emoji.group.symbols': { ru: 'Знаки', en: 'Symbols', hy: 'Նշաններ' },
  'emoji.group.flags': { ru: 'Флаги', en: 'Flags', hy: 'Դրոշներ' },
};
