// An agent reads, edits, creates, moves and runs commands through the doors, while the person adds a word.
import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { put } from '../../src/main/services/media/testing/studio.ts';
import { type ScriptedCall, toolScript } from '../doubles/tool-script.ts';
import { type Agent, chatOf } from './chat.ts';
import { textAt } from './checks.ts';
import type { Job, Round } from './job.ts';

const FILES = ['a.txt', 'b.txt', 'c.txt'];
/**
 * The words that get edited stand in the first and the last line, and the 100 lines between
 * contain neither 'old' nor 'end', so each edit has exactly one match.
 */
const textOf = (word: string, end = 'end') => `${word}\n${'A line that stays.\n'.repeat(100)}${end}\n`;

function callsOf(agent: Agent, folder: string) {
  const at = (name: string) => join(folder, name);
  const tool = (name: string, input: object): ScriptedCall => ({
    name: `${agent === 'claude' ? 'mcp__task__' : ''}varnolt_${name}`,
    input,
  });
  const read = (name: string): ScriptedCall =>
    ({
      claude: { name: 'Read', input: { file_path: at(name) } },
      codex: { name: 'exec_command', input: { cmd: `cat ${at(name)}` } },
      deepseek: { name: 'read_file', input: { path: at(name) } },
    })[agent];
  const edit = (name: string, old_text: string, new_text: string) =>
    tool('file_edit', { path: at(name), old_text, new_text });
  const command = (executable: string, ...argv: string[]) =>
    tool('command', { executable, argv, cwd: folder });
  return { at, tool, read, edit, command };
}

export function agentJob(agent: Agent, { world, mark, pick, hangs }: Round): Job {
  const { at, tool, read, edit, command } = callsOf(agent, join(world.project, 'work', mark));
  const chat = chatOf(world, agent, mark);
  const [made, moved] = ['new.txt', 'moved.txt'];
  // The position in this list matters: `phase` uses the number of finished calls as an index into
  // it, and `goOn` takes the last entry for the command that changes two files.
  const steps: [string, ScriptedCall][] = [
    ...FILES.map((name): [string, ScriptedCall] => ['read', read(name)]),
    ['edit', edit('a.txt', 'old', 'new')],
    ['create', tool('file_create', { path: at(made), content: textOf('made') })],
    ['move', tool('file_move', { path: at(made), to: at(moved) })],
    ['test', command('node', '--test', 'slow.test.mjs')],
    ['publishing command', command('sed', '-i', 's/old/new/', 'b.txt', 'c.txt')],
  ];
  const { requests } = world.doubles[agent];
  // With 1e9 the test would run for more than eleven days, yet the number still fits a Node timer,
  // whose limit is 2147483647 ms.
  const writeTest = (ms: number) => put(at('slow.test.mjs'), `setTimeout(() => {}, ${ms});\n`);
  // A kill may fall before or after a write, so both texts count as whole, but nothing between
  // them. For the created and moved files `undefined`, no file at all, is one of the two.
  const either =
    (...texts: (string | undefined)[]) =>
    (text: string | undefined) =>
      texts.includes(text);
  let first = 0;
  let isAnswered = false;

  // `writes` comes to 8 - 3 = 5: one each for edit, create and move, none for the test, and two
  // for `sed`, which changes two files.
  return {
    files: new Map([
      ...FILES.map((name) => [at(name), either(textOf('old'), textOf('new'))] as const),
      ...[made, moved].map((name) => [at(name), either(undefined, textOf('made'))] as const),
    ]),
    writes: steps.length - FILES.length,
    async prepare() {
      // No name of the last job's files may be taken.
      rmSync(join(world.project, 'work'), { recursive: true, force: true });
      for (const name of FILES) put(at(name), textOf('old'));
      writeTest(hangs ? 1e9 : 300);
      await world.setMode(agent, 'edits');
      await chat.begin();
      first = requests.length;
    },
    async work() {
      await chat.say(`${mark}: mend the files.`, toolScript(...steps.map(([, call]) => call)));
      // Waits until the model has been asked, so that the second message arrives while the work is
      // under way.
      await chat.allowingUntil(() => requests.length > first);
      if (agent !== 'deepseek') await chat.say(`And be brief, ${mark}.`);
      await chat.answered(0);
      isAnswered = true;
      // A call that meets the person's second message is put off, and the script doesn't repeat it.
      if (chat.refusals()?.includes('TASK_SOURCE_RECEIPTS_PENDING')) return;
      if (textAt(at('c.txt')) !== textOf('new') || !existsSync(at(moved)))
        throw new Error(`the job was not done: ${chat.refusals()}`);
    },
    // With 3 results in the last request the reads are done and 'edit' is running; with all 8
    // there is no entry left, which means 'answer'.
    phase: () => (requests.length === first ? 'sending' : (steps[chat.callsMade()]?.[0] ?? 'answer')),
    async goOn() {
      writeTest(0);
      // This has to be worked out before the chat is reopened, as later requests would change the
      // count. From 7 results on, `sed` may have been cut short, so b.txt and c.txt are taken up;
      // before that, a.txt.
      const isPublishing = requests.length > first && chat.callsMade() >= steps.length - 1;
      const touched = isPublishing ? FILES.slice(1) : FILES.slice(0, 1);
      await chat.reopen();
      const faults = await chat.lostOrDoubled();
      if (isAnswered && chat.answers() === 0) faults.push('the answer is gone');
      await chat.decideWaiting(pick < 0.3);
      // The tool restores what a crash has cut short, and otherwise does nothing.
      const recover = tool('file_recover', { path: at(touched[0] ?? '') });
      const mend = touched.flatMap((name) => [read(name), edit(name, 'end', 'fin')]);
      // Counted after the waiting messages are decided, so that an answer to one of those isn't
      // taken for the answer to this one.
      const before = chat.answers();
      await chat.say(`Go on with ${mark}.`, toolScript(recover, ...mend));
      await chat.answered(before);
      if (!touched.every((name) => textAt(at(name))?.endsWith('fin\n')))
        faults.push(`no edit got through: ${chat.refusals()}`);
      return [...new Set([...faults, ...(await chat.lostOrDoubled())])];
    },
  };
}
