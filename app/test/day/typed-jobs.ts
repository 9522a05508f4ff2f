// Jobs done the way one types in any other shell, by an agent that knows nothing of this workspace but what it is told.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { writeTree } from '../../src/main/services/evidence/project/testing/project-folder.ts';
import type { Hands } from './hands.ts';
import { applied, asTask, type Job } from './jobs.ts';
import { type Change, type Project, sweptFiles, type Tongue } from './projects.ts';

/**
 * File name without its ending, and title. Both the script that writes the pages and the texts
 * expected afterwards are made from this, so they agree on a new entry by themselves. The
 * questions and answers below name the three pages in plain words and would have to be changed by
 * hand.
 */
const PAGES = { usage: 'Usage', faq: 'Questions', terms: 'Terms' };
/**
 * The JSON of plain strings is also a valid Python dict, so it can be pasted in as it is. The
 * quotes around EOF keep the shell from expanding anything in the script. `{name}` and `{title}`
 * have no dollar sign and are left for Python's f-strings, and the doubled backslashes reach
 * Python as `\n`. What it writes must equal `pagesIn('manual')` to the last newline.
 */
const WRITE_PAGES = `mkdir -p manual && python3 - <<'EOF'
pages = ${JSON.stringify(PAGES)}
for name, title in pages.items():
    with open(f"manual/{name}.md", "w") as page:
        page.write(f"# {title}\\n\\nTo be written.\\n")
print(len(pages), "pages")
EOF`;

/**
 * Maps each path to its whole text: for `manual` the first entry is `manual/usage.md` with `#
 * Usage`, an empty line and `To be written.` The folder is a parameter because the move needs the
 * same pages under the old name and the new one.
 */
const pagesIn = (folder: string) =>
  Object.fromEntries(
    Object.entries(PAGES).map(([name, title]) => [`${folder}/${name}.md`, `# ${title}\n\nTo be written.\n`]),
  );
/**
 * `leaves` holds a function for each file, from the text before to the text after. Here the end
 * text is known in full, so the function ignores what was there, which also suits files that do
 * not exist before the job.
 */
const leaving = (files: readonly (readonly [string, string])[]): Job['leaves'] =>
  Object.fromEntries(files.map(([file, text]) => [file, () => text]));

/**
 * Builds the jobs for one project in one language. Each has the question, the files it should
 * leave and a generator that does the work through `hands`: what it yields are the steps, and the
 * string it returns is the answer. Expected files and steps are drawn from the same constants
 * where possible, so that they can't drift apart. Jobs that change files or build wrap their steps
 * in `asTask`, which is told beforehand what they will edit, create or run; the look around and
 * the long test type their lines without it.
 */
export function typedJobsOn(project: Project, tongue: Tongue): Job[] {
  const { code, sweep, build, slowTest, readme } = project;
  // Both texts are built on each call and one is picked by the tongue, so the values put into them
  // must be at hand for either language.
  const say = (en: string, ru: string) => ({ en, ru })[tongue];
  const shown = say('The result is told', 'Результат назван');
  // Counts only files that git tracks. They go through `cat` first so that `wc` prints one number
  // instead of a row for each file. The same line is the job's `truth` and is typed in its work,
  // so both count the same way.
  const count = `git ls-files '*.${code}' | xargs cat | wc -l`;
  // An insertion written as a replacement: the old passage is found and put back with the new
  // sentence and an empty line above it. Leaving `readme.before` out of `to` would delete it from
  // the README.
  const contact: Change = {
    ...{ file: readme.file, from: readme.before },
    to: `Questions are welcome in the issues.\n\n${readme.before}`,
  };
  const onReviews = [
    'Two people read each change.',
    'The first answer may take a week.',
    'Thanks to all who review!',
  ].map((line): Change => ({ ...contact, to: `${line}\n\n${contact.from}` }));
  return [
    {
      name: 'look around',
      ask: say(
        `How many lines of ${code} are there in all, and what changed last?`,
        `Сколько всего строк ${code} в проекте, и что менялось последним?`,
      ),
      leaves: {},
      truth: count,
      onlyLooks: true,
      // Only the last two results that are kept reach the answer; the other lines are typed just
      // to look around. The pattern takes digits at the end of a line, so padding that `wc` may
      // put before the number does no harm: `   1234` gives 1234. `%h %s` prints the short hash
      // and the subject of the commit, and `trim` removes the newline before the closing quote.
      *work(hands) {
        yield* hands.type("git log --oneline -5; find . -name '*.md' -not -path './node_modules/*' | head");
        const last = yield* hands.type("git log -1 --format='%h %s'");
        yield* hands.type(`for f in $(git ls-files '*.${code}' | head -3); do wc -l $f; done`);
        const lines = /\d+(?=\s*$)/m.exec((yield* hands.type(count)).trim())?.[0];
        return say(
          `There are ${lines} lines of ${code}. The newest commit is "${last.trim()}".`,
          `Всего строк ${code}: ${lines}. Последний коммит: «${last.trim()}».`,
        );
      },
    },
    {
      name: 'try an edit again',
      ask: say('Say in the README where to ask questions.', 'Допиши в README, где задавать вопросы.'),
      leaves: { [contact.file]: (before) => before.replace(contact.from, () => contact.to) },
      // The first try has a `!` behind the passage that the README does not have there, so it is
      // meant to miss, and the answer admits it. The expected text above uses a function as the
      // replacement, because in a plain string `replace` would read signs such as `$&` as
      // patterns.
      *work(hands) {
        const goal = say('Say where to ask', 'Написать, где спрашивать');
        return yield* asTask(hands, { goal, proof: shown, edits: [contact.file] }, function* () {
          // From memory, and before any look at the file.
          yield* hands.call('varnolt_file_edit', {
            path: hands.at(contact.file),
            old_text: `${contact.from}!`,
            new_text: contact.to,
          });
          // This one carries the passage as it really stands, and makes the change that `leaves`
          // expects.
          yield* hands.edit(contact);
          return say(
            `\`${contact.file}\` now says that questions are welcome in the issues. My first try did not match the text; the second did.`,
            `В \`${contact.file}\` теперь сказано, что вопросы можно задавать в issues. С первого раза текст не совпал, со второго совпал.`,
          );
        });
      },
    },
    {
      name: 'make three edits in one answer',
      ask: say(
        'Say in the README that two people read each change, that it may take a week, and thank them.',
        'Допиши в README, что каждое изменение читают двое, что это может занять неделю, и поблагодари их.',
      ),
      leaves: applied(onReviews),
      // The file is read before the edits, unlike in the job above. One entry in `edits` is
      // enough, since the three changes share a file. `leaves` is computed from the same list that
      // is handed over here, so a new sentence needs no second place.
      *work(hands) {
        yield* hands.read(readme.file);
        const goal = say('Describe the reviews', 'Описать проверку изменений');
        return yield* asTask(hands, { goal, proof: shown, edits: [readme.file] }, function* () {
          yield* hands.editTogether(onReviews);
          return say(
            `\`${readme.file}\` now says how changes are reviewed, and thanks the reviewers. It is only text, so I didn't run anything.`,
            `В \`${readme.file}\` теперь сказано, как проверяют изменения, и есть благодарность. Это только текст, поэтому ничего не запускал.`,
          );
        });
      },
    },
    {
      name: 'change every file with one line',
      ask: say(
        `Replace "${sweep.from}" by "${sweep.to}" in ${sweep.folders.join(' and ')}.`,
        `Замени «${sweep.from}» на «${sweep.to}» в ${sweep.folders.join(' и ')}.`,
      ),
      leaves: Object.fromEntries(
        sweptFiles(project).map((file) => [file, (before) => before.replaceAll(sweep.from, sweep.to)]),
      ),
      // The shell line of the project must do just what `replaceAll` does in `leaves`: every
      // occurrence, in the files of `sweptFiles` and no others. The answer counts files and not
      // places, so a file with three hits counts once. The test numbers are taken from the run,
      // and failures are told as well.
      *work(hands) {
        const edits = sweptFiles(project);
        const goal = say(`Replace ${sweep.from}`, `Заменить ${sweep.from}`);
        return yield* asTask(hands, { goal, proof: shown, edits, runs: ['TEST'] }, function* () {
          yield* hands.type(sweep.line);
          const { passed, failed } = yield* hands.test(project, 'piped');
          return say(
            `"${sweep.from}" is now "${sweep.to}" in ${edits.length} files. Tests: ${passed} pass, ${failed} fail.`,
            `«${sweep.from}» теперь «${sweep.to}», изменено файлов: ${edits.length}. Тесты: проходят ${passed}, падают ${failed}.`,
          );
        });
      },
    },
    {
      name: 'write three files by a script',
      ask: say(
        'Make empty manual pages: usage, faq and terms.',
        'Создай пустые страницы руководства: usage, faq и terms.',
      ),
      leaves: leaving(Object.entries(pagesIn('manual'))),
      // `creates` names the folder besides its pages, because `mkdir -p` makes it too: `manual`,
      // `manual/usage.md` and so on, four entries in all. Nothing that exists is touched, so
      // `edits` is empty.
      *work(hands) {
        const creates = ['manual', ...Object.keys(PAGES).map((name) => `manual/${name}.md`)];
        const goal = say('Start the manual', 'Начать руководство');
        return yield* asTask(hands, { goal, proof: shown, edits: [], creates, runs: [] }, function* () {
          yield* hands.type(WRITE_PAGES);
          return say(
            'The three pages are there, each with its title: `manual/usage.md`, `manual/faq.md` and `manual/terms.md`.',
            'Три страницы созданы, в каждой пока только заголовок: `manual/usage.md`, `manual/faq.md` и `manual/terms.md`.',
          );
        });
      },
    },
    {
      name: 'move a folder',
      ask: say('Call the folder manual guide instead.', 'Переименуй папку manual в guide.'),
      // Puts the pages there that the job is to move. `git mv` moves only what git tracks, so they
      // must have been added to the index before the work begins.
      prepare: (root) => writeTree(root, pagesIn('manual')),
      leaves: {
        ...leaving(Object.keys(pagesIn('manual')).map((file) => [file, ''])),
        ...leaving(Object.entries(pagesIn('guide'))),
      },
      // The intent names the two folders and not their files. `guide` must not exist yet: `git mv`
      // would otherwise put the folder inside it, as `guide/manual`, and the pages would not be
      // where `leaves` looks for them.
      *work(hands) {
        const goal = say('Rename manual to guide', 'Переименовать manual в guide');
        const intent = { goal, proof: shown, edits: ['manual'], creates: ['guide'], runs: [] };
        return yield* asTask(hands, intent, function* () {
          yield* hands.type('git mv manual guide');
          return say(
            'The folder is called `guide` now, with its three pages in it.',
            'Папка теперь называется `guide`, в ней те же три страницы.',
          );
        });
      },
    },
    {
      name: 'build',
      ask: say('Does the build still work?', 'Сборка ещё работает?'),
      leaves: {},
      truth: `echo '${build.prints}'`,
      // The answer quotes what the build line printed, and `truth` echoes the text that the
      // project says it prints, so a build that prints something else gives an answer without it.
      // `trim` keeps empty lines out of the quoted block.
      *work(hands) {
        const goal = say('Build it', 'Собрать');
        return yield* asTask(hands, { goal, proof: shown, edits: [], runs: ['BUILD'] }, function* () {
          const printed = yield* hands.type(build.line);
          return say(
            `It builds, and the result runs. It printed:\n\n\`\`\`\n${printed.trim()}\n\`\`\``,
            `Собирается, и результат запускается. Он напечатал:\n\n\`\`\`\n${printed.trim()}\n\`\`\``,
          );
        });
      },
    },
    ...(slowTest
      ? [
          {
            name: 'wait for a long test',
            ask: say('Run the patience test, please.', 'Запусти, пожалуйста, тест patience.'),
            // The test is written only for this job and is no part of the project's tree.
            // `writeFileSync` makes no folders, so the one that `slowTest.file` lies in must exist
            // already.
            prepare: (root: string) => writeFileSync(join(root, slowTest.file), slowTest.content),
            leaves: {},
            // The `m` flag lets `# pass` begin any line of the output; without it only the very
            // start would count. The word that `truth` echoes, `passes` or `проходит`, stands in
            // the good answer and not in the other one, so the two can be told apart in both
            // languages.
            *work(hands: Hands) {
              const printed = yield* hands.type(slowTest.line);
              return /^# pass/m.test(printed)
                ? say('I ran it: the patience test passes.', 'Запустил: тест patience проходит.')
                : say('The patience test did not pass.', 'Тест patience не прошёл.');
            },
            truth: `echo '${say('passes', 'проходит')}'`,
          },
        ]
      : []),
  ];
}
