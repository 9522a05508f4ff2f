/*
 * Gives the Russian, English and Armenian texts for working on a page part by part: listing the
 * parts, moving, repeating or removing one, typing over texts in place, and handing a part or the
 * whole look to the agent. Keys under studio.parts name the controls and hints, while those under
 * studio.part name the parts themselves. One entry is different in kind: dsAsk is a request worded
 * for the agent, not a label for the user.
 */
import type { Strings } from './entry.ts';

/**
 * The pair text and textOn labels one switch in its two states, start and finish editing. While
 * editing, textHint promises that typing saves by itself, and noText covers a page that cannot be
 * edited in place by sending the user to the agent. In dsAsk the last sentence is a limit the
 * agent has to obey: without it, recolouring could also reword or reorder the page. Its slots name
 * the page and the design system, so {page} as Home and {ds} as Calm ask to recolour "Home" by
 * "Calm". A part can also go by number: {n} as 3 gives "Part 3".
 */
export const pagePartsStrings: Strings = {
  'studio.parts.title': { ru: 'Части', en: 'Parts', hy: 'Մասեր' },
  'studio.parts.hide': {
    ru: 'Скрыть список частей',
    en: 'Hide the list of parts',
    hy: 'Թաքցնել մասերի ցանկը',
  },
  'studio.parts.none': {
    ru: 'На этой странице пока нет частей.',
    en: 'This page has no parts yet.',
    hy: 'Այս էջում դեռ մասեր չկան։',
  },
  'studio.parts.text': { ru: 'Править тексты', en: 'Edit the texts', hy: 'Խմբագրել տեքստերը' },
  'studio.parts.textOn': { ru: 'Закончить правку', en: 'Finish editing', hy: 'Ավարտել խմբագրումը' },
  'studio.parts.textHint': {
    ru: 'Нажмите на любой текст страницы и пишите: он сохранится сам',
    en: 'Click any text of the page and type: it saves by itself',
    hy: 'Սեղմեք էջի ցանկացած տեքստի վրա և գրեք. այն ինքնաբերաբար կպահպանվի',
  },
  'studio.parts.noText': {
    ru: 'Эту страницу нельзя править на месте. Попросите агента.',
    en: "This page can't be edited in place. Ask the agent.",
    hy: 'Այս էջը հնարավոր չէ խմբագրել տեղում։ Խնդրեք գործակալին։',
  },
  'studio.parts.up': { ru: 'Выше', en: 'Move up', hy: 'Վերև' },
  'studio.parts.down': { ru: 'Ниже', en: 'Move down', hy: 'Ներքև' },
  'studio.parts.dup': { ru: 'Повторить', en: 'Repeat', hy: 'Կրկնել' },
  'studio.parts.del': { ru: 'Убрать', en: 'Remove', hy: 'Հեռացնել' },
  'studio.parts.ai': {
    ru: 'Попросить агента переделать',
    en: 'Ask the agent to rework it',
    hy: 'Խնդրել գործակալին վերափոխել',
  },
  'studio.parts.aiPh': {
    ru: 'Что изменить в этой части?',
    en: 'What should change in this part?',
    hy: 'Ի՞նչ փոխել այս մասում։',
  },
  'studio.parts.ds': {
    ru: 'Перекрасить по системе',
    en: 'Recolour by a system',
    hy: 'Վերաներկել ըստ համակարգի',
  },
  'studio.parts.dsHint': {
    ru: 'Агент переведёт страницу на цвета и шрифты этой дизайн-системы',
    en: 'The agent gives the page the colours and type of this design system',
    hy: 'Գործակալը էջին կտա այս դիզայն-համակարգի գույներն ու տառատեսակները',
  },
  'studio.parts.dsAsk': {
    ru: 'Перекрась страницу «{page}» по дизайн-системе «{ds}»: возьми из неё цвета, шрифты, скругления и отступы. Тексты и порядок частей не меняй.',
    en: 'Recolour the page "{page}" by the design system "{ds}": take its colours, type, radii and spacing. Keep the texts and the order of the parts.',
    hy: 'Վերաներկիր «{page}» էջը «{ds}» դիզայն-համակարգով. վերցրու դրա գույները, տառատեսակները, կլորացումներն ու բացատները։ Տեքստերն ու մասերի հերթականությունը մի փոխիր։',
  },
  'studio.part.header': { ru: 'Шапка', en: 'Header', hy: 'Գլխամաս' },
  'studio.part.footer': { ru: 'Подвал', en: 'Footer', hy: 'Ստորին մաս' },
  'studio.part.nav': { ru: 'Меню', en: 'Navigation', hy: 'Ընտրացանկ' },
  'studio.part.n': { ru: 'Часть {n}', en: 'Part {n}', hy: 'Մաս {n}' },
};
