import type { Strings } from './entry.ts';

// What an agent does right now. The object (a file, a command, a query) follows the text directly.
export const toolsStrings: Strings = {
  'main.tool.cmd': { ru: 'Команда: ', en: 'Command: ', hy: 'Հրաման՝ ' },
  'main.tool.read': { ru: 'Читает ', en: 'Reads ', hy: 'Կարդում է ' },
  'main.tool.write': { ru: 'Пишет ', en: 'Writes ', hy: 'Գրում է ' },
  'main.tool.edit': { ru: 'Правит ', en: 'Edits ', hy: 'Խմբագրում է ' },
  'main.tool.move': { ru: 'Переносит ', en: 'Moves ', hy: 'Տեղափոխում է ' },
  'main.tool.mkdir': { ru: 'Создаёт папку ', en: 'Creates the folder ', hy: 'Ստեղծում է պանակ՝ ' },
  'main.tool.glob': { ru: 'Ищет файлы: ', en: 'Looks for files: ', hy: 'Փնտրում է ֆայլեր՝ ' },
  'main.tool.grep': { ru: 'Ищет в файлах: ', en: 'Searches in files: ', hy: 'Փնտրում է ֆայլերում՝ ' },
  'main.tool.websearch': { ru: 'Ищет в сети: ', en: 'Searches the web: ', hy: 'Փնտրում է համացանցում՝ ' },
  'main.tool.webfetch': { ru: 'Открывает страницу ', en: 'Opens the page ', hy: 'Բացում է էջը՝ ' },
  'main.tool.todo': { ru: 'Обновляет план', en: 'Updates the plan', hy: 'Թարմացնում է պլանը' },
  'main.tool.subagent': { ru: 'Помощник агента', en: 'Sub-agent', hy: 'Օգնական գործակալ' },
  'main.tool.bashOutput': {
    ru: 'Смотрит вывод команды',
    en: 'Looks at the output of a command',
    hy: 'Նայում է հրամանի արդյունքը',
  },
  'main.tool.killShell': {
    ru: 'Останавливает команду',
    en: 'Stops a command',
    hy: 'Կանգնեցնում է հրամանը',
  },
  'main.tool.notebook': { ru: 'Правит блокнот ', en: 'Edits the notebook ', hy: 'Խմբագրում է նոթատետրը՝ ' },
  'main.tool.slash': { ru: 'Команда агента: ', en: "Agent's command: ", hy: 'Գործակալի հրաման՝ ' },
  'main.tool.skill': { ru: 'Навык: ', en: 'Skill: ', hy: 'Հմտություն՝ ' },
  'main.tool.recover': { ru: 'Восстанавливает ', en: 'Restores ', hy: 'Վերականգնում է ' },
  'main.tool.task.read': { ru: 'Читает задачу', en: 'Reads the task', hy: 'Կարդում է առաջադրանքը' },
  'main.tool.task.status': {
    ru: 'Смотрит, что осталось',
    en: 'Looks at what is left',
    hy: 'Նայում է, թե ինչ է մնացել',
  },
  'main.tool.task.result': {
    ru: 'Сверяет итог с планом',
    en: 'Compares the result with the plan',
    hy: 'Համեմատում է արդյունքը պլանի հետ',
  },
  'main.tool.task.verify': {
    ru: 'Проверяет требование',
    en: 'Checks a requirement',
    hy: 'Ստուգում է պահանջը',
  },
  'main.tool.task.review': {
    ru: 'Записывает замечания',
    en: 'Records a review',
    hy: 'Գրանցում է դիտողությունները',
  },
  'main.tool.task.accept': {
    ru: 'Просит принять результат',
    en: 'Asks you to accept the result',
    hy: 'Խնդրում է ընդունել արդյունքը',
  },
  'main.tool.task.block': {
    ru: 'Сообщает о препятствии',
    en: 'Reports an obstacle',
    hy: 'Հայտնում է խոչընդոտի մասին',
  },
  'main.tool.task.propose': { ru: 'Предлагает план', en: 'Proposes a plan', hy: 'Առաջարկում է պլան' },
  'main.tool.question': { ru: 'Вопрос: ', en: 'Question: ', hy: 'Հարց՝ ' },
};
