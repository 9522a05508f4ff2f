/*
 * Holds the three-language texts for choosing how an agent works: what it may access, when it asks
 * first, which model it uses and how much effort it spends. The entries form small families that
 * share a suffix, so one permission or effort level takes its name and its explanations from
 * parallel keys. The table has no logic and does not enforce any level; it only words what the
 * levels mean, so a change in what a level permits has to be carried over here by hand.
 */
import type { Strings } from './entry.ts';

/**
 * The permission levels read, ask, edits and auto run from least to most freedom: read changes
 * nothing, ask stops before edits and commands, edits stops for commands only, and auto stops for
 * neither. Each has a name and a sub entry. The effort levels low, medium and high each appear in
 * three families, so high is worded by effort.name.high, effort.about.high and effort.limit.high,
 * and a new level needs an entry in all three. The perm.read.name wording, "Planning", is quoted
 * by appset.computer.sub in the computer table, so renaming it means editing both. The {level}
 * token must stay the same in every language.
 */
export const composerStrings: Strings = {
  'composer.accessTitle': {
    ru: 'Что можно агенту',
    en: 'What the agent may do',
    hy: 'Ինչ է թույլատրված գործակալին',
  },
  'composer.levelNext': { ru: 'Дальше: {level}', en: 'Next: {level}', hy: 'Հետո՝ {level}' },
  'composer.section.access': {
    ru: 'Какие файлы доступны',
    en: 'Which files are open to it',
    hy: 'Որ ֆայլերն են հասանելի',
  },
  'composer.codexNote': {
    ru: 'Codex ограничен в записи: читать он может и за пределами папки, а файл в «Загрузках», «Документах» и других ваших папках — только с вашего разрешения',
    en: 'Codex is limited in writing: it can also read outside the folder, but a file in Downloads, Documents or your other folders only once you allow it',
    hy: 'Codex-ը սահմանափակված է գրելիս. կարդալ կարող է նաև պանակից դուրս, բայց «Ներբեռնումներ», «Փաստաթղթեր» և ձեր մյուս պանակների ֆայլը՝ միայն ձեր թույլտվությամբ',
  },
  'perm.settings.title': { ru: 'Когда спрашивать вас', en: 'When to ask you', hy: 'Երբ հարցնել ձեզ' },
  'perm.read.name': { ru: 'Планирование', en: 'Planning', hy: 'Պլանավորում' },
  'perm.read.sub': {
    ru: 'Смотрит и планирует, ничего не меняет',
    en: 'Looks and plans, changes nothing',
    hy: 'Նայում և պլանավորում է, ոչինչ չի փոխում',
  },
  'perm.ask.name': { ru: 'Спрашивать', en: 'Ask', hy: 'Հարցնել' },
  'perm.ask.sub': {
    ru: 'Перед правкой файлов и командами',
    en: 'Before editing files and running commands',
    hy: 'Ֆայլերը փոխելուց և հրամաններից առաջ',
  },
  'perm.edits.name': { ru: 'Правит сам', en: 'Edits by itself', hy: 'Ինքն է խմբագրում' },
  'perm.edits.sub': {
    ru: 'Спрашивает только о командах',
    en: 'Asks about commands only',
    hy: 'Հարցնում է միայն հրամանների մասին',
  },
  'perm.auto.name': { ru: 'Работает сам', en: 'Works by itself', hy: 'Աշխատում է ինքնուրույն' },
  'perm.auto.sub': {
    ru: 'Файлы, команды и планы без вопросов',
    en: 'Files, commands and plans without questions',
    hy: 'Ֆայլեր, հրամաններ և պլաններ՝ առանց հարցերի',
  },
  'composer.curModel': { ru: 'Модель и усилие', en: 'Model and effort', hy: 'Մոդել և ջանք' },
  'composer.model.autoRow': {
    ru: 'Подбирать модель по задаче',
    en: 'Choose the model by the task',
    hy: 'Ընտրել մոդելն ըստ առաջադրանքի',
  },
  'composer.effort.level': { ru: 'Усилие', en: 'Effort', hy: 'Ջանք' },
  'composer.effort.about': {
    ru: 'Чем больше усилие, тем дольше агент думает и тем точнее ответ',
    en: 'The more effort, the longer the agent thinks and the better the answer',
    hy: 'Որքան մեծ է ջանքը, այնքան երկար է մտածում գործակալը և այնքան ճշգրիտ է պատասխանը',
  },
  'composer.effort.autoRow': {
    ru: 'Подбирать усилие по сообщению',
    en: 'Choose the effort by the message',
    hy: 'Ընտրել ջանքն ըստ հաղորդագրության',
  },
  'composer.effort.recommended': { ru: '(советуем)', en: '(recommended)', hy: '(խորհուրդ ենք տալիս)' },
  'composer.accessRow': { ru: 'Доступ и вопросы', en: 'Access and questions', hy: 'Մուտք և հարցեր' },
  'composer.claudeNote': {
    ru: 'Выбор действует со следующего сообщения',
    en: 'The choice counts from the next message',
    hy: 'Ընտրությունը գործում է հաջորդ հաղորդագրությունից',
  },
  'effort.name.low': { ru: 'быстро', en: 'fast', hy: 'արագ' },
  'effort.name.medium': { ru: 'обычно', en: 'balanced', hy: 'սովորական' },
  'effort.name.high': { ru: 'вдумчиво', en: 'thorough', hy: 'մտածված' },
  'effort.about.low': { ru: 'Для коротких вопросов', en: 'For short questions', hy: 'Կարճ հարցերի համար' },
  'effort.about.medium': {
    ru: 'Для обычной работы',
    en: 'For everyday work',
    hy: 'Սովորական աշխատանքի համար',
  },
  'effort.about.high': { ru: 'Для трудных задач', en: 'For hard tasks', hy: 'Դժվար առաջադրանքների համար' },
  'effort.limit.low': {
    ru: 'Почти не тратит лимит',
    en: 'Hardly uses the limit',
    hy: 'Գրեթե չի ծախսում սահմանաչափը',
  },
  'effort.limit.medium': {
    ru: 'Тратит лимит умеренно',
    en: 'Uses the limit moderately',
    hy: 'Չափավոր է ծախսում սահմանաչափը',
  },
  'effort.limit.high': {
    ru: 'Тратит лимит быстрее',
    en: 'Uses the limit faster',
    hy: 'Ավելի արագ է ծախսում սահմանաչափը',
  },
  'provider.modelsUnavailable': {
    ru: 'Список моделей сейчас недоступен',
    en: 'The list of models is not available right now',
    hy: 'Մոդելների ցանկն այժմ հասանելի չէ',
  },
  'attach.removeQuote': { ru: 'Убрать цитату', en: 'Remove the quote', hy: 'Հեռացնել մեջբերումը' },
};
