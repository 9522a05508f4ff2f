// What the demo prints, and what its models answer to a message that they have no part for.
import type { Tongue } from '../day/projects.ts';
import { inTongue, WISHES } from './wishes.ts';

/**
 * The printed lines come from the same `WISHES` that `demoMind` searches. Each `line` has to match
 * the `words` of its own wish in both tongues, or whoever copies it gets the list from
 * `whatICanDo` instead of the work.
 */
const { bug, plan, page, house } = WISHES;

/**
 * Both texts are filled in on each call, and `inTongue` picks one, so a step added to one has to
 * be added to the other by hand. The layout matters as well: demo.test.ts finds the first line to
 * send by the two spaces and `1. ` at the start of its row.
 */
export function whatToTry(tongue: Tongue, folder: string, botPage: string): string {
  return inTongue(tongue)(
    `
The VARNOLT demo. The workspace and the agent programs are real; the models and providers are
scripted doubles on this computer. Nothing is paid for, and Claude and Codex answer without a login,
though the settings call them not connected. Try this in the chat that is open:

  1. ${bug.line.en}
     Four cards ask you: the plan, the change, the test run, the result.
  2. /studio
     This opens the chat's documents. Then send, one at a time:
       ${plan.line.en}
       ${page.line.en}
       ${house.line.en}
  3. /media
     Under Photo, Sound, and Video's tab Create, write anything and press the blue button:
     a test picture, a tone for a song and a test clip come back. The prices are play money.
  4. Open Codex or DeepSeek from the top bar and write to it, in English or in Russian.
  5. Send a task to an open Claude chat from this page, which plays Telegram and the phone:
     ${botPage}

Ctrl+C ends the demo. All that it keeps is in ${folder}; delete that to begin anew.`,
    `
Демо VARNOLT. Рабочее место и программы агентов настоящие; модели и провайдеров играют
двойники на этом компьютере. Ничего не оплачивается. Claude и Codex отвечают без входа, хотя
в настройках они значатся неподключёнными. Попробуйте в открытом чате:

  1. ${bug.line.ru}
     Вас спросят четыре карточки: план, правка, запуск тестов, результат.
  2. /студия
     Откроются документы чата. Затем отправьте по одному:
       ${plan.line.ru}
       ${page.line.ru}
       ${house.line.ru}
  3. /медиа
     В «Фото», «Звуке» и на вкладке «Создать» в «Видео» напишите что угодно и нажмите синюю кнопку:
     вернутся пробная картинка, тон вместо песни и пробный клип. Цены игрушечные.
  4. Откройте Codex или DeepSeek в верхней панели и напишите ему по-русски или по-английски.
  5. Отправьте задачу в открытый чат Claude с этой страницы, она играет Telegram и телефон:
     ${botPage}

Ctrl+C завершает демо. Всё, что оно хранит, лежит в ${folder}; удалите папку, чтобы начать заново.`,
  );
}

/**
 * The answer of `demoMind` when the last line typed matches no wish. The tongue is the one found
 * in that line: a single Russian letter from а to я makes it `ru`, anything else `en`.
 */
export function whatICanDo(tongue: Tongue): string {
  // The order counts, because both texts say that the last three need the studio: `bug` stays
  // first, and a wish that works without the studio can't simply be put at the end.
  const lines = [bug, plan, page, house].map(({ line }) => `- ${line[tongue]}`).join('\n');
  return inTongue(tongue)(
    `Hello! This is the demo, so I am a script and no real model. You can ask me:\n\n${lines}\n\nThe last three need the studio: send \`/studio\` first. For pictures, songs and clips send \`/media\`.`,
    `Здравствуйте! Это демо, поэтому я сценарий, а не настоящая модель. Меня можно попросить:\n\n${lines}\n\nДля последних трёх нужна студия: сначала отправьте \`/студия\`. Картинки, песни и клипы откроет \`/медиа\`.`,
  );
}
