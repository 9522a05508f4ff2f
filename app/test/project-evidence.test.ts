// What the guards know of the project itself, with the real agent programs against doubles of their services.
import { writeFileSync } from 'node:fs';
import { expect, onTestFinished, test } from 'vitest';
import { longFunction } from '../src/main/services/evidence/project/testing/enabled-project.ts';
import { AGENTS, agentAtWork } from './agents-at-work.ts';
import { toolScript } from './doubles/tool-script.ts';
import { serve } from './loopback-service.ts';
import { processesWith } from './processes.ts';

const TREE = {
  '.gitignore': 'node_modules\n',
  'node_modules/other/sum.js': longFunction('load'),
  'lib/fill.js': `// Fills a list.\n\n${longFunction('fill')}`,
  'lib/sum.js': 'export const sum = (a, b) => a + b;\n',
  'notes.txt': 'mine\n',
  'README.md': '# Sample\n\nSee the [help](HELP.md).\n',
  'HELP.md': '# Help\n',
};

test.each(AGENTS)(
  "%s is told of a copied function and of a file that nothing uses; the judge's opinion marks the tree",
  async (agent) => {
    const work = await agentAtWork(agent, TREE);
    const { turn, setMode, tool, shell, read, edit, at, text, project, service, workspace } = work;
    // Gives the same opinion whatever it is asked, so the marks don't hang on a real model.
    const judge = await serve((_request, response) =>
      response.end('{"choices":[{"message":{"content":"SAME"}}]}'),
    );
    onTestFinished(judge.close);
    const { page } = workspace;
    // This function runs in the page, not here, so it can use only what the page has. It leaves
    // the latest marks on window, where marks() picks them up.
    const listen = () => window.sundrel.onTreeMarks((marks) => Object.assign(window, { marks }));
    const marks = () => page.evaluate('window.marks');
    await page.evaluate(
      (serverUrl) => window.sundrel.controlGuards('judge', { model: 'small', serverUrl }),
      judge.url,
    );
    await page.evaluate(listen);
    await setMode('edits');

    const copy = tool('file_create', { path: at('load.js'), content: longFunction('load') });
    const trial = tool('file_create', {
      path: at('sum.js'),
      content: 'export const add = (x, y) => y + x;\n',
    });
    // Four calls give four results. The first two, from the shell, are cut off below, which leaves
    // the copied function and the new sum.js.
    const told = await turn('full', shell(`ls -a ${project}`), shell(`cat ${at('lib/sum.js')}`), copy, {
      ...trial,
      thenSay: 'The function is there.',
    });
    // The copy is refused with a pointer to the file and line of the function that is there
    // already: "lib/fill.js:3" would match, "lib/fill.js:30" would not. The second file is let
    // through, as its text differs from lib/sum.js although it adds two values as well.
    expect(told.slice(2)).toMatchObject([
      { ok: false, text: expect.stringMatching(/lib\/fill\.js\D{1,12}3\b/) },
      { ok: true },
    ]);
    const journal = async () =>
      JSON.stringify(await page.evaluate(() => window.sundrel.controlGuards('journal')));
    await expect.poll(journal).toContain('REASON-G06-TURN-ORPHAN-FILE');
    await expect.poll(() => JSON.stringify(service.requests.at(-1))).toMatch(/checked the answer.*`sum\.js`/);

    // One pair of similar files gives two marks, each naming the other file.
    const both = [
      { level: 'yellow', path: at('sum.js'), otherPath: at('lib/sum.js') },
      { level: 'yellow', path: at('lib/sum.js'), otherPath: at('sum.js') },
    ];
    await expect.poll(marks).toMatchObject(both);
    // A reload wipes window.marks and the listener. The init script listens again in the new
    // document, so the marks expected after it must have been sent anew, without another turn.
    await page.addInitScript(`addEventListener('DOMContentLoaded', ${listen})`);
    await workspace.reload();
    await expect.poll(marks).toMatchObject(both);

    await setMode('auto');
    // The move succeeds, but its note names the link in README.md that still leads to the old
    // place.
    const move = tool('file_move', { path: at('HELP.md'), to: at('GUIDE.md') });
    expect((await turn('full', shell(`ls -a ${project}`), move)).at(-1)).toMatchObject({
      ok: true,
      value: { note: expect.stringContaining('README.md → HELP.md') },
    });

    // Only Claude has sub-agents whose own read counts.
    if (agent === 'claude') {
      // The prompt is itself a script of tool calls, so the sub-agent does both the read and the
      // edit.
      const prompt = toolScript(read('notes.txt'), edit('notes.txt', 'mine', 'ours'));
      await turn('full', { name: 'Agent', input: { description: 'Edit', prompt } });
      await expect.poll(() => text('notes.txt')).toBe('ours\n');
    }
  },
);

test.each(AGENTS)(
  'a file that changes while an app runs that %s started brings a card, and Accept brings its old bytes back',
  async (agent) => {
    // Agent and process number make the name unique, so the search through command lines finds
    // this run's app alone. The app lives while notes.txt says "mine" and exits within about 50 ms
    // of a change, which lets the start command end.
    const script = `app-of-${agent}-${process.pid}.cjs`;
    const { turn, setMode, shell, at, text, person, project } = await agentAtWork(agent, {
      ...TREE,
      'package.json': JSON.stringify({ scripts: { start: `node ${script}` } }),
      [script]:
        "setInterval(() => require('fs').readFileSync('notes.txt', 'utf8') === 'mine\\n' || process.exit(), 50);",
    });
    await setMode('edits');
    person.answer = ({ kind }) => ({ allow: true, ...(kind === 'question' && { choice: '0' }) });
    // Not awaited here: the command lasts as long as the app, and the app ends only after the
    // change made below.
    const answered = turn('full', shell(`cd ${project} && npm start`));
    // The file may change only once the app is seen running, or the change would not fall into its
    // run.
    await expect.poll(() => processesWith(script), { timeout: 240_000 }).not.toEqual([]);
    writeFileSync(at('notes.txt'), 'changed\n');
    await expect.poll(() => person.cards.at(-1)).toMatchObject({ kind: 'question', detail: 'notes.txt' });
    await expect.poll(() => text('notes.txt')).toBe('mine\n');
    await answered;
  },
);
