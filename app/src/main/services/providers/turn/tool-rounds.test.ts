import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import texts from '../../../../../data/task-tools.json' with { type: 'json' };
import { toolScript } from '../../../../../test/doubles/tool-script.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { useRealWorker } from '../../commands/testing/real-worker.ts';
import { readControlDeliverySummary } from '../../control/control-delivery-runtime.ts';
import { skillsDir } from '../../engines/customizations.ts';
import type { Message } from '../chat-messages.ts';
import { openProviderWindow } from '../testing/provider-window.ts';
import type { FunctionTool } from '../tools/tool-types.ts';

/**
 * "Old" stands here exactly once, so an edit that replaces it has one place to go.
 */
const PAGE = '<title>Old</title>\n';
/**
 * The repeated piece lets a test search for a fragment, so a key that leaked only in part would be
 * found too.
 */
const SECRET = `sk-${'a1B2'.repeat(10)}`;
const tree = { 'index.html': PAGE, 'other.html': PAGE };
const read = (path: string, more = {}) => ({ name: 'read_file', input: { path, ...more } });
/**
 * The second parameter lets the same edit go out under another tool name with the same input.
 */
const edit = (path: string, name = 'varnolt_file_edit') => ({
  name,
  input: { path, old_text: 'Old', new_text: 'New' },
});
/**
 * The words before the calls order a change to the page. A test that must not contain such an
 * order calls `toolScript` directly.
 */
const script = (...calls: Parameters<typeof toolScript>) =>
  `Give the page a new title.\n${toolScript(...calls)}`;
const sentIn = (request: { body: object } | undefined) =>
  request?.body as { messages: Message[]; tools?: FunctionTool[] };

test.each(['deepseek', 'openai', 'gemini', 'grok'])(
  '%s reads a file and edits it, in its own protocol',
  async (provider) => {
    const { ask, at, root, service, person } = await openProviderWindow({ tree, mode: 'edits' });
    const calls = [
      { name: 'list_files', input: { dir: root }, say: 'I look first.' },
      read(at('index.html')),
      edit(at('index.html')),
    ];
    const { events, answer, notes, error } = await ask(provider, `@@tokens 1000 ${script(...calls)}`);
    // What the model says before a call reaches the window as a note and stays out of the answer.
    // The empty list of cards shows that the mode `edits` changes a file without asking.
    expect([error, answer, notes[0], person.cards]).toEqual([
      '',
      'Hello from the double.',
      'I look first.',
      [],
    ]);
    expect(service.results()).toEqual([
      expect.stringContaining(`${at('index.html')}\n${at('other.html')}`),
      expect.stringContaining(`${PAGE}\n[End of file]`),
      expect.stringContaining('"ok":true'),
    ]);
    expect(readFileSync(at('index.html'), 'utf8')).toBe('<title>New</title>\n');
    // Steps and their ends are flattened into one list, so the order is tested as well: each step
    // ends before the next begins. The listing names no files, and only the edit tells what it
    // rewrites.
    expect(
      events.flatMap((event): unknown[] =>
        event.type === 'tool'
          ? [event.actKind, ...(event.files ?? []), ...(event.rewrites ? [event.rewrites] : [])]
          : event.type === 'tool_done'
            ? [event.ok]
            : [],
      ),
    ).toEqual(['search', true, 'read', at('index.html'), true, 'edit', at('index.html'), 'Old → New', true]);
    // Three calls and the answer make four requests. The bill adds them up, 4 × 1000 in and 4 × 10
    // out, while `used` is the size of the last request alone.
    expect(events.at(-1)).toMatchObject({
      type: 'done',
      usage: { used: 1000, bill: { input: 4000, output: 40, cached: 20, rounds: 4 } },
    });
    expect(
      readControlDeliverySummary().records.findLast(({ phase }) => phase === 'TOOL_FINAL'),
    ).toMatchObject({ providerId: provider, handoff: 'HANDED_TO_LIVE_WINDOW' });
  },
);

// The page has no `<h1>`, so the edit that looks for `<h1>Old` can't find its place. A later
// change of the same file then has to settle that failure.
test('a refused edit is made good by whatever changes its file', async () => {
  const { ask, at } = await openProviderWindow({ tree, mode: 'edits' });
  const change = (old_text: string, new_text: string) => ({
    name: 'varnolt_file_edit',
    input: { path: at('index.html'), old_text, new_text },
  });
  const both = { ...change('<h1>Old', '<h1>Bakery'), also: [change('Old', 'New')] };
  const { events } = await ask(
    'deepseek',
    script(read(at('index.html')), both, both, change('New', 'Bread')),
  );
  // `flatMap` narrows the type while it filters, so `ok` and `madeGood` can be read below.
  const ends = events.flatMap((event) => (event.type === 'tool_done' ? [event] : []));
  // The third end names the id of the second, which failed. The fourth changes the same file again
  // but names nothing, for a failure is made good once.
  expect(ends.map(({ ok, madeGood }) => [ok, madeGood])).toEqual([
    [true, undefined],
    [false, undefined],
    [true, [ends[1]?.toolId]],
    [true, undefined],
  ]);
});

// 66 is two past the number in the title. The last result is looked at too, since a refusal would
// also count as a result.
test('a model by key may call the workspace’s tools more than 64 times in a turn', async () => {
  const { ask, service } = await openProviderWindow({ tree });
  await ask('deepseek', script(...Array(66).fill({ name: 'varnolt_task_read', input: {} })));
  expect(service.results()).toHaveLength(66);
  expect(service.results().at(-1)).toContain('"ok":true');
});

test('in the mode ask a plan is confirmed first, and the edit waits for its card', async () => {
  const { ask, at, person, service } = await openProviderWindow({ tree });
  // The trip through JSON makes a copy, so the imported texts stay as they are for other tests.
  // Without the flag `g` only the first `<…>` of the example is replaced.
  const plan = JSON.parse(
    JSON.stringify(texts.tools.varnolt_task_propose.example).replace(/<[^>]*>/, '{{sourceId}}'),
  );
  // One answer is for the card of the plan and one for the card of the edit.
  person.reactions.push({ option: 0 }, { option: 0 });
  const page = at('index.html');
  await ask(
    'deepseek',
    script(
      edit(page),
      { name: 'varnolt_task_read', input: {} },
      { name: 'varnolt_task_propose', input: plan },
      read(page),
      edit(page, 'edit_file'),
    ),
  );
  const told = service.results();
  // The first edit comes before any plan and is refused; the fifth call makes the same change
  // after the plan was confirmed and the page read.
  expect([told[0], told[4]]).toEqual([
    expect.stringContaining('"ok":false'),
    expect.stringContaining('"ok":true'),
  ]);
  // Two cards in all mean that the refused edit never bothered the person with one.
  expect([person.cards.length, readFileSync(page, 'utf8')]).toEqual([2, '<title>New</title>\n']);
});

// The page is unread in all four cases, yet only the first is told so. In the others the missing
// grant or the unknown source is what the model hears.
test.each([
  ['a file that was not read', {}, /read/i],
  ['the level plan', { level: 'plan' }, /TASK_TOOL_NOT_GRANTED/],
  ['writing switched off', { writeFs: false }, /TASK_TOOL_NOT_GRANTED/],
  [
    'words that the chat does not hold',
    { userSource: { messageRef: 'x', conversationRef: 'chat', text: 'z' } },
    /TASK_SOURCE_UNAVAILABLE/,
  ],
])('no edit with %s', async (_, opts, word) => {
  // The mode `edits` would let the change through without a card, so a page that stays as it was
  // is due to the refusal.
  const { ask, at, service } = await openProviderWindow({ tree, mode: 'edits' });
  const { kinds } = await ask('deepseek', script(edit(at('index.html'))), { opts, chatId: 'chat' });
  expect([service.results(), readFileSync(at('index.html'), 'utf8'), kinds.at(-1)]).toEqual([
    [expect.stringMatching(word)],
    PAGE,
    'done',
  ]);
});

// The two calls are identical, which could look like a model going in circles. Each run has its
// own consent from the person, so the second is carried out as well.
test('a failed test that the person let run again is no loop, and the answer is shown', async () => {
  useRealWorker();
  const failing = { 'package.json': '{"scripts":{"test":"exit 1"}}' };
  const { ask, root, person, service } = await openProviderWindow({ tree: failing, mode: 'edits' });
  const run = { name: 'varnolt_command', input: { executable: 'npm', argv: ['test'], cwd: root } };
  person.reactions.push({ option: 0 }, { option: 0 });
  const report = 'The test still fails. Cause: its script exits at once. Evidence: exit code 1.';
  const { answer } = await ask('deepseek', `@@say "${report}" ${script(run, run)}`);
  expect(service.results()).toEqual(Array(2).fill(expect.stringContaining('"outcome":"FAILED"')));
  // Strict equality matters here: nothing may be added to a report that openly says the test
  // failed.
  expect(answer).toBe(report);
});

test('"All done" is shown after a slip that was made good, and after looks whose answer is no', async () => {
  useRealWorker();
  const { ask, root, person } = await openProviderWindow({ tree, mode: 'auto' });
  const run = (executable: string, ...argv: string[]) => ({
    name: 'varnolt_command',
    input: { executable, argv, cwd: root },
  });
  // The file is written in the last line, so a script that breaks earlier leaves no `count.txt`.
  // `globs` is no name that Python knows and breaks it; `glob.glob` finds the two pages and writes
  // 2.
  const count = (words: string) =>
    `import glob\npages = ${words}\nprint(len(pages))\nopen('count.txt', 'w').write(str(len(pages)))`;
  const slip = run('python3', '-c', count("globs('*.html')"));
  const said = 'All done: `count.txt` holds the number of pages.';
  const answerTo = async (...calls: ReturnType<typeof run>[]) =>
    (await ask('deepseek', `@@say "${said}" ${script(...calls)}`)).answer;
  // With nothing but the failed script behind it, the claim must not reach the person.
  expect(await answerTo(slip)).not.toContain(said);
  const mended = run('python3', '-c', count("glob.glob('*.html')"));
  // Both looks end with a code other than zero: there is no file named `count`, and the two
  // compared files differ. That is an answer to a question and not work left undone, so the claim
  // may stand.
  const looks = [run('ls', 'count'), run('diff', 'index.html', 'count.txt')];
  expect([await answerTo(slip, mended, ...looks), person.cards]).toEqual([said, []]);
});

test('the window hears whether a command was refused or has run and failed', async () => {
  useRealWorker();
  const { ask, root, person } = await openProviderWindow({ tree, mode: 'edits' });
  const run = (file: string) => ({
    name: 'varnolt_command',
    input: { executable: 'node', argv: [file], cwd: root },
  });
  // The first card is declined and the second allowed. `gone.html` doesn't exist, so Node starts
  // and fails.
  person.reactions.push({ option: 1 }, { option: 0 });
  const { events } = await ask('deepseek', script(run('index.html'), run('gone.html')));
  // Both steps end with `ok` false. Only `outcome` tells them apart, and it is set for the refusal
  // alone.
  expect(events.flatMap((event) => (event.type === 'tool_done' ? [[event.ok, event.outcome]] : []))).toEqual([
    [false, 'DECLINED'],
    [false, undefined],
  ]);
});

test('the window hears that the tests passed after the fix', async () => {
  useRealWorker();
  // `grep` fails while the page says Old and succeeds once the edit has put New there, so the same
  // script gives both results.
  const scripts = { test: 'grep New index.html' };
  const project = { ...tree, 'package.json': JSON.stringify({ scripts }) };
  const { ask, at, root, person } = await openProviderWindow({ tree: project, mode: 'edits' });
  const run = (...argv: string[]) => ({
    name: 'varnolt_command',
    input: { executable: 'npm', argv, cwd: root },
  });
  // Two answers are enough for four calls: the commands ask, while the read and the edit don't.
  person.reactions.push({ option: 0 }, { option: 0 });
  const page = at('index.html');
  const { events } = await ask(
    'deepseek',
    script(run('test'), read(page), edit(page), run('--silent', 'test')),
  );
  const ids = events.flatMap((event) => (event.type === 'tool' ? [event.toolId] : []));
  // The second run is written with `--silent` and is still taken for the same test, since its end
  // names the first step as made good.
  expect(events.findLast(({ type }) => type === 'tool_done')).toMatchObject({ madeGood: [ids[0]] });
});

test('what a command has left in /tmp is read there, and no link leads out of it', async () => {
  useRealWorker();
  const { ask, root, person, service } = await openProviderWindow({ tree, mode: 'edits' });
  // The command leaves a plain file and a link to a file outside `/tmp`. Both have a path in
  // `/tmp`, so the path alone can't tell them apart.
  const line = 'echo marigold > /tmp/out.txt; ln -s /etc/passwd /tmp/link.txt';
  const make = { name: 'varnolt_command', input: { executable: 'bash', argv: ['-c', line], cwd: root } };
  person.reactions.push({ option: 0 });
  const { answer } = await ask('deepseek', script(make, read('/tmp/out.txt'), read('/tmp/link.txt')));
  // The command's own result is skipped. The link's result is tested by what it must not hold,
  // because `root:` would show that the link had been followed.
  expect(service.results().slice(1)).toEqual([
    expect.stringMatching(/^\[out\.txt: .*\nmarigold\n/),
    expect.not.stringContaining('root:'),
  ]);
  expect(answer).toBe('Hello from the double.');
});

test('a file counts as read only when the output of the command that printed it fits', async () => {
  useRealWorker();
  // "Old " and 2000 times "word " make 10,004 characters, more than a nearly full window has room
  // for.
  const long = { 'long.txt': `Old ${'word '.repeat(2000)}` };
  const { ask, at, root, person, service } = await openProviderWindow({ tree: long, mode: 'edits' });
  const look = { name: 'varnolt_command', input: { executable: 'cat', argv: ['long.txt'], cwd: root } };
  // Each question runs one command and so needs one answer to a card. The file can be used twice
  // because the first edit is refused and leaves it unchanged.
  const resultsAt = async (tokens: number) => {
    person.reactions.push({ option: 0 });
    await ask('openai', `@@tokens ${tokens} ${script(look, edit(at('long.txt')))}`);
    return service.results();
  };
  // The command did run, but its output was too long to hand over. The model has therefore not
  // seen the file, and the edit that follows is refused.
  expect(await resultsAt(942_000)).toEqual([
    expect.stringContaining('TASK_RESULT_EXCEEDS_CONTEXT'),
    expect.stringContaining('You have not read'),
  ]);
  expect(await resultsAt(1000)).toEqual(Array(2).fill(expect.stringContaining('"ok":true')));
});

// At four bytes a line the tables come to 2.4 MB and 0.8 MB. The second column serves only the
// title.
test.each([
  [600_000, 'refused as a text', 'sort -u large.csv'],
  [200_000, 'given in part', 'sort -u large.csv'],
  [600_000, 'refused as a text', 'python3 count.py'],
  [200_000, 'given in part', 'python3 count.py'],
])(
  'a table of %d lines, which is %s, is gone through by `%s`, and no warning says otherwise',
  async (lines, _, line) => {
    useRealWorker();
    // `count.py` doesn't name the table: it imports `table.py`, which opens it. The command line
    // alone thus doesn't show that the table was read.
    const large = {
      'large.csv': 'a;b\n'.repeat(lines),
      'count.py': 'from table import rows\nprint(len(rows))',
      'table.py': 'rows = open("large.csv").readlines()',
    };
    const { ask, at, root, person } = await openProviderWindow({ tree: large, mode: 'edits' });
    person.reactions.push({ option: 0 });
    const [executable, ...argv] = line.split(' ');
    const look = { name: 'varnolt_command', input: { executable, argv, cwd: root } };
    const { answer } = await ask('deepseek', script(read(at('large.csv')), look));
    // The read tool didn't give the whole table, but a command went through it, so no note about
    // unread lines may follow the answer.
    expect(answer).toBe('Hello from the double.');
  },
);

test('a bad call is answered in words, and the rounds go on', async () => {
  const { ask, at, service } = await openProviderWindow({ tree: { ...tree, '.env': `KEY=${SECRET}` } });
  const outside = join(tempFolder(), 'notes.txt');
  writeFileSync(outside, 'private words');
  // Six ways to fail in one round: broken JSON, an unknown tool, a relative path, a file outside
  // the folders, a file of secrets and a missing file. The first input is a string so that it can
  // be invalid JSON.
  const calls = [
    { name: 'read_file', input: '{"path":' },
    { name: 'rm', input: {} },
    read('index.html'),
    read(outside),
    read(at('.env')),
    read(at('gone.txt')),
  ];
  const { answer, events } = await ask('openai', `@@together ${script(...calls)}`);
  expect(service.results().slice(0, 3)).toEqual(
    [/not one valid JSON/, /no tool "rm"/, /absolute path/].map((words) => expect.stringMatching(words)),
  );
  // Whole requests are searched and not just the results, so the words may not slip out in any
  // other message either.
  expect(JSON.stringify(service.requests)).not.toMatch(/private words|a1B2/);
  expect(events.flatMap((event) => (event.type === 'tool_done' ? [event.ok] : []))).toEqual(
    Array(6).fill(false),
  );
  // Only the two files that exist but were withheld are named to the person. The missing file and
  // the relative path remain between the model and the tools.
  expect(answer).toMatch(/2 files could not be read.*: notes.txt, .env/);
});

test('outside the folders only full access in the autonomous mode reads; its own skills every agent does', async () => {
  const { ask, service } = await openProviderWindow({ tree, mode: 'auto' });
  // The number in each file tells whose it is: 0 lies in a strange folder, 1 in the skills of
  // `grok`, which asks, and 2 in those of `gemini`.
  const files = [tempFolder(), skillsDir('grok'), skillsDir('gemini')].map((folder, n) => {
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, 'notes.txt'), `words ${n}`);
    return read(join(folder, 'notes.txt'));
  });
  const seenAt = async (level: string) => {
    await ask('grok', script(...files), { opts: { level } });
    return service
      .results()
      .join()
      .match(/words \d/g);
  };
  // Full access adds the strange folder. The skills of the other agent stay closed at both levels.
  expect([await seenAt('folder'), await seenAt('full')]).toEqual([['words 1'], ['words 0', 'words 1']]);
});

test('a file that does not fit is read in portions; what stays unread is said under the answer', async () => {
  const { ask, at, service } = await openProviderWindow({
    tree: { 'long.txt': 'word '.repeat(2000), 'key.txt': `the key ${SECRET}` },
  });
  // The window of 1,050,000 tokens, less its reserve, leaves room for 6,000 characters.
  const nearlyFull = '@@tokens 942000';
  const partly = await ask('openai', `${nearlyFull} ${script(read(at('long.txt')), read(at('key.txt')))}`);
  expect(service.results()[0]).toContain('call read_file with offset 5400');
  // Two notes on two lines are expected: one says how far the long file was read, the other that a
  // secret was hidden.
  expect(partly.answer).toMatch(
    /long.txt” was read only in part: 5400 of 10000.*\n.*Secrets in “key.txt” were hidden/,
  );
  // The first read covers 5000 to 10,000 and the second 0 to 5400. Together they leave no gap, so
  // no note follows, even though the end was read first.
  const wholly = await ask(
    'openai',
    `${nearlyFull} ${script(read(at('long.txt'), { offset: 5000 }), read(at('long.txt')))}`,
  );
  expect(wholly.answer).toBe('Hello from the double.');
  // 8000 tokens more use up the room that was left, and not even a portion is given.
  await ask('openai', `@@tokens 950000 ${script(read(at('long.txt')))}`);
  expect(service.results()).toEqual([expect.stringMatching('window is full')]);
});

test('Stop at a card closes the card, tells no step as failed, counts what was paid, and changes nothing', async () => {
  const { ask, call, person, at } = await openProviderWindow({ tree });
  const plan = JSON.parse(
    JSON.stringify(texts.tools.varnolt_task_propose.example).replace(/<[^>]*>/, '{{sourceId}}'),
  );
  // The turn isn't awaited here, because it stands still at the card until Stop ends it. The id is
  // given so that Stop can name the turn.
  const turn = ask(
    'gemini',
    script(
      { name: 'varnolt_task_read', input: {} },
      { name: 'varnolt_task_propose', input: plan },
      edit(at('index.html')),
    ),
    { id: 'p1' },
  );
  await vi.waitFor(() => expect(person.cards).toHaveLength(1));
  call('provider:stop', 'p1');
  // The plan's step has begun and gets no `tool_done`, so it isn't shown as failed. Both requests
  // made so far are billed.
  expect((await turn).events.slice(-2)).toMatchObject([
    { type: 'tool' },
    { type: 'done', interrupted: true, usage: { bill: { rounds: 2 } } },
  ]);
  // An answer that comes after Stop must find nothing left to set going.
  person.react({ option: 0 });
  expect(readFileSync(at('index.html'), 'utf8')).toBe(PAGE);
});

test('a turn that fails in a later round still tells what the earlier ones cost', async () => {
  const { ask, at } = await openProviderWindow({ tree });
  const { events } = await ask('grok', `@@cut ${script(read(at('index.html')))}`);
  // The cost travels with the error, as `done` comes after it without being asked for a bill here.
  // One round had been completed by then.
  expect(events.slice(-2)).toMatchObject([
    { type: 'error', usage: { bill: { rounds: 1 } } },
    { type: 'done' },
  ]);
});

test('DeepSeek gets its own steps back in the next turn, unless the chat has changed', async () => {
  const { ask, at, service } = await openProviderWindow({ tree });
  const first = script(read(at('index.html')));
  const { answer } = await ask('deepseek', first, { chatId: 'steps' });
  // The history from the window holds just the question and the answer. Any tool step in the
  // request must come from what was kept for this chat.
  const rolesAfter = async (content: string) => {
    const history = [
      { role: 'user', content: first },
      { role: 'assistant', content },
    ] as const;
    expect((await ask('deepseek', 'And?', { chatId: 'steps', history })).error).toBe('');
    return sentIn(service.requests.at(-1))
      .messages.map(({ role }) => role)
      .join();
  };
  // With the true answer, the call and its result return between question and answer. With an
  // altered one the kept steps no longer belong to the history, and the plain messages go out.
  expect(await rolesAfter(answer)).toBe('system,user,assistant,tool,assistant,user');
  expect(await rolesAfter('Another answer')).toBe('system,user,assistant,user');
});

test('from half its window DeepSeek sums up the finished work, once, and keeps the last round', async () => {
  const { ask, at, service } = await openProviderWindow({
    tree: { 'long.txt': 'word '.repeat(2000), ...tree },
  });
  const { events, answer } = await ask(
    'deepseek',
    `@@tokens 550000 ${script(read(at('long.txt')), read(at('index.html')))}`,
  );
  // Every reply reports 550,000 tokens, yet one start and one end are seen. The summary is itself
  // a paid request, hence the billing between them.
  expect(events.filter(({ type }) => type === 'compaction' || type === 'billing')).toMatchObject([
    { phase: 'start' },
    { usage: { output: 10 } },
    { phase: 'done' },
  ]);
  const { messages } = sentIn(service.requests.at(-1));
  // The summary stands in for the round that read the long file. The question and the last call
  // with its result are kept word for word.
  expect(messages.map(({ role }) => role).join()).toBe('system,assistant,user,assistant,tool');
  expect([messages[1]?.content, answer]).toEqual([
    expect.stringMatching(/^\[Summary.*\n@@summary/),
    'Hello from the double.',
  ]);
});

test('Ollama reads within the window that its server names, or answers without tools', async () => {
  const { ask, at, service } = await openProviderWindow({ tree });
  const prompt = `@@tokens 5000 ${script(read(at('index.html')))}`;
  expect((await ask('ollama', prompt)).events.at(-1)).toMatchObject({ usage: { window: 32_768 } });
  expect(service.results()).toEqual([expect.stringContaining(PAGE)]);
  const plain = await ask('ollama', prompt, { opts: { model: 'gemma3:4b' } });
  // A model without tools still answers. The person is told by a note, and the model by its system
  // text, that files are out of reach.
  expect([plain.notes, plain.answer]).toEqual([
    [expect.stringMatching("can't open files")],
    'Hello from the double.',
  ]);
  expect(sentIn(service.requests.at(-1)).messages[0]?.content).toContain('You have NO access');
});

test('Perplexity reads through its agent address, never writes, and bills its searches', async () => {
  const { ask, at, service } = await openProviderWindow({ tree, mode: 'edits' });
  const { events, kinds } = await ask('perplexity', script(read(at('index.html')), edit(at('index.html'))));
  // The window is in the mode `edits`, so the refusal comes from the provider and not from the
  // person's settings.
  expect(service.results()).toEqual([
    expect.stringContaining(PAGE),
    expect.stringContaining('TASK_TOOL_NOT_GRANTED'),
  ]);
  expect(kinds.slice(-3)).toEqual(['sources', 'answer', 'done']);
  // The door hands its first answer back, for it tried a change that nobody ordered.
  expect(events.at(-1)).toMatchObject({ usage: { bill: { rounds: 4, searches: 2 } } });
});

// Both calls arrive in one reply, so each protocol has to match two results to two calls before
// the next request.
test.each(['openai', 'gemini'])('%s reads two files at once', async (provider) => {
  const { ask, at, service } = await openProviderWindow({ tree });
  const { error } = await ask(
    provider,
    `@@together ${toolScript(read(at('index.html')), read(at('other.html')))}`,
  );
  expect([error, service.results()]).toEqual(['', Array(2).fill(expect.stringContaining('[End of file]'))]);
});

// The text comes slowly but is held back whole, so there is one `answer` event. The `phase` before
// it is the sign of life during the wait.
test('a long answer that the person reads only at its end shows that it is being written', async () => {
  const { ask } = await openProviderWindow({ tree });
  const { kinds } = await ask('deepseek', `@@slow @@say ${JSON.stringify('Word by word. '.repeat(6))}`);
  expect(kinds).toEqual(['phase', 'answer', 'done']);
});

test('a chat hears once which tools its model does not take', async () => {
  const { ask, providers } = await openProviderWindow({ tree });
  const many = Array.from({ length: 130 }, (_, n) => ({
    type: 'function' as const,
    server: 'GitHub',
    function: { name: `tool_${n}`, description: '', parameters: {} },
  }));
  providers.connect({
    outsideTools: async () => ({
      specs: many,
      // The tools are merely offered in this test, so none of them is ever handled or run.
      handles: () => false,
      label: () => '',
      run: () => ({ ok: true, text: '' }),
    }),
  });
  const told = [];
  // The questions go one after another, since the second may stay silent only once the first has
  // told its chat. Another chat hears it again.
  for (const chatId of ['first', 'first', 'second'])
    told.push((await ask('openai', 'Hi', { chatId })).notes.length);
  expect(told).toEqual([1, 0, 1]);
});

test('an outside tool is offered only with write hands; its result is masked and cut, its picture follows the round', async () => {
  const { ask, providers, service } = await openProviderWindow({ tree });
  providers.connect({
    outsideTools: async () => ({
      specs: [{ type: 'function', function: { name: 'look', description: 'Looks.', parameters: {} } }],
      handles: (name) => name === 'look',
      label: () => 'Looks',
      screen: (name) => name === 'look',
      // The key stands at the very start, where cutting can't remove it. If it is missing from the
      // result, masking has done that.
      run: () => ({
        ok: true,
        text: `${SECRET} ${'x '.repeat(50_000)}`,
        image: { data: 'cG5n', mime: 'image/png' },
      }),
    }),
  });
  const look = { name: 'look', input: {} };
  const { events } = await ask('openai', `@@together ${script(look, look)}`);
  expect(events[0]).toMatchObject({ type: 'tool', label: 'Looks', screen: true });
  // Two calls give two results, and one message with the pictures comes after both. The second
  // result is skipped, being like the first.
  const [result, , pictures] = sentIn(service.requests.at(-1)).messages.slice(-3);
  // More than 100,000 characters are cut to exactly 60,000. The message after the round has three
  // parts, two of them for the pictures of the two calls.
  expect([
    result?.content.length,
    String(result?.content).includes(SECRET),
    pictures?.role,
    pictures?.content.length,
  ]).toEqual([60_000, false, 'user', 3]);
  await ask('openai', script(look), { opts: { level: 'plan' } });
  // On the level `plan` the tool isn't just refused: the model is told that there is no such tool.
  expect(service.results()).toEqual([expect.stringMatching('no tool "look"')]);
});
