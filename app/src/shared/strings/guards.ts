/*
 * Holds the words shown around the protective checks on agents, in Russian, English and Armenian.
 * One group gives readable names to the twelve guards, keyed by their identifiers. Another asks
 * for confirmation before protection is weakened, either by switching a guard off or by releasing
 * project zones. A third covers settings files found changed or unconfirmed, and offers to keep
 * them or go back. The groups meet through slots in braces: a guard's name fits the {name} of a
 * question, and the short file descriptions fit {files}. The last entry stands apart, as it
 * concerns a secret found in a task for a sub-agent.
 */
import type { Strings } from './entry.ts';

/**
 * The seal texts form two sets that must not be mixed: ask goes with detail and restore, askNoSeal
 * with detailNoSeal and restoreSafe, whose label matches the choice the detail text names. The
 * file entries are lower-case fragments because they end a sentence: fileTasks in ask gives
 * "something changed: the task journal." securityOff takes any {name}, but securityOffDetail has
 * no slot and describes secrets, protected places and zones, so it suits only a guard with that
 * duty. In subAgentTaskSecret the English value instructs the agent, while the Russian and
 * Armenian ones just state the finding, so they are not translations of each other.
 */
export const guardsStrings: Strings = {
  'guard.G01_INTENT_TASK_STATE.name': {
    ru: 'Замысел и задача',
    en: 'Intent and task',
    hy: 'Մտադրություն և առաջադրանք',
  },
  'guard.G02_REQUIREMENTS.name': { ru: 'Требования', en: 'Requirements', hy: 'Պահանջներ' },
  'guard.G03_ARCHITECTURE_IMPACT.name': {
    ru: 'Архитектура и последствия',
    en: 'Architecture and impact',
    hy: 'Ճարտարապետություն և հետևանքներ',
  },
  'guard.G04_REPOSITORY_DUPLICATE.name': {
    ru: 'Повторы в проекте',
    en: 'Duplicates in the project',
    hy: 'Կրկնություններ նախագծում',
  },
  'guard.G05_STRUCTURE_DOCUMENTATION.name': {
    ru: 'Структура и документация',
    en: 'Structure and documentation',
    hy: 'Կառուցվածք և փաստաթղթեր',
  },
  'guard.G06_IMPLEMENTATION_QUALITY.name': { ru: 'Качество кода', en: 'Code quality', hy: 'Կոդի որակ' },
  'guard.G07_SECURITY_PROTECTED.name': {
    ru: 'Безопасность и защищённые места',
    en: 'Security and protected places',
    hy: 'Անվտանգություն և պաշտպանված տեղեր',
  },
  'guard.G08_VERIFICATION_COMPLETION.name': {
    ru: 'Проверка и завершение',
    en: 'Verification and completion',
    hy: 'Ստուգում և ավարտ',
  },
  'guard.G09_LOOP_ROOT_CAUSE.name': {
    ru: 'Зацикливание и первопричина',
    en: 'Loops and root cause',
    hy: 'Կրկնվող փորձեր և բուն պատճառ',
  },
  'guard.G10_CONTEXT_NAVIGATION.name': {
    ru: 'Знание контекста',
    en: 'Knowing the context',
    hy: 'Համատեքստի իմացություն',
  },
  'guard.G11_COMMUNICATION.name': {
    ru: 'Честность и ясность ответов',
    en: 'Honest and clear answers',
    hy: 'Ազնիվ և պարզ պատասխաններ',
  },
  'guard.G12_VALUE_SCOPE.name': {
    ru: 'Польза и границы работы',
    en: 'Value and scope',
    hy: 'Օգուտ և աշխատանքի սահմաններ',
  },
  'main.guards.title': {
    ru: 'Ослабить защиту',
    en: 'Weaken the protection',
    hy: 'Թուլացնել պաշտպանությունը',
  },
  'main.guards.securityOff': {
    ru: 'Выключить стража «{name}»?',
    en: 'Switch off the guard “{name}”?',
    hy: 'Անջատե՞լ «{name}» պահակը։',
  },
  'main.guards.securityOffDetail': {
    ru: 'Этот страж останавливает агента, когда тот трогает секреты, защищённые места и ваши зоны проекта или делает необратимое. Без него такие шаги этой проверки не проходят.',
    en: 'This guard stops an agent that touches secrets, protected places or your project zones, or does something that cannot be undone. Without it such steps skip this check.',
    hy: 'Այս պահակը կանգնեցնում է գործակալին, երբ նա դիպչում է գաղտնիքներին, պաշտպանված տեղերին կամ ձեր նախագծի գոտիներին, կամ անդառնալի բան է անում։ Առանց դրա այդ քայլերը չեն անցնի այս ստուգումը։',
  },
  'main.guards.switchOff': { ru: 'Выключить', en: 'Switch off', hy: 'Անջատել' },
  'main.guards.zonesOff': {
    ru: 'Снять защиту с этих мест?\n{zones}',
    en: 'Take the protection off these places?\n{zones}',
    hy: 'Հանե՞լ այս տեղերի պաշտպանությունը։\n{zones}',
  },
  'main.guards.zonesOffDetail': {
    ru: 'Агенты смогут менять их как любые другие файлы проекта, без вашего отдельного согласия.',
    en: 'Agents will be able to change them like any other file of the project, without your separate consent.',
    hy: 'Գործակալները կկարողանան փոխել դրանք նախագծի ցանկացած այլ ֆայլի պես՝ առանց ձեր առանձին համաձայնության։',
  },
  'main.guards.removeZones': { ru: 'Снять защиту', en: 'Take it off', hy: 'Հանել պաշտպանությունը' },
  'main.seal.title': {
    ru: 'Настройки защиты изменились',
    en: 'The protection settings have changed',
    hy: 'Պաշտպանության կարգավորումները փոխվել են',
  },
  'main.seal.ask': {
    ru: 'Пока VARNOLT был закрыт, кто-то изменил: {files}.',
    en: 'While VARNOLT was closed, something changed: {files}.',
    hy: 'Մինչ VARNOLT-ը փակ էր, ինչ-որ մեկը փոխել է՝ {files}։',
  },
  'main.seal.askNoSeal': {
    ru: 'VARNOLT не может подтвердить, что сам записал эти настройки: {files}.',
    en: 'VARNOLT cannot confirm that it wrote these settings itself: {files}.',
    hy: 'VARNOLT-ը չի կարող հաստատել, որ այս կարգավորումներն ինքն է գրել՝ {files}։',
  },
  'main.seal.detail': {
    ru: 'Если это были не вы, верните прежнее: так агент или другая программа могли выдать себе больше прав. Изменённые файлы не удаляются, а остаются в папке control-seal-archive.',
    en: 'If it was not you, restore them: this is how an agent or another program could give itself more rights. The changed files are not deleted; they stay in the folder control-seal-archive.',
    hy: 'Եթե դուք չեք եղել, վերականգնեք նախկինը. այդպես գործակալը կամ այլ ծրագիր կարող էր իրեն ավելի շատ իրավունք տալ։ Փոխված ֆայլերը չեն ջնջվում, այլ մնում են control-seal-archive պանակում։',
  },
  'main.seal.detailNoSeal': {
    ru: 'Так бывает после обновления или переноса данных на другой компьютер. Если ничего такого не было, выберите безопасные настройки: все стражи включены, агенты обо всём спрашивают, папки проектов нужно выбрать заново. Нынешние файлы останутся в папке control-seal-archive.',
    en: 'This happens after an update, or when the data moved to another computer. If neither happened, choose the safe settings: every guard is on, agents ask about everything, and project folders have to be chosen again. The present files stay in the folder control-seal-archive.',
    hy: 'Այդպես լինում է թարմացումից կամ տվյալներն այլ համակարգիչ տեղափոխելուց հետո։ Եթե նման բան չի եղել, ընտրեք անվտանգ կարգավորումները. բոլոր պահակները միացված են, գործակալներն ամեն ինչ հարցնում են, նախագծերի պանակները պետք է նորից ընտրել։ Ներկա ֆայլերը կմնան control-seal-archive պանակում։',
  },
  'main.seal.accept': { ru: 'Это я, оставить', en: 'It was me, keep them', hy: 'Ես էի, թողնել' },
  'main.seal.restore': { ru: 'Вернуть прежнее', en: 'Restore', hy: 'Վերականգնել' },
  'main.seal.restoreSafe': {
    ru: 'Безопасные настройки',
    en: 'Use the safe settings',
    hy: 'Անվտանգ կարգավորումներ',
  },
  'main.seal.fileGuards': {
    ru: 'стражи и зоны проекта',
    en: 'the guards and project zones',
    hy: 'պահակները և նախագծի գոտիները',
  },
  'main.seal.filePerm': {
    ru: 'режимы разрешений агентов',
    en: 'the agents’ permission modes',
    hy: 'գործակալների թույլտվության ռեժիմները',
  },
  'main.seal.fileSandbox': {
    ru: 'полный доступ для Codex',
    en: 'full access for Codex',
    hy: 'Codex-ի լիակատար մուտքը',
  },
  'main.seal.fileRoots': {
    ru: 'одобренные папки проектов',
    en: 'the approved project folders',
    hy: 'նախագծերի հաստատված պանակները',
  },
  'main.seal.fileTasks': { ru: 'журнал задач', en: 'the task journal', hy: 'առաջադրանքների մատյանը' },
  'main.control.subAgentTaskSecret': {
    ru: 'В задании для помощника было что-то похожее на ключ или пароль.',
    en: 'The task you gave a sub-agent holds what looks like a key, password or token. Do not pass secrets on: give it the task again without the secret, and tell the person which secret was handed over so that they can replace it.',
    hy: 'Օգնականին տրված առաջադրանքում բանալու կամ գաղտնաբառի նման բան կար։',
  },
};
