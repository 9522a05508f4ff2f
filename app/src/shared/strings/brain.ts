/*
 * Holds the wording for matching a task with specialists: the suggestion, the buttons that answer
 * it, the badge for those connected and the note on how much they add to the rules. Two short
 * refusals for a check and the name of the specialist tool stand here too. The suggestion has
 * separate texts for a task with helpers, without them and across several fields, so no sentence
 * is left with an empty {roles}.
 */
import type { Strings } from './entry.ts';

/**
 * The texts for a single task put their own quotation marks around {title}, while
 * 'route.suggest.mixed' has none, so a title should be passed in bare. {roles} is one string
 * already joined by the caller, since a lookup only turns the value into text.
 * 'route.weight.title' is a plain text with {n} in it, not a list of forms; asking for it as a
 * plural would return the key.
 */
export const brainStrings: Strings = {
  'main.brain.unknownAgent': { ru: 'неизвестный агент', en: 'unknown agent', hy: 'անհայտ գործակալ' },
  'main.brain.needTaskSolution': {
    ru: 'для проверки нужны и задача, и ответ',
    en: 'a check needs both the task and the answer',
    hy: 'ստուգման համար պետք են և՛ առաջադրանքը, և՛ պատասխանը',
  },
  'main.tool.specialist': { ru: 'Специалист', en: 'Specialist', hy: 'Մասնագետ' },
  'route.suggest.withRoles': {
    ru: 'Похоже на задачу «{title}». Могут помочь: {roles}.',
    en: 'This looks like a “{title}” task. These can help: {roles}.',
    hy: 'Նման է «{title}» առաջադրանքի։ Կարող են օգնել՝ {roles}։',
  },
  'route.suggest.noRoles': {
    ru: 'Похоже на задачу «{title}».',
    en: 'This looks like a “{title}” task.',
    hy: 'Նման է «{title}» առաջադրանքի։',
  },
  'route.suggest.mixed': {
    ru: 'Похоже на задачу на стыке: {title}. Могут помочь: {roles}.',
    en: 'This task seems to span {title}. These can help: {roles}.',
    hy: 'Առաջադրանքը մի քանի ոլորտից է՝ {title}։ Կարող են օգնել՝ {roles}։',
  },
  'route.suggest.laterNote': {
    ru: 'Специалистов для неё пока нет.',
    en: 'There are no specialists for it yet.',
    hy: 'Դրա համար դեռ մասնագետներ չկան։',
  },
  'route.btn.once': {
    ru: 'Подключить на этот вопрос',
    en: 'Connect for this message',
    hy: 'Միացնել այս հարցի համար',
  },
  'route.btn.always': { ru: 'Включить насовсем', en: 'Switch on for good', hy: 'Միացնել մշտապես' },
  'route.btn.plain': { ru: 'Отправить без связки', en: 'Send without them', hy: 'Ուղարկել առանց նրանց' },
  'route.btn.asIs': { ru: 'Отправить как есть', en: 'Send as it is', hy: 'Ուղարկել ինչպես կա' },
  'route.clarify.fallback': {
    ru: 'К какой области относится задача?',
    en: 'What kind of task is this?',
    hy: 'Ո՞ր ոլորտին է վերաբերում առաջադրանքը։',
  },
  'route.badge.connected': { ru: 'Подключён: {name}', en: 'Connected: {name}', hy: 'Միացված է՝ {name}' },
  'route.badge.title': {
    ru: '{roles}: только на этот запрос, поэтому переключатели в настройках остаются выключенными.',
    en: '{roles}: for this request only, so their switches in the settings stay off.',
    hy: '{roles}՝ միայն այս հարցման համար, ուստի կարգավորումներում անջատիչները մնում են անջատված։',
  },
  'route.weight.title': {
    ru: 'Связка добавит к правилам около {n} токенов',
    en: 'These specialists add about {n} tokens to the rules',
    hy: 'Մասնագետները կանոններին կավելացնեն մոտ {n} թոքեն',
  },
  'route.unit.tok': { ru: 'ток.', en: 'tok.', hy: 'թոք.' },
};
