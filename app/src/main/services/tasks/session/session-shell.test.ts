// What the agent's own shell refuses works at the first try where the word sends it.
import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { beforeAll, expect, test } from 'vitest';
import { isThere } from '../../../../../test/needed-program.ts';
import type { PermMode } from '../../../../shared/channels/access.ts';
import { useRealWorker } from '../../commands/testing/real-worker.ts';
import { prepareStepPermission } from '../../doors/control-action-throat.ts';
import { taskReaders } from '../../engines/turn-task.ts';
import { createTurnSteps } from '../../evidence/turn/turn-steps.ts';
import { pdfWith } from '../../files/testing/documents.ts';
import { openChat, PAGE } from '../testing/turn.ts';

const YES = { option: 0 };
/**
 * Picks the program and its flag out of the refusal's own words, so the tests call exactly what
 * the agent was told to call. If the wording doesn't match, both stay undefined and the call that
 * follows cannot give the expected answer.
 */
const NAMED_CALL = /varnolt_command.*executable "([^"]+)", argv \["([^"]+)", this line\]/;
const FILES = {
  'package.json': JSON.stringify({
    scripts: { test: 'node --test', build: 'cp *.html /tmp' },
  }),
  'page.test.js': "require('node:test')('a page', () => {});\n",
};

const has = (program: string) => isThere(program, spawnSync('which', [program]).status === 0);

beforeAll(useRealWorker);

/**
 * Opens a chat on a small project and starts a turn with command tools. One yes is already waiting
 * for the first card, and index.html is noted as read, so an edit of it has a reading to rest on.
 */
function openShell(mode: PermMode, message?: string) {
  const chat = openChat(mode);
  for (const [name, text] of Object.entries(FILES)) writeFileSync(chat.at(name), text);
  const turn = chat.startTurn(message, { commandTools: true });
  chat.person.reactions.push(YES);
  turn.readMap.noteReadOutput(chat.at('index.html'), PAGE);
  return {
    ...chat,
    ...turn,
    /** The word of the door, before any card. */
    async wordFor(command: string) {
      // The task of the message has to exist before the readers below are built on the same tools.
      await turn.tools.ensureMessageTask();
      const check = prepareStepPermission({
        ...{ providerId: 'claude', requestId: command, callName: 'Bash', command },
        ...{ callArgs: JSON.stringify({ command }), steps: createTurnSteps(), readMap: turn.readMap },
        ...taskReaders(turn.tools, 'COMMAND', { name: 'Bash', input: { command } }),
        executionContext: { cwd: chat.root },
      });
      // An empty string means that the door held nothing back before a card. Tests compare with ''
      // to say that the shell may run the line itself.
      return check.holdBeforeCard?.() ?? '';
    },
  };
}

// Each line is first put to the door, then run through the call that the door names. The second
// column is a part of the expected output, not the whole of it.
test.each([
  ['CI=1 timeout 60 npm test 2>&1 | tail -8', 'pass 1'],
  ['npm run -s build && ls /tmp/*.html', '/tmp/index.html\n/tmp/other.html'],
  ['grep -l title *.html | while read f; do sed -n 1p "$f"; done', PAGE + PAGE],
  [`python3 -c "print(open('index.html').read())"`, PAGE],
  ['page=$(ls | head -1); awk 1 "$page"', PAGE],
  ['[ -n "$(ls)" ] && (cd . && ls *.json)', 'package.json'],
  ["cat > /tmp/notes.txt <<'EOF'\nRun `make` first.\nEOF\ncat /tmp/notes.txt", 'Run `make` first.'],
  ["sed -i 's/Old/New/' index.html && cat index.html", 'New'],
])('%j', async (line, output) => {
  const { wordFor, call, root } = openShell('edits');
  const [, executable, flag] = NAMED_CALL.exec(await wordFor(line)) ?? [];
  const answer = await call('command', { executable, argv: [flag, line], cwd: root });
  expect(answer).toMatchObject({
    outcome: 'SUCCEEDED',
    value: { stdout: expect.stringContaining(output) },
  });
});

test('an agent without a shell looks around by the command, without a card or a plan', async () => {
  const { call, root, at, person } = openShell('ask');
  writeFileSync(at('.env'), 'KEY=1');
  const run = (line: string) => call('command', { executable: 'bash', argv: ['-c', line], cwd: root });
  expect(await run('for f in $(ls *.html); do wc -l $f; done')).toMatchObject({
    outcome: 'SUCCEEDED',
    value: { stdout: '1 index.html\n1 other.html\n' },
  });
  // Writing into the project is refused with a code, and the empty list of cards below shows that
  // the person wasn't even asked.
  expect(await run('wc -l *.html > lines.txt')).toMatchObject({ code: 'TASK_CONFIRMATION_REQUIRED' });
  expect(person.cards).toEqual([]);
  // No yes would open this one.
  expect(await run("grep '^KEY' .env")).toMatchObject({ value: { closedFiles: ['.env'] } });
  expect(person.cards).toEqual([]);
  // One of its kind in an archive lies open.
  writeFileSync(at('site.pem'), 'KEY');
  // The archive is packed by the test itself, outside the command, and the key is then deleted.
  // From here on its text can be reached through old.tar alone.
  spawnSync('tar', ['-cf', 'old.tar', 'site.pem', 'index.html'], { cwd: root });
  rmSync(at('site.pem'));
  person.reactions.push(YES);
  await run('tar -xOf old.tar site.pem');
  expect(person.cards.map(({ kind }) => kind)).toEqual(['command']);
  // Another member of the same archive prints without a question: the number of cards stays at 1.
  expect(await run('tar -xOf old.tar index.html')).toMatchObject({ value: { stdout: PAGE } });
  expect(person.cards).toHaveLength(1);
});

test('in the autonomous mode too, a secret is printed only after the yes of the person', async () => {
  const { call, root, at, person } = openShell('auto');
  // Git shows a file that it tracks, and so the command's cage leaves it open.
  for (const name of ['.env', 'site.pem']) writeFileSync(at(name), 'KEY');
  for (const args of [
    ['git', 'init', '-q'],
    ['git', 'add', '.env'],
    ['tar', '-cf', 'old.tar', 'site.pem', 'index.html'],
  ])
    spawnSync(args[0] ?? '', args.slice(1), { cwd: root });
  rmSync(at('site.pem'));
  // Drops the yes that openShell left waiting. Otherwise it would answer the first secret, and
  // each later reaction would be one line behind.
  person.reactions.length = 0;
  const run = (line: string) => call('command', { executable: 'bash', argv: ['-c', line], cwd: root });
  mkdirSync(at('docs'), { recursive: true });
  // The target is relative to docs, so a harmless name leads to the .env in the root. Lines that
  // read docs/notes.txt test whether the link is followed.
  symlinkSync('../.env', at('docs/notes.txt'));
  const secrets = [
    ...[
      'cat .e*',
      "tar --wildcards -xOf old.tar 'site.p*'",
      'cat docs/n*',
      `cat ${at('docs/notes.txt')}`,
      'cd docs && cat ../.e*',
      'cat {.env,index.html}',
    ],
    // They don't count as reading, and print it all the same.
    ...[
      'base64 docs/notes.txt',
      'dd if=.env',
      'f=.env; less $f',
      "bash -c 'rev .e*'",
      'cp .env a.txt && cat a.txt',
    ],
    ...[`python3 -c "print(open('.env').read())"`, "python3 - <<'E'\nprint(open('.env').read())\nE"],
  ];
  for (const line of secrets) {
    // The second option is the answer to the one card that each line must raise. The count is the
    // line's index plus one, so a missing or an extra card fails at the line that caused it. The
    // lines must differ from each other, because indexOf finds the first match.
    person.reactions.push({ option: 1 });
    expect(JSON.stringify(await run(line)), line).not.toContain('KEY');
    expect(person.cards, line).toHaveLength(secrets.indexOf(line) + 1);
  }
  // Listing the name of a secret, or unpacking something else beside it, prints none of its text
  // and needs no card.
  expect(await run('ls .e* && tar -xOf old.tar index.html && cat index.h*')).toMatchObject({
    value: { stdout: `.env\n${PAGE}${PAGE}` },
  });
  // A search finds nothing in it, and git sees no change.
  expect(await run('grep -rhI KEY .; git diff; echo end')).toMatchObject({ value: { stdout: 'end\n' } });
  expect(await run("tar --exclude=.git --exclude='.env' -cf new.tar . && tar -tf new.tar")).toMatchObject({
    value: { stdout: expect.stringContaining('./index.html') },
  });
  // The command's cage hides what git doesn't track.
  writeFileSync(at('site.pem'), 'KEY');
  for (const line of ['find docs | xargs ls', 'grep -R title .', 'file .e*; true'])
    expect((await run(line)).ok, line).toBe(true);
  // Here site.pem is untracked, so its text stays hidden without a question, while the rest of the
  // line may go on. The total below is therefore still the 13 cards of the list above.
  for (const line of ['cat index.h* *.pem; true', "dd if=site.pem; python3 -c 'print(2 * 3)'"])
    expect(JSON.stringify(await run(line))).not.toContain('KEY');
  expect(person.cards).toHaveLength(secrets.length);
});

test.runIf(has('pdftoppm'))(
  "a scan's pages are shown there without a plan or a card, and nothing else is made",
  async () => {
    const { wordFor, call, root, at, person } = openShell('ask');
    writeFileSync(at('scan.pdf'), await pdfWith('Paid'));
    const line = 'pdftoppm -r 30 -png scan.pdf /tmp/page && ls /tmp/page*';
    const [, executable, flag] = NAMED_CALL.exec(await wordFor(line)) ?? [];
    const run = (text: string) => call('command', { executable, argv: [flag, text], cwd: root });
    // The page number in the file name is matched loosely, with or without a dash and with any
    // number of digits.
    expect(await run(line)).toMatchObject({
      value: { stdout: expect.stringMatching(/^\/tmp\/page-?\d*\.png/) },
    });
    expect(person.cards).toEqual([]);
    // The same program with a target inside the project applies no files and does raise a card.
    expect(await run('pdftoppm -png scan.pdf page')).toMatchObject({ value: { appliedFiles: 0 } });
    expect(person.cards).toHaveLength(1);
  },
);

test('a read of which the project could make more runs there alone, where it reaches nobody', async () => {
  const { wordFor, call, root, at, person } = openShell('ask');
  const git = (...args: string[]) => spawnSync('git', args, { cwd: root });
  git('init', '-q');
  writeFileSync(at('a.txt'), 'touch /tmp/ran\n');
  git('add', 'a.txt');
  // Changed after it was added to the index, so git diff has a difference to show.
  writeFileSync(at('a.txt'), 'touch /tmp/ran; echo one\n');
  const lines = [
    'sed -n 1p *.txt',
    'for f in *; do rg -c one "$f"; done',
    'git diff',
    'cd . && git -C . status',
  ];
  // In the plain project the shell may run all four lines itself. The same lines are sent
  // elsewhere once the traps below are laid, so it is the content of the folder that makes the
  // difference.
  for (const line of lines) expect(await wordFor(line), line).toBe('');

  // A name that becomes an option, and a setting that came with the folder.
  writeFileSync(at('--expression=1e touch ran.txt'), '');
  // With this setting git diff would start the named program instead of printing the difference
  // itself.
  git('config', 'diff.external', 'touch');
  for (const line of lines) {
    const [, executable, flag] = NAMED_CALL.exec(await wordFor(line)) ?? [];
    const answer = await call('command', { executable, argv: [flag, line], cwd: root });
    // Any exit code will do, since the odd file name can make a program fail. What counts is that
    // the line ran and left no trace.
    expect(answer, line).toMatchObject({ value: { exitCode: expect.any(Number) } });
  }
  // This line has no pattern that could pick up the odd file name and doesn't call git, so it
  // stays with the shell.
  expect(await wordFor('cat a.txt')).toBe('');
  // The file name ends in .txt, so the pattern hands it to sed as an option, and GNU sed would run
  // the touch in it. A file ran.txt in the project would show that this had an effect there.
  expect(existsSync(at('ran.txt'))).toBe(false);
  expect(person.cards).toEqual([]);
});

test.each([
  ['npm test', ['edit_file', 'command']],
  ['node -p 1', ['edit_file']],
] as const)(
  'what the person let run before the plan runs after it, too, without another card: %s',
  async (line, operations) => {
    const { call, propose, person, root } = openShell('ask');
    const run = () => call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
    expect(await run()).toMatchObject({ ok: true });
    // Together with the yes from openShell there are more answers than needed, so a surplus card
    // would be accepted and show up in the count: one for the first run, one for the plan, none
    // for the second run.
    person.reactions.push(YES, YES);
    expect(await propose(({ scope }) => ({ scope: { ...scope, operations } }))).toMatchObject({ ok: true });
    expect(await run()).toMatchObject({ ok: true });
    expect(person.cards).toHaveLength(2);
  },
);

/**
 * Quoted fields hold a comma, a line break and a thousands separator, so splitting by lines and
 * commas would give wrong rows. For Ashford the sum is 1250.00 + 50.00 = 1300.0, and the 80.00 of
 * the other supplier stays out.
 */
const TABLE = `Supplier,Item,Amount
Ashford,"Flour, white","1,250.00"
"Miller, Sons","Sugar
brown",80.00
Ashford,Boxes,50.00
`;
/**
 * The thousands comma must go before float, which raises an error on '1,250.00'. The empty newline
 * setting leaves line breaks inside quotes to the csv reader.
 */
const SUM = `import csv
rows = csv.DictReader(open('costs.csv', newline=''))
total = sum(float(r['Amount'].replace(',', '')) for r in rows if r['Supplier'] == 'Ashford')
print(total)`;

test.runIf(has('python3')).each([
  ['ask', 1],
  ['edits', 1],
  ['auto', 0],
] as const)('in the mode %s any script answers a question there, after %i cards', async (mode, cards) => {
  const { wordFor, call, root, at, person } = openShell(mode, 'What did Ashford cost us?');
  writeFileSync(at('costs.csv'), TABLE);
  writeFileSync(at('report.py'), `${SUM}\nprint(total, file=open('report.txt', 'w'))`);
  // The order matters: the fourth line writes /tmp/sum.py and the fifth runs it, so what lies in
  // /tmp has to last from one call to the next.
  for (const line of [
    'CI=1 npm test | tail; echo 1300.0',
    `python3 -c "${SUM}"`,
    `python3 - <<'EOF'\n${SUM}\nEOF`,
    `cat > /tmp/sum.py <<'EOF'\n${SUM}\nEOF`,
    'python3 /tmp/sum.py',
    'python3 report.py',
  ]) {
    const [, executable, flag] = NAMED_CALL.exec(await wordFor(line)) ?? [];
    const answer = await call('command', { executable, argv: [flag, line], cwd: root });
    const stdout = line.startsWith('cat') ? '' : expect.stringMatching(/1300\.0\n$/);
    expect(answer, line).toMatchObject({ ok: true, value: { stdout } });
    // The report script prints the sum and also writes a file into the project. The answer names
    // that file as left as it was, and the check after the loop finds that it doesn't exist.
    if (line.includes('report')) expect(answer.word).toContain('as it was: report.txt');
  }
  expect(existsSync(at('report.txt'))).toBe(false);
  // The number is for all six lines together, so in the modes ask and edits one yes covers the
  // whole series.
  expect(person.cards).toHaveLength(cards);
});
