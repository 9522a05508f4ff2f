/*
 * Plays an agent's turns on throwaway projects and checks what is reported at the answer and which
 * marks the tree is sent. A change is noted first and written second; landed changes come back
 * through `noteLanded`, and `answer` closes the turn by taking its record. Marks leave in a queued
 * microtask and some checks wait for the disk or the model, so these are polled, while the looks
 * are compared directly. The language model is a loopback server with scripted replies.
 */
import { rmSync } from 'node:fs';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { serve } from '../../../../../test/loopback-service.ts';
import type { PublishedMark } from '../../../../shared/channels/tree-marks.ts';
import * as guards from '../../control/control-guards.ts';
import { documentEditFacts } from '../changes/document-home-facts.ts';
import { ask, chosenJudge, readJudgeJournal } from './judge-questions.ts';
import { configureSnapshot, configureTreeMarks, relOfPath } from './project-snapshot.ts';
import { enabledProject, longFunction } from './testing/enabled-project.ts';
import type { Tree } from './testing/project-folder.ts';
import { noteLanded, noteTurnChange, turnLooks, turnsHolding } from './turn-changes.ts';

/**
 * The sender passes the whole list each time, so the last call replaces the earlier ones. The
 * variable outlives a test, and may still hold marks of an earlier project.
 */
let sent: readonly PublishedMark[] = [];
const choose = (model: string | null, serverUrl: string | null) =>
  vi.spyOn(guards, 'readMeaningJudge').mockReturnValue({ model, serverUrl });
// The judge is off unless a test calls `modelSays`, which has to come before the change that
// should be judged.
beforeEach(() => {
  choose(null, null);
  configureSnapshot({ onChanged: noteLanded });
  configureTreeMarks({
    send(marks) {
      sent = marks;
    },
  });
});

function project(tree: Tree) {
  const made = enabledProject(tree);
  return {
    ...made,
    // Noting must precede writing: no `before` is passed, so `noteTurnChange` reads the old text
    // from disk. The other way round, the new text would count as old and nothing would seem
    // added.
    change(kind: string, more: Tree, assignment?: string) {
      for (const name of Object.keys(more))
        noteTurnChange('claude', 'claude-1', made.at(name), kind, assignment);
      made.write(more);
    },
    // Filtered by root because `sent` covers the marks of other projects too. A mark without a
    // second file ends in a blank, as in 'yellow long.md '.
    marks: () =>
      sent
        .filter(({ path }) => path.startsWith(made.root))
        .map(({ level, path, otherPath = '' }) => `${level} ${relOfPath(path)} ${relOfPath(otherPath)}`),
  };
}
/**
 * Takes the record away, so a change after this call starts a new turn with fresh old texts and
 * counts.
 */
const answer = (text = '') => turnLooks('claude', 'claude-1', text);

/**
 * A number as reply becomes the HTTP status, a string the content of a 200 response. `asked`
 * collects the parsed requests, so its length tells how often the model was really called.
 */
async function modelSays(reply: (body: string) => string | number) {
  const asked: { messages: { content: string }[] }[] = [];
  const { url, close } = await serve((_request, response, body) => {
    asked.push(JSON.parse(body));
    const content = reply(body);
    response
      .writeHead(typeof content === 'number' ? content : 200)
      .end(JSON.stringify({ choices: [{ message: { content } }] }));
  });
  onTestFinished(close);
  choose('small', url);
  return { asked, judge: { model: 'small', base: url } };
}

test.each(['b.js', 'a.js'])(
  'a duplicate that a turn adds is marked until a turn takes it out of %s',
  async (mended) => {
    const { change, marks } = project({ 'a.js': longFunction('fill') });
    change('CREATE', { 'b.js': longFunction('load') });
    // Records are kept by window: another window's answer finds nothing, and must not use up the
    // turn of claude-1.
    expect(turnLooks('claude', 'claude-2', '')).toEqual({ duplicateLook: null, qualityLook: null });
    expect(answer().duplicateLook).toMatchObject({
      names: { definitions: [{ from: 'b.js', path: 'a.js', otherLine: 1 }] },
      words: {
        changedFiles: 1,
        addedSecondDefinitions: 1,
        addedOverlapCandidates: 0,
        opinionState: 'NOT_ASKED',
      },
    });
    // The blank line moves the copy down by one. Duplicates are compared by kind, name and path
    // without lines, so the count is 0, yet the red mark stays because its finding still stands.
    change('EDIT', { 'b.js': `\n${longFunction('load')}` });
    expect(answer().duplicateLook?.words.addedSecondDefinitions).toBe(0);
    await expect.poll(marks).toEqual(['red b.js a.js']);
    // When a.js is emptied, the mark belongs to b.js, which this turn didn't touch. Weighing the
    // turn only republishes marks of its own files, so this one has to end through the landed
    // change.
    change('EDIT', { [mended]: '' });
    answer();
    await expect.poll(marks).toEqual([]);
  },
);

test.each([
  ['x.rs', 'ask(Boat { a: 1, b: 2, c: 3, d: 4, e: 5, f: 6, g: 7, h: 8 });'],
  ['x.js', `function ask() {\n${"  say('a');\n".repeat(8)}}`],
])(
  'a formatter makes no new copies of old code in %s, but a piece copied beside it is one',
  async (name, old) => {
    // Rust's single line becomes ten: the opening, eight fields and the closing. The JavaScript
    // only gets other quotes. Either way old code is now spelled alike in both folders without
    // being newly copied.
    const formatted = old
      .replace(' });', ',\n});')
      .replace(/ (?=\w: )/g, '\n')
      .replaceAll("'", '"');
    const piece = [1, 2, 3, 4, 5, 6, 7, 8].map((n) => `copied(${n});\n`).join('');
    const { change, marks } = project({ [`a/${name}`]: old, [`b/${name}`]: old, [`c/${name}`]: piece });
    change('EDIT', { [`a/${name}`]: formatted });
    change('EDIT', { [`b/${name}`]: `${piece}${formatted}` });
    const { overlaps, definitions } = answer().duplicateLook?.names ?? {};
    expect([overlaps, definitions]).toMatchObject([[{ from: `b/${name}`, path: `c/${name}` }], []]);
    await expect.poll(marks).toEqual([`yellow b/${name} c/${name}`]);
  },
);

test('a mark ends when the person deletes or mends what it speaks of', async () => {
  const long = 'word '.repeat(600);
  const { change, marks, write, changed, at } = project({ 'a.js': longFunction('fill'), 'long.md': long });
  change('CREATE', { 'old/b.js': longFunction('load'), 'c.js': longFunction('put') });
  answer();
  documentEditFacts(at('long.md'), long, long);
  // Four red marks, as old/b.js and c.js each repeat a.js and one another, and a yellow one for
  // the long document. Deleting old/b.js ends its own two and the one of c.js that points to it,
  // which leaves two.
  await expect.poll(marks).toHaveLength(5);
  rmSync(at('old'), { recursive: true });
  // Only the folder is reported, not the file that was in it.
  changed('old');
  await expect.poll(marks).toEqual(['red c.js a.js', 'yellow long.md ']);
  write({ 'c.js': longFunction('put', 'b'), 'long.md': 'Short now.' });
  await expect.poll(marks).toEqual([]);
});

test('a new file that nothing imports is an orphan unless the answer names it', () => {
  const { change, at } = project({ 'main.js': "import './used.js';" });
  const module = 'export const a = 1;';
  change('CREATE', {
    'used.js': module,
    'trial.js': module,
    'a.json': '{}',
    'named.json': '{}',
    'page.js': 'var a;',
    'a.md': '',
    'a.py': '',
    'gone.js': module,
  });
  rmSync(at('gone.js'));
  // The answer's data.json merely ends in the same letters as a.json and must not excuse it, while
  // src/named.json does excuse named.json. The deleted gone.js still counts among the 8 changed
  // files, but not among the 7 created.
  expect(answer('See data.json and src/named.json.').qualityLook).toEqual({
    params: { orphans: ['trial.js', 'a.json'], unparsed: ['a.py'], unused: [], unsearched: [] },
    words: {
      changedFiles: 8,
      createdFiles: 7,
      orphanFiles: 2,
      unparsedFiles: 1,
      unusedNames: 0,
      referenceScanState: 'SCANNED',
    },
  });
});

test('a file that was only moved is no new one, though nothing imports it', () => {
  const { change, at } = project({ 'shop/a.js': 'export const a = 1;' });
  // The text passed as `before` is what tells a move from a new file: a created file with an old
  // text is left out of the search for orphans.
  noteTurnChange('claude', 'claude-1', at('shop/a.js'), 'CREATE', null, 'export const a = 1;');
  change('CREATE', { 'b.js': 'export const b = 1;' });
  expect(answer('Done.').qualityLook).toMatchObject({ params: { orphans: ['b.js'] } });
});

test('new files in a folder that the person is to delete need no use', () => {
  const { change } = project({});
  change('CREATE', { 'i18n/texts/de.json': '{}', 'i18n/more/en.json': '{}' });
  // The option `-r` is dropped and `i18n/texts` is looked for as a run of folders inside the path,
  // so the `cd shop` before it doesn't matter. The letters "rm" within "terminal" don't count as
  // the command.
  const text = 'Two new files are left over. Run this in your terminal: `cd shop && rm -r i18n/texts`';
  expect(answer(text).qualityLook).toMatchObject({ params: { orphans: ['i18n/more/en.json'] } });
});

test('a test, a configuration, the entry of a package and the route of a website are found by their names', () => {
  const { change } = project({});
  const module = 'export const a = 1;';
  const found = [
    ...['package.json', 'tsconfig.json', 'src/index.ts', 'src/cart.test.ts', 'vite.config.ts'],
    ...['app/layout.tsx', 'app/(shop)/[id]/page.tsx', 'pages/api/order.ts', 'src/routes/+page.server.ts'],
  ];
  const names = [...found, 'app/price.tsx'];
  // src/index.ts passes only because a package.json lies beside its src folder; its content plays
  // no part in that.
  change('CREATE', Object.fromEntries(names.map((name) => [`packages/new/${name}`, module])));
  expect(answer('Done.').qualityLook).toMatchObject({ params: { orphans: ['packages/new/app/price.tsx'] } });
});

test('pages and the like are used by the framework of their own package, and components by who imports them', () => {
  const uses = (name: string) => JSON.stringify({ dependencies: { [name]: '^15.0.0' } });
  const { change } = project({
    'package.json': uses('next'),
    'app/page.tsx': "import { Price } from '@/components/Price';",
    'web/package.json': uses('@remix-run/react'),
    'admin/package.json': uses('react'),
  });
  const names = [
    'pages/blog/[slug].tsx',
    'src/middleware.ts',
    'components/Price.tsx',
    'web/app/routes/cart.$id.tsx',
    'web/app/root.tsx',
  ];
  // Profile.tsx lies in a `pages` folder, but its package names only react, which claims no
  // folders. Remix claims app/routes and app/root, not app/cart.ts.
  const orphans = ['admin/src/pages/Profile.tsx', 'web/app/cart.ts'];
  change('CREATE', Object.fromEntries([...names, ...orphans].map((name) => [name, 'export const a = 1;'])));
  expect(answer('Done.').qualityLook).toMatchObject({ params: { orphans } });
});

test('a page that the turn changed uses the scripts that it loads, also by the names which they get when built', () => {
  const { change } = project({ 'month.html': '' });
  const module = 'export const a = 1;';
  // The address is cut at the question mark and reduced to its bare name, so dist/month.js?v=2
  // gives `month`, which equals the name of src/month.ts.
  change('EDIT', { 'month.html': '<script type="module" src="dist/month.js?v=2"></script>' });
  change('CREATE', { 'src/month.ts': module, 'src/year.ts': module });
  expect(answer('Done.').qualityLook).toMatchObject({ params: { orphans: ['src/year.ts'] } });
});

test('a new program is used by the script of package.json that starts it', () => {
  const { change } = project({});
  const module = "import 'node:fs';";
  // A TypeScript file is also sought under its built ending: jobs/year.ts as jobs/year.js, which
  // out/jobs/year.js names.
  change('CREATE', {
    'package.json':
      '{ "scripts": { "expiring": "node jobs/expiring.js", "year": "tsc && node out/jobs/year.js" } }',
    ...{ 'jobs/expiring.js': module, 'jobs/year.ts': module, 'jobs/lost.js': module },
  });
  expect(answer('Done.').qualityLook).toMatchObject({ params: { orphans: ['jobs/lost.js'] } });
});

test('data is used by the program that names it, or like the older data of its folder', () => {
  const { change } = project({
    'data/fans.json': '[]',
    'texts/en.json': '{}',
    'main.js': "import './texts/en.json';",
  });
  // ticks.json is excused by the older fans.json, which nobody imports either. In texts the older
  // table is imported, so a new one there would need an import too.
  change('CREATE', { 'data/ticks.json': '[]', 'rows/sums.json': '[]', 'texts/de.json': '{}' });
  change('CREATE', { 'main.py': "read('rows/sums.json')" });
  expect(answer('Done.').qualityLook).toMatchObject({ params: { orphans: ['texts/de.json'] } });
});

test('what was not searched to the end, or is too much, is never called clean', () => {
  const { change, at } = project({ [`${'d/'.repeat(17)}a.md`]: '' });
  change('CREATE', { 'a.json': '{}' });
  expect(answer('a.json')).toMatchObject({
    duplicateLook: null,
    qualityLook: {
      params: { orphans: [], unsearched: ['a.json'] },
      words: { referenceScanState: 'SCAN_LIMIT' },
    },
  });
  // 0 to 512 makes 513 files, one above the cap of 512. The last sets `overflow`, and the turn is
  // then not weighed at all.
  for (let n = 0; n <= 512; n += 1) noteTurnChange('claude', 'claude-1', at(`${n}.md`), 'CREATE');
  expect(answer()).toEqual({ duplicateLook: null, qualityLook: null });
});

test("the judge's opinion marks both files, reaches the answer, and ends with the next change", async () => {
  const { change, marks, at } = project({ 'lib/sum.js': 'export const sum = (a, b) => a + b;' });
  // Two questions are asked about the new file, and only the one on excess carries the assignment.
  const { asked } = await modelSays((body) =>
    body.includes('Assignment (') ? 'MORE. Unasked.' : 'SAME: both add.',
  );
  change('CREATE', { 'sum.js': `export const add = (x, y) => y + x;${' '.repeat(5000)}` }, 'Rename a button');
  // Must wait before `answer`, which removes the record that the opinions are written to.
  await expect.poll(() => turnsHolding(at('sum.js'))[0]?.answered).toBe(2);
  expect(asked[0]).toMatchObject({ model: 'small', stream: false, temperature: 0 });
  expect(asked[0]?.messages[1]?.content).toMatch(
    /^Fragment A \(just added\):\n.{4000}\n…\n\nFragment B .*\nexport const sum/,
  );
  expect(marks()).toEqual(['yellow sum.js lib/sum.js', 'yellow lib/sum.js sum.js']);
  expect(answer().duplicateLook).toMatchObject({
    names: { opinions: [{ path: 'sum.js', otherPath: 'lib/sum.js' }], excess: ['sum.js'] },
    words: { meaningOpinions: 1, excessOpinions: 1, opinionState: 'ANSWERED' },
  });
  change('EDIT', { 'sum.js': '' });
  await expect.poll(marks).toEqual([]);
  // Still two requests, as the emptied file raises no question. The earlier answer took the old
  // record, so this turn begins with none asked.
  expect([asked.length, answer().duplicateLook?.words.opinionState]).toEqual([2, 'NOT_ASKED']);
});

// The verdict has to be the first whole word, whatever its case or markup. An error status and a
// reply of 1,500,000 characters both count as silence, even though the latter starts with SAME.
test.each([
  ['same.', true, 'SAME'],
  ['**DIFFERENT**: no', false, 'DIFFERENT'],
  ['Not SAME', undefined, 'UNCLEAR'],
  ['Sameness', undefined, 'UNCLEAR'],
  [500, undefined, 'SILENT'],
  ['SAME '.repeat(300_000), undefined, 'SILENT'],
])('answer %# of the model gives its opinion and its journal line', async (reply, opinion, outcome) => {
  const { judge } = await modelSays(() => reply);
  expect([await ask(judge, 'same', 'text'), readJudgeJournal().at(-1)?.outcome]).toEqual([opinion, outcome]);
});

test('no secret reaches the judge, and no code another machine', async () => {
  const { asked, judge } = await modelSays(() => 'SAME');
  const key = `ghp_${'a1B2'.repeat(9)}`;
  await ask(judge, 'same', `use ${key}`);
  await ask(judge, 'same', `use ${Buffer.from(key).toString('base64')}`);
  // One request of two: the plain key is taken out of the text before it is sent, whereas the
  // encoded one stops the question altogether.
  expect([asked.length, JSON.stringify(asked).includes(key)]).toEqual([1, false]);
  expect(readJudgeJournal().at(-1)).toMatchObject({ question: '', outcome: 'NOT_ASKED_SECRET' });
  choose('small', 'http://192.168.1.5:11434');
  expect(chosenJudge()).toBeUndefined();
});
