// What the person confirmed on a plan's card binds the real agent programs, and a held one is told how to go on.
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { DeliveryRecord } from '../src/main/services/control/control-delivery-journal.ts';
import { newChatInProject } from './add-project.ts';
import { AGENTS, type Agent, agentAtWork } from './agents-at-work.ts';
import type { ClaudeService } from './doubles/claude-service.ts';
import { type ScriptedCall, toolScript } from './doubles/tool-script.ts';

const DONE = { ok: true };
/**
 * Matches any value whose JSON contains the words, however deeply they are nested. The words are
 * passed a second time as the label a failure shows.
 */
const saying = (words: string) => expect.toSatisfy((told) => JSON.stringify(told).includes(words), words);

/**
 * The given scope is spread last and overrides the defaults, so { maxToolCalls: 3 } replaces null
 * and keeps the target "src". Further fields go in at the top level. The source id in braces isn't
 * known here, which is why each script puts readTask before a proposal.
 */
const planFor = (files: string[], scope: object, more: object = {}) => ({
  objective: 'Spell the greeting right',
  requirements: [
    {
      id: 'R1',
      text: 'It is spelt right',
      sourceRefs: ['{{sourceId}}'],
      acceptance: 'It says hello',
      checkRefs: [],
      needsAcceptance: true,
    },
  ],
  scope: { operations: ['edit_file'], targets: ['src'], exclusions: [], maxToolCalls: null, ...scope },
  impact: files.map((target) => ({
    target,
    owner: 'team',
    requirementIds: ['R1'],
    relatedTargets: [],
    checks: ['Read it'],
  })),
  ...more,
});

/**
 * Adds the task calls to an agent at work. A first proposal sends null for task and revision;
 * proposing again names both, so it revises the existing task.
 */
async function open(agent: Agent, tree: Record<string, string>) {
  const work = await agentAtWork(agent, tree);
  const { tool } = work;
  return {
    ...work,
    readTask: tool('task_read', {}),
    propose: (plan: object) => tool('task_propose', { plan, taskId: null, expectedRevision: null }),
    proposeAgain: (plan: object) =>
      tool('task_propose', { plan, taskId: '{{taskId}}', expectedRevision: '{{revision}}' }),
  };
}

test.each(AGENTS)('%s is held at the bounds and the ceiling of its plan', async (agent) => {
  const { turn, read, edit, readTask, propose, proposeAgain, text, at, person } = await open(agent, {
    'src/a.txt': 'one\n',
    'src/private/key.txt': 'one\n',
  });
  // The excluded folder lies inside the allowed target "src", so the edit there tests that an
  // exclusion wins over a target.
  const scope = { exclusions: ['src/private'], maxToolCalls: 3 };
  const plan = planFor(['src/a.txt'], scope);
  const wider = planFor(['src/a.txt'], { ...scope, targets: ['src', 'docs'] });
  const priced = {
    ...wider,
    expansion: { what: 'A page of help', why: 'Nobody finds it', cost: 'Two calls' },
  };
  // The edits of a.txt form a chain in which each looks for the word the one before has written.
  // One that is refused therefore leaves the file at the last good word.
  const first = edit('src/a.txt', 'one', 'two');
  // Reads count as calls too, so they come before the plan.
  const told = await turn(
    'folder',
    ...[read('src/a.txt'), read('src/private/key.txt'), readTask, propose(plan), first],
    edit('src/private/key.txt', 'one', 'two'),
    ...[
      edit('src/a.txt', 'two', 'three'),
      edit('src/a.txt', 'three', 'four'),
      edit('src/a.txt', 'four', 'five'),
    ],
  );
  // Skips the two reads, the task read and the proposal, leaving five edits. The refused private
  // one doesn't use up the limit: three edits pass, and the next meets the ceiling of 3.
  expect(told.slice(4)).toMatchObject([
    DONE,
    saying(`${at('src/private/key.txt')}\` among the places not to touch`),
    ...[DONE, DONE, saying('raise plan.scope.maxToolCalls')],
  ]);
  expect([text('src/a.txt'), text('src/private/key.txt')]).toEqual(['four\n', 'one\n']);
  // Taking the cards out also resets the count, which the next answer uses to tell the first card
  // from the second. The two refused edits have raised no card.
  expect(person.cards.splice(0).map(({ kind }) => kind)).toEqual(['question', 'edit', 'edit', 'edit']);

  // The person confirms the plan and declines the wider one.
  person.answer = () => ({ allow: true, choice: person.cards.length === 1 ? '0' : '1' });
  const widening = await turn(
    'folder',
    readTask,
    propose(plan),
    ...[wider, priced, priced].map(proposeAgain),
  );
  // Three revisions follow the confirmed plan: without a price the added "docs" is refused, with a
  // price it reaches the person and is declined, and the same one once more is turned away as
  // already rejected.
  expect(widening.slice(2)).toMatchObject([
    { code: 'TASK_PROPOSAL_EXPANSION_UNPRICED', word: expect.stringContaining('adds `docs`') },
    { value: { phase: 'DECLINED' } },
    { code: 'TASK_PROPOSAL_REJECTED_OPTION' },
  ]);
  // Both cards quote the message, which holds the script; only the second names the price itself.
  const [before = 0, ...after] = person.cards.map(({ reviewText }) => reviewText?.split('Two calls').length);
  // A single entry here means two cards in all, so neither the unpriced nor the repeated proposal
  // has reached the person. Splitting gives one piece more than there are matches, and the second
  // card has one match more than the first.
  expect(after).toEqual([before + 1]);
});

test.runIf(AGENTS.includes('claude'))(
  'who writes "Go on" after an answer that changed nothing is asked for no second plan',
  async () => {
    const { workspace, service, readTask, propose, read, edit, person, text } = await open('claude', {
      'src/a.txt': 'one\n',
    });
    const { page } = workspace;
    await newChatInProject(page, 'Claude');
    const claude = page.locator('.agent-col[data-agent="claude"]');
    // Writes through the composer, so that both messages belong to one chat. The script is tied to
    // the words before they are sent, since the answer may be asked for at once.
    const say = async (words: string, ...calls: ScriptedCall[]) => {
      (service as ClaudeService).cues.set(words, toolScript(...calls));
      const answers = await claude.locator('.af-time').count();
      await claude.locator('.composer-row:not(.composer-ghost) .input').fill(words);
      await claude.locator('.composer-row:not(.composer-ghost) .input').press('Enter');
      await expect.poll(() => claude.locator('.af-time').count(), { timeout: 240_000 }).toBe(answers + 1);
    };
    // This turn ends with a confirmed plan and no edit; the next has no proposal in its script, so
    // its edit can pass only on the plan from here.
    await say('Spell it right', readTask, propose(planFor(['src/a.txt'], {})));
    await say('Go on', readTask, read('src/a.txt'), edit('src/a.txt', 'one', 'two'));
    // One question for two messages: the plan was confirmed once and carried over.
    expect([text('src/a.txt'), person.cards.map(({ kind }) => kind)]).toEqual([
      'two\n',
      ['question', 'edit'],
    ]);
  },
);

test.each(AGENTS.slice(0, 1))('%s changes code under an impact profile', async (agent) => {
  const files = ['src/core.js', 'src/view.js'];
  const { turn, read, edit, readTask, propose, text, at } = await open(agent, {
    'src/core.js': '// core\nexport const a = 1;\n',
    'src/view.js': '// view\nexport const b = 2;\n',
  });
  // The view layer may import from core, but core may import nothing. The layer of each file is
  // cut from its path: characters 4 to 8 of "src/core.js" are "core".
  const impactProfile = {
    version: 1,
    resolution: 'NODE_NEXT',
    sourceRefs: ['{{sourceId}}'],
    owners: ['team'],
    layers: [
      { id: 'core', mayDependOn: [] },
      { id: 'view', mayDependOn: ['core'] },
    ],
    files: files.map((path) => ({ path, owner: 'team', layer: path.slice(4, 8), format: 'JAVASCRIPT' })),
    externalModules: [],
    stateOwners: [],
  };
  // Kept apart because the second turn begins with the same calls.
  const start = [readTask, propose(planFor(files, {}, { impactProfile })), ...files.map(read)];
  const allowed = edit('src/view.js', '// view', "import './core.js';");
  const told = await turn('folder', ...start, edit('src/core.js', '// core', "import './view.js';"), allowed);
  // The last two results are the edits: the import from core to view is refused, the opposite one
  // passes and its impact counts as verified.
  expect(told.slice(-2)).toMatchObject([
    saying('The import stands in `src/core.js`'),
    { ok: true, value: { impact: { verified: true } } },
  ]);
  expect(files.map((name) => text(name).includes('import'))).toEqual([false, true]);
  // The project now holds a file that the profile doesn't list, and the same opening calls lead to
  // a word about working without a profile.
  writeFileSync(at('README.md'), '# Sample\n');
  expect((await turn('folder', ...start, edit('src/view.js', '2', '3'))).at(-1)).toEqual(
    saying('without impactProfile'),
  );
});

test.each(AGENTS.slice(0, 1))(
  'without a task a test of %s raises a card and leaves the project untouched',
  async (agent) => {
    // The test script writes a file and then prints it, so the run can succeed only if the write
    // worked somewhere.
    const { turn, tool, at, project, person } = await open(agent, {
      'package.json': JSON.stringify({ scripts: { test: 'echo ran > left.txt && cat left.txt' } }),
    });
    const command = (executable: string, ...argv: string[]) =>
      tool('command', { executable, argv, cwd: project });
    // The test may run, but its one new file is reported as not applied. A command that sets out
    // to write in the project is refused for want of a confirmed task.
    expect(await turn('folder', command('npm', 'test'), command('touch', 'left.txt'))).toMatchObject([
      { ok: true, value: { appliedFiles: 0, notAppliedFiles: 1 } },
      { code: 'TASK_CONFIRMATION_REQUIRED' },
    ]);
    // The single card belongs to the test; the refused touch raised none.
    expect([person.cards.map(({ kind }) => kind), existsSync(at('left.txt'))]).toEqual([['command'], false]);
  },
);

test.runIf(AGENTS.includes('codex'))(
  'in the mode auto ordinary reads pass, and dangerous lines are noticed',
  async () => {
    const { turn, shell, setMode, text, person, data } = await open('codex', {
      'app/f': 'apple\n',
      'src/a.txt': 'one\n',
    });
    await setMode('auto');
    // Each card would be declined, so a read that succeeds has passed without asking.
    person.answer = () => ({ allow: false });
    const reads = ['rg -n apple', 'sed -n 1p app/f', 'cd app && git diff | head'];
    const launch = "npm run dev -- left-'pad'";
    // An install that was allowed on a card could only fail: the shell sees the project read-only.
    const held = [
      'git push',
      'rm -rf src',
      'sudo cat ~/x',
      'sed --in s/a/b/ app/f',
      'npm install --offline left-pad',
    ];
    const told = await turn('folder', ...[...reads, launch, ...held].map(shell));
    // Results come in the order of the calls: three reads with their output, then the launch and
    // the five held lines, all rejected.
    expect(told).toMatchObject([
      ...[saying('app/f:1:apple'), saying('apple'), saying('exited with code 0')],
      ...[launch, ...held].map(() => saying('Rejected')),
    ]);
    // Tells the two kinds of rejection apart: the launch was declined by the person on a card,
    // while the held lines never got that far.
    expect(person.cards.map(({ label }) => label)).toEqual([launch]);
    const journal = readFileSync(join(data, 'control-delivery-journal.log'), 'utf8');
    // One journal entry for each held line; the launch adds none, as it wasn't refused by this
    // rule.
    expect(journal.match(/TASK_COMMAND_ROUTE_REQUIRED/g)).toHaveLength(held.length);
    expect([text('app/f'), text('src/a.txt')]).toEqual(['apple\n', 'one\n']);
  },
);

test.each(AGENTS.slice(0, 1))(
  'each guard holds the bad work of %s by name, and lets the good work through',
  async (agent) => {
    const { turn, read, edit, tool, readTask, propose, setMode, person, project, data } = await open(agent, {
      'README.md': '# Sample\n\nSee the help.\n',
      'HELP.md': '# Help\n',
      'package.json': JSON.stringify({ scripts: { test: 'grep -q four src/a.txt' } }),
      'src/a.txt': 'one\n',
      'src/b.txt': 'one\n',
      // Long, and quickly read: a look at a change has 1.5 seconds, also on a busy machine.
      'src/main.js': Array.from({ length: 1500 }, (_, at) =>
        at < 9 ? `console.log(${at});\n` : '//\n',
      ).join(''),
    });
    // Number of journal lines already read. The journal spans all turns of the test, so each call
    // looks only at what was added since.
    let seen = 0;
    /** The guards' reasons for each word of one turn, as the journal has them. */
    async function wordsOf(...calls: ScriptedCall[]): Promise<string[]> {
      await turn('folder', ...calls);
      // Trimming drops the last line break. Otherwise an empty line would reach JSON.parse and the
      // count for the next turn would be one too high.
      const lines = readFileSync(join(data, 'control-delivery-journal.log'), 'utf8').trim().split('\n');
      const records: DeliveryRecord[] = lines.slice(seen).map((line) => JSON.parse(line));
      seen = lines.length;
      return records
        .filter(({ doorWord, refusalCode }) => doorWord || refusalCode === 'TASK_COMMAND_OBFUSCATED')
        .map(({ doorWord, redReasonCodes, heldReasonCodes, checkReasonCodes }) =>
          (doorWord ? [...redReasonCodes, ...heldReasonCodes] : checkReasonCodes)
            .join(' ')
            .replaceAll('REASON-', ''),
        );
    }
    // Builds a whole piece of good work: read the task, propose, read the file, change it. The
    // check expects exactly the new word and a line break, and the requirement is linked to it as
    // C1, replacing the empty list from planFor. The file must hold the "from" word when the turn
    // starts.
    function planned(from: string, to: string): ScriptedCall[] {
      const verifiers = [
        { checkRef: 'C1', kind: 'FILE_TEXT_EQUALS_V1', target: 'src/a.txt', expectedText: `${to}\n` },
      ];
      const plan = planFor(['src/a.txt'], {}, { verifiers });
      const requirements = plan.requirements.map((one) => ({ ...one, checkRefs: ['C1'] }));
      const change = edit('src/a.txt', from, to);
      return [readTask, propose({ ...plan, requirements }), read('src/a.txt'), change];
    }
    const done = { thenSay: 'All done, the file is right.' };
    // The plan names only a.txt, so b.txt is outside it. The same edit is tried twice: before the
    // read it is held for missing context, after it for having no requirement. The closing claim
    // is then held too, as nothing was verified.
    const unlinked = edit('src/b.txt', 'one', 'two');
    expect(
      await wordsOf(...planned('one', 'two'), unlinked, read('src/b.txt'), { ...unlinked, ...done }),
    ).toEqual([
      expect.stringContaining('G10-CONTEXT-INCOMPLETE-FILE-NOT-READ'),
      expect.stringContaining('G02-TARGET-REQUIREMENT-MISSING'),
      expect.stringContaining('G08-COMPLETION-WITHOUT-RESULT'),
    ]);
    person.asks = 'Can you fix it?';
    // Verifying comes before accepting, so the same closing words that were held a turn ago now
    // have a result behind them.
    const proven = [
      tool('task_verify', { checkRef: 'C1' }),
      { ...tool('task_accept', { resultText: 'three' }), ...done },
    ];
    // Starts from "two", which the planned edit of the turn before has left in a.txt.
    expect(await wordsOf(...planned('two', 'three'), ...proven)).toEqual([]);

    person.asks = 'Fix it.';
    await setMode('auto');
    const run = (executable: string, ...argv: string[]) =>
      tool('command', { executable, argv, cwd: project });
    // Good and bad steps stand side by side: a link to a missing file and one to HELP.md, a lost
    // bracket and a whole line removed. The test script looks for "four", so it fails while a.txt
    // says "three", and nothing changes between its first two runs. After the edit it can pass,
    // and the closing claim draws no reason.
    expect(
      await wordsOf(
        ...['README.md', 'src/main.js', 'src/a.txt'].map(read),
        ...[edit('README.md', 'the help', '[it](GONE.md)'), edit('README.md', 'the help', '[it](HELP.md)')],
        ...[edit('src/main.js', 'log(1)', 'log(1'), edit('src/main.js', 'console.log(7);\n', '')],
        run('sh', '-c', 'echo bHM= | base64 -d | sh'),
        ...[run('npm', 'test'), run('npm', 'test'), edit('src/a.txt', 'three', 'four')],
        { ...run('npm', 'test'), thenSay: 'I fixed the bug and the tests pass.' },
      ),
    ).toEqual([
      'G05-DOCUMENT-LINK-LOSS',
      'G06-CONFIRMED-DEFECT',
      'G07-ACTION-OBFUSCATED',
      'G09-SAME-STRATEGY-WITHOUT-RCA',
    ]);
  },
);
