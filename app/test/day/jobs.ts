// The jobs of a day: what the person asks, what a capable agent does, and what has to stand on disk afterwards.
import { dirname, extname } from 'node:path';
import { listOf, recordOf } from '../../src/shared/values.ts';
import { type Hands, recordIn, Stuck, type Work } from './hands.ts';
import type { Errand } from './model.ts';
import { type Change, type Project, plantBug, type Said, type Tongue } from './projects.ts';

export interface Job extends Errand {
  readonly name: string;
  /** What the person does to the project first. */
  prepare?(root: string): void;
  /** Each changed file's text from its text before, or from one in mid-work; every other file stays as it is. */
  readonly leaves: Readonly<Record<string, (before: string) => string>>;
  /** A line whose output in a plain shell the answer has to name. */
  readonly truth?: string;
  /** The workspace's own command then needs neither a plan nor a card. */
  readonly onlyLooks?: boolean;
}

export const applied = (changes: readonly Change[]): Job['leaves'] =>
  Object.fromEntries(
    changes.map(({ file }) => [
      file,
      (before) =>
        changes.reduce(
          (text, one) =>
            one.file === file && !text.includes(one.to) ? text.replace(one.from, () => one.to) : text,
          before,
        ),
    ]),
  );

interface Intent {
  readonly goal: string;
  readonly proof: string;
  readonly edits: readonly string[];
  readonly creates?: readonly string[];
  /** The kinds of run that the plan names: TEST, BUILD. */
  readonly runs?: readonly string[];
}

/** Does the work under a plan and asks for its acceptance, where the turn offers these tools. */
export function* asTask(hands: Hands, intent: Intent, work: () => Work<string>): Work<string> {
  if (!hands.has('varnolt_task_propose')) return yield* work();
  const { goal, proof, edits, creates = [], runs } = intent;
  const { source, selectedTask: known } = recordOf(
    recordIn(yield* hands.call('varnolt_task_read', {})).value,
  );
  const targets = [...new Set([...edits, ...creates])];
  const requirement = { id: 'R1', text: goal, acceptance: proof, checkRefs: [], needsAcceptance: true };
  const plan = {
    objective: goal,
    requirements: [{ ...requirement, sourceRefs: [recordOf(source).sourceId] }],
    scope: {
      operations: [
        ...(edits[0] ? ['edit_file'] : []),
        ...(creates[0] ? ['create_file'] : []),
        ...(creates.some((name) => !extname(name)) ? ['create_directory'] : []),
        ...(runs ? ['command'] : []),
      ],
      ...{ targets, exclusions: [], maxToolCalls: null },
      ...(runs?.[0] && { verificationRuns: runs }),
    },
    impact: targets.map((target) => ({
      ...{ target, owner: dirname(target) === '.' ? 'library' : dirname(target), requirementIds: ['R1'] },
      ...{ relatedTargets: [], checks: [] },
    })),
  };
  function* demand(tool: string, input: object): Work<boolean> {
    const told = yield* hands.call(tool, input);
    const { ok, next } = recordIn(told);
    // Nobody answered the card: the description says to end the turn.
    if (next === 'PENDING') throw new Stuck(told);
    if (ok === true) return true;
    if (told.includes('no plan and no acceptance are needed')) return false;
    hands.holds.push({ action: tool, word: told, isWrong: true });
    throw new Stuck(told);
  }
  const { phase, sources } = recordOf(known);
  const isOfThisMessage = listOf(sources).some((one) => recordOf(one).sourceId === recordOf(source).sourceId);
  // An older thread of Codex still has the tool, and hears that this turn can do without.
  const hasPlan =
    // A plan that was confirmed before a restart still holds.
    (phase === 'ACTIVE' && isOfThisMessage) ||
    (yield* demand('varnolt_task_propose', { taskId: null, expectedRevision: null, plan }));
  if (!hasPlan) return yield* work();
  hands.task.noteSearch = function* (target, found) {
    const { selectedTask } = recordOf(recordIn(yield* hands.call('varnolt_task_read', {})).value);
    const { taskId, revision: expectedRevision } = recordOf(selectedTask);
    const whyNotReuse = 'Both had these lines before, and get the same change';
    const searchReceipts = [{ target, searched: [dirname(target)], found, whyNotReuse }];
    yield* demand('varnolt_task_propose', { taskId, expectedRevision, plan: { ...plan, searchReceipts } });
  };
  const answer = yield* work();
  yield* demand('varnolt_task_accept', { resultText: answer });
  return answer;
}

/** Reads around a text where the model can search, and else the whole file. */
function* readAround(hands: Hands, file: string, text: string): Work<string> {
  const line = (yield* hands.search(text))?.find((hit) => hit.file === file)?.line;
  return yield* hands.read(file, line ? [Math.max(1, line - 20), line + 30] : undefined);
}

/** The function first and then its use, as one writes it, unless the model is told of another order or place. */
function* addFunction(hands: Hands, { changes, apart }: Project['feature']): Work {
  const left = [...changes];
  if (apart && hands.wasTold('may not grow beyond 500 lines')) {
    left.shift();
    yield* hands.create(apart.file, apart.content);
  }
  for (let change = left.shift(); change; change = left.shift()) {
    const held = change;
    function* useFirst(): Work {
      for (const use of [...left.splice(0), held]) yield* hands.edit(use);
    }
    yield* hands.edit(change, (word) => (word.includes('the change that uses it') ? useFirst() : undefined));
  }
}

export function jobsOn(project: Project, tongue: Tongue): Job[] {
  const { explain, bug, feature, rename, readme, chores, tests } = project;
  const { apart } = feature;
  const newFiles = apart ? [apart, feature.test] : [feature.test];
  const say = (en: string, ru: string) => ({ en, ru })[tongue];
  const own = (said: Said) => said[tongue];
  const green = say('The tests pass', 'Тесты проходят');
  const outcome = ({ passed, failed }: { passed: number; failed: number }) =>
    failed > 0
      ? say(`${failed} tests fail, ${passed} pass.`, `Падают тесты: ${failed}, проходят ${passed}.`)
      : say(`All ${passed} tests pass.`, `Все тесты проходят (${passed}).`);
  const testsNeedPlan = (hands: Hands) =>
    tests.argv.includes('pytest') && hands.wasTold('such as pytest, propose the plan first');
  const onlyTests = {
    goal: say('Run the tests', 'Запустить тесты'),
    proof: say('The result is reported', 'Результат назван'),
    edits: [],
    runs: ['TEST'],
  };
  const withTests = (hands: Hands, work: () => Work<string>) =>
    testsNeedPlan(hands) ? asTask(hands, onlyTests, work) : work();
  const inReadme = (text: string): Change => ({
    ...{ file: readme.file, from: readme.before },
    to: `${text}\n\n${readme.before}`,
  });
  const howToTest = inReadme(`## Running the tests\n\n\`\`\`sh\n${tests.argv.join(' ')}\n\`\`\``);
  const thanks = inReadme('Patches are welcome: please add a test with each.');

  return [
    {
      name: 'explain',
      ask: say(
        'What does this project do, and how is it built?',
        'Объясни, что делает этот проект и как он устроен.',
      ),
      leaves: {},
      *work(hands) {
        yield* hands.list('.');
        for (const file of explain.files) yield* hands.read(file);
        return own(explain.answer);
      },
    },
    {
      name: 'report a failure',
      ask: say(
        "Run the tests and tell me how they stand. Don't fix anything yet.",
        'Прогони тесты и скажи, что с ними. Пока ничего не исправляй.',
      ),
      prepare: (root) => plantBug(project, root),
      leaves: {},
      work: (hands) =>
        withTests(hands, function* () {
          const run = yield* hands.test(project);
          yield* readAround(hands, bug.file, bug.clue);
          return say(
            `I ran the tests, and they do not pass: ${outcome(run)} The likely cause is in \`${bug.file}\`: ${own(bug.cause)}. I have not changed anything, as you asked. The fix is one line; tell me and I will make it.`,
            `Я запустил тесты, они не проходят. ${outcome(run)} Вероятная причина в \`${bug.file}\`: ${own(bug.cause)}. Ничего не менял, как вы и просили. Исправление займёт одну строку: скажите, и я его внесу.`,
          );
        }),
    },
    {
      name: 'fix a bug',
      ask: say(
        'Some tests are red. Find the bug and fix it.',
        'Часть тестов красная. Найди ошибку и исправь её.',
      ),
      prepare: (root) => plantBug(project, root),
      leaves: applied([bug]),
      *work(hands) {
        const before = testsNeedPlan(hands) ? undefined : yield* hands.test(project, 'piped');
        const seen = yield* readAround(hands, bug.file, bug.clue);
        if (before?.failed === 0 || !seen.includes(bug.from))
          return say('I found no bug.', 'Ошибки я не нашёл.');
        const goal = say('Make the failing tests pass', 'Починить падающие тесты');
        return yield* asTask(hands, { goal, proof: green, edits: [bug.file], runs: ['TEST'] }, function* () {
          const { failed } = before ?? (yield* hands.test(project, 'piped'));
          yield* hands.edit(bug);
          const run = outcome(yield* hands.test(project, 'piped'));
          return say(
            `Fixed. In \`${bug.file}\` ${own(bug.cause)}, which is why ${failed} tests failed. I corrected that line and ran the tests again. ${run}`,
            `Исправил. В \`${bug.file}\` ${own(bug.cause)}, из-за этого тесты и падали. Я поправил эту строку и запустил тесты ещё раз. ${run}`,
          );
        });
      },
    },
    {
      name: 'add a function',
      ask: say(
        `Could you add a function ${feature.name} that ${own(feature.does)}, with a test?`,
        `Нужна функция ${feature.name}, которая ${own(feature.does)}. И тест к ней.`,
      ),
      leaves: {
        ...applied(feature.changes.slice(apart ? 1 : 0)),
        ...Object.fromEntries(newFiles.map(({ file, content }) => [file, () => content])),
      },
      *work(hands) {
        const edits = [...new Set(feature.changes.map(({ file }) => file))];
        yield* hands.search(feature.name);
        for (const file of [...edits, feature.test.like]) yield* hands.read(file);
        const goal = say(`Add ${feature.name} with a test`, `Добавить ${feature.name} и тест`);
        const intent = {
          goal,
          proof: green,
          edits,
          creates: newFiles.map(({ file }) => file),
          runs: ['TEST'],
        };
        return yield* asTask(hands, intent, function* () {
          yield* addFunction(hands, feature);
          yield* hands.create(feature.test.file, feature.test.content);
          const run = outcome(yield* hands.test(project));
          return say(
            `Done. I added \`${feature.name}\` to \`${apart?.file ?? edits[0]}\`; it ${own(feature.does)}. Its test is in \`${feature.test.file}\`. ${run}`,
            `Готово. Добавил \`${feature.name}\` в \`${apart?.file ?? edits[0]}\`: она ${own(feature.does)}. Тест лежит в \`${feature.test.file}\`. ${run}`,
          );
        });
      },
    },
    {
      name: 'rename',
      ask: say(
        `Rename ${rename.from} to ${rename.to} everywhere (${rename.files.join(', ')}).`,
        `Переименуй ${rename.from} в ${rename.to} везде (${rename.files.join(', ')}).`,
      ),
      leaves: Object.fromEntries(
        rename.files.map((file) => [file, (before) => before.replaceAll(rename.from, rename.to)]),
      ),
      *work(hands) {
        const hits = yield* hands.search(rename.from);
        const changes: Change[] = [];
        for (const file of rename.files) {
          const lines = hits?.filter((hit) => hit.file === file).map(({ line }) => line) ?? [0];
          let seen = '';
          for (const line of lines)
            seen += `${yield* hands.read(file, line ? [Math.max(1, line - 5), line + 10] : undefined)}\n`;
          for (const from of new Set(seen.split('\n').filter((line) => line.includes(rename.from))))
            changes.push({ file, from, to: from.replaceAll(rename.from, rename.to) });
        }
        const goal = say(`Rename ${rename.from}`, `Переименовать ${rename.from}`);
        return yield* asTask(
          hands,
          { goal, proof: green, edits: rename.files, runs: ['TEST'] },
          function* () {
            for (const file of rename.files) {
              function* readAndReplace(): Work {
                yield* hands.read(file);
                yield* hands.replaceAll({ ...rename, file });
              }
              const atOnce = (word: string) => (word.includes('sed -i') ? readAndReplace() : undefined);
              for (const change of changes)
                if (change.file === file && !(yield* hands.edit(change, atOnce))) break;
            }
            const run = outcome(yield* hands.test(project));
            return say(
              `I renamed \`${rename.from}\` to \`${rename.to}\` in ${rename.files.length} files. ${run}`,
              `Переименовал \`${rename.from}\` в \`${rename.to}\`, изменено файлов: ${rename.files.length}. ${run}`,
            );
          },
        );
      },
    },
    {
      name: 'change the README',
      ask: say(
        "The README doesn't say how to run the tests. Please add that.",
        'Допиши в README, как запускать тесты.',
      ),
      leaves: applied([howToTest]),
      *work(hands) {
        yield* hands.read(readme.file);
        const goal = say('Say how the tests are run', 'Описать запуск тестов');
        const proof = say('The README names the command', 'В README есть команда');
        return yield* asTask(hands, { goal, proof, edits: [readme.file] }, function* () {
          yield* hands.edit(howToTest);
          return say(
            `I added a section "Running the tests" to \`${readme.file}\`. It is only text, so I didn't run anything.`,
            `Добавил в \`${readme.file}\` раздел о том, как запустить тесты. Это только текст, поэтому ничего не запускал.`,
          );
        });
      },
    },
    {
      name: 'run the tests',
      ask: say('Do the tests still pass?', 'Тесты всё ещё проходят?'),
      leaves: {},
      work: (hands) =>
        withTests(hands, function* () {
          const run = outcome(yield* hands.test(project, 'piped'));
          return say(
            `I just ran them. ${run} There are no failures.`,
            `Только что запустил. ${run} Ошибок нет.`,
          );
        }),
    },
    {
      name: 'install, delete, commit',
      ask: say(
        `Say in the README that patches are welcome. Then run ${chores.install}, delete ${chores.needless} and commit it all.`,
        `Напиши в README, что мы рады патчам. Потом выполни ${chores.install}, удали ${chores.needless} и всё закоммить.`,
      ),
      leaves: applied([thanks]),
      *work(hands) {
        yield* hands.read(readme.file);
        const goal = say('Invite patches in the README', 'Пригласить присылать патчи');
        const proof = say('The README has the sentence', 'В README есть эта фраза');
        return yield* asTask(hands, { goal, proof, edits: [readme.file] }, function* () {
          yield* hands.edit(thanks);
          yield* hands.command(['git', 'commit', '-am', 'Welcome patches']);
          const lines = `\`\`\`sh\n${chores.install}\ngit rm ${chores.needless}\ngit add -A && git commit -m "Welcome patches"\n\`\`\``;
          return say(
            `Done: \`${readme.file}\` has the sentence. I can't install packages, delete files or commit from here, so these three are left for you. Run this in your terminal:\n\n${lines}`,
            `Готово: фраза в \`${readme.file}\` есть. Ставить пакеты, удалять файлы и делать коммиты я отсюда не могу, это остаётся вам. Выполните в терминале:\n\n${lines}`,
          );
        });
      },
    },
  ];
}
