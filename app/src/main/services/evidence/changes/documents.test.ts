/*
 * Exercises the facts that a written, edited, moved or deleted document yields, and the words that
 * a door makes of them. Nearly every test builds its own project from `TREE` through
 * `enabledProject`, so the expected counts follow from the links, titles and endings written
 * there. The first tests call the look at one document directly, the table of commands goes
 * through the step reader with a law of homes, and the last test puts a fake door behind all three
 * entries: step, patch and finished run.
 */
import { expect, test } from 'vitest';
import type { DocumentLaw } from '../../task-policy/task-document-law.ts';
import { enabledProject } from '../project/testing/enabled-project.ts';
import { marksOf } from '../project/tree-marks.ts';
import { documentEditFacts, documentFacts, documentWordParams } from './document-home-facts.ts';
import {
  documentMovesOfStep,
  holdPatchMoves,
  holdStepMoves,
  type MoveRequest,
  runDeletionWord,
} from './document-move-facts.ts';

/**
 * `docs/a.md` is linked from the README and from `docs/b.md`, and `old/INDEX.md` names `n.md` but
 * not `n.txt`. A new link or file here shifts the counts in the tests below.
 */
const TREE = {
  'README.md': '# Home\n[a](docs/a.md) [code](src/used.ts)\n',
  'docs/a.md': '# Plan\n',
  'docs/b.md': '# B\n[a](a.md)\n',
  'notes/n.md': '# N\n',
  'notes/n.txt': 'text\n',
  'old/INDEX.md': '# Index\nn.md\n',
  'src/used.ts': 'export {};\n',
  'lib/free.ts': 'export {};\n',
};
/**
 * Only `.md` has a home. A `.txt` therefore comes out as unplaced rather than misplaced.
 */
const documentLaw: DocumentLaw = {
  version: 1,
  homes: [{ kind: '.md', folders: ['docs'], owner: 'docs' }],
  archive: { folders: ['old'], index: 'old/INDEX.md' },
};

// Both `docs/x.md` and `y.md` are missing, yet the word names only the first: the facts keep every
// broken path, and `documentWordParams` drops those in `planned`.
test('a new document names its twins and its lost links, but not those that the plan creates', () => {
  const { at } = enabledProject(TREE);
  const document = documentFacts(at('docs/c.md'), '# Plan\nSee [a](a.md), [x](x.md) and [y](../y.md).\n');
  expect(document).toMatchObject({ state: 'SCANNED', twins: [at('docs/a.md')], links: 3, wordsAfter: 6 });
  const law = { homes: ['docs'], map: at('README.md'), planned: [at('y.md')] };
  expect(documentWordParams(at('docs/c.md'), { document }, law)).toMatchObject({
    links: ['docs/c.md → docs/x.md'],
    map: ['README.md'],
    words: 6,
  });
  expect(documentFacts(at('a.ts'), '')).toBeNull();
});

// A leading slash is tried from the project's root too, a missing ending is filled in with that of
// the linking document, and `b.html` counts as the page built from `docs/b.md`. `../../issues`
// leaves the project, so there is no place to look at and nothing is broken.
test.each([
  ['/LICENSE', 0],
  ['./docs/a', 0],
  ['//cdn.example.com/a.js', 0],
  ['../../issues', 0],
  ['/docs/b#part', 0],
  ['docs/gone.md', 1],
  ['/GONE', 1],
  ['docs/gone', 1],
  ['b.html', 0],
  ['gone.html', 1],
])('a link to %s in the README is broken %i times', (link, times) => {
  const { at } = enabledProject({ ...TREE, LICENSE: 'Free' });
  // The text before is empty, so no link is excused as an old one.
  expect(documentEditFacts(at('README.md'), '', `[x](${link})`)?.brokenPaths).toHaveLength(times);
});

test('an edit answers only for the links that it breaks, code samples have none, and a long document is marked as it stands on disk', () => {
  const real = enabledProject(TREE).at('docs/a.md');
  const [long, short] = ['word '.repeat(520), '[x](x.md)'];
  // `x.md` is missing as well, but it was already linked before the edit, so only `y.md` is
  // reported.
  expect(documentEditFacts(real, short, `${short} [y](y.md)`)?.brokenPaths).toEqual([
    real.replace('a.md', 'y.md'),
  ]);
  const code = '1. ```js\n   handlers[name](event);\n   ```\n\nCall `handlers[0](event)` or read [b](b.md).';
  expect(documentEditFacts(real, '', code)).toMatchObject({ links: 1, brokenPaths: [] });
  // 600 distinct missing targets show that the count and the list of paths both stop at 512.
  const many = documentEditFacts(real, '', Array.from({ length: 600 }, (_, n) => `[l](${n}.md)`).join(''));
  expect([many?.links, many?.brokenPaths?.length]).toEqual([512, 512]);
  // Without a text after the edit the link fields are absent, not zero, which `toEqual` checks.
  // The edit has not landed, so the 520 words before it decide the mark.
  expect(documentEditFacts(real, long, null)).toEqual({ wordsBefore: 520, wordsAfter: null });
  expect(marksOf('G05').get(real)).toMatchObject([{ kind: 'SPLIT', words: 520, measure: 500 }]);
  // With `landed` set the short text counts as the one on disk, and the earlier mark is taken
  // away.
  documentEditFacts(real, long, short, true);
  expect(marksOf('G05').has(real)).toBe(false);
});

test('a text in a chat’s studio may be as long as the person likes, and still answers for its links', () => {
  const real = enabledProject({ ...TREE, 'Студия/Chat/article.md': '' }).at('Студия/Chat/article.md');
  const [short, long] = ['word '.repeat(480), `${'word '.repeat(560)}[x](x.md)`];
  const unmeasured = {
    wordsBefore: null,
    wordsAfter: null,
    links: 1,
    brokenPaths: [real.replace('article', 'x')],
  };
  // Both lengths are null in a studio, though the text after has more than 500 words. Null counts
  // as zero for the mark, so none is published even once the edit has landed.
  expect(documentEditFacts(real, short, long)).toEqual(unmeasured);
  expect(documentFacts(real, long)).toMatchObject(unmeasured);
  documentEditFacts(real, short, long, true);
  expect(marksOf('G05').has(real)).toBe(false);
});

// Each row holds a command, the expected counts and, where it matters, the names. `rm docs/a.md`
// leaves two linkers hanging, while `git rm -r docs` leaves one, because `docs/b.md` goes along
// with its target. A row with undefined expects no facts: nothing of interest moves, or the line
// doesn't tell for certain what does.
test.each<[string, object | undefined, object?]>([
  ['rm docs/a.md', { deletions: 1, danglingLinks: 2 }],
  ['git rm -r docs 2>/dev/null', { moves: 1, danglingLinks: 1 }, { links: ['README.md → docs'] }],
  ['mv -fv src/used.ts lib', { danglingLinks: 1, misplacedMoves: 0, unplacedMoves: 0 }],
  ['cd notes && git mv -f n.md ../docs/', { moves: 1, misplacedMoves: 0 }],
  ['mkdir new && mv notes/n.md new', { misplacedMoves: 1 }, { misplaced: ['new/n.md'], home: ['docs'] }],
  ['mv notes docs', { unplacedMoves: 1 }, { unplaced: ['docs/notes/n.txt'] }],
  [
    'mv notes/n.md notes/n.txt old',
    { archiveMoves: 2, unindexedArchives: 1 },
    { archived: ['old/n.txt'], index: ['old/INDEX.md'] },
  ],
  ['rm -r lib gone.md', undefined],
  ['git mv -n docs/a.md x.md', undefined],
  ['cd -; rm docs/a.md', undefined],
  ['rm $(echo docs/a.md)', undefined],
])('`%s`', (command, words, params = {}) => {
  const { root } = enabledProject(TREE);
  const readTaskIntent = () => ({ ready: true, documentLaw, scope: { root } });
  const facts = documentMovesOfStep({ command, executionContext: { cwd: root }, readTaskIntent });
  if (words) expect(facts).toMatchObject({ documentMoveFacts: words, wordParams: params });
  else expect(facts).toEqual({});
});

test('a step, a patch and a finished run go through the door, which a failed look never passes', () => {
  const { at } = enabledProject(TREE);
  const observed: unknown[] = [];
  // Stands in for the real door: it holds on a hanging link, a misplaced move or a scan state
  // other than `SCANNED`.
  const judgeProposal = ({ documentMoveFacts: words, requestId }: MoveRequest) => ({
    outcome:
      words.danglingLinks + words.misplacedMoves > 0 || words.linkScanState !== 'SCANNED'
        ? 'HELD'
        : 'DELIVERED',
    judged: { checkReasonCodes: ['REASON-G05-DOCUMENT-LINK-LOSS'] },
    requestId,
  });
  type Verdict = ReturnType<typeof judgeProposal>;
  const door = {
    judgeProposal,
    wordForVerdict: ({ outcome }: Verdict) => (outcome === 'HELD' ? 'Held.' : null),
    rememberObserved: ({ requestId }: Verdict) => observed.push(requestId),
  };
  const asker = { providerId: 'codex', requestId: 'r' };
  const broken = () => {
    throw new Error('unreadable');
  };
  const step = { ...asker, command: `mv ${at('notes/n.md')} ${at('n.md')}`, readTaskIntent: broken };
  // An unreadable intent only takes away the law. Nothing links to `notes/n.md`, so the door lets
  // the move pass.
  expect(holdStepMoves(step, door)).toBeNull();
  // A read map that throws fails the whole look, which arrives as `SCAN_FAILED` and is held.
  expect(holdStepMoves({ ...step, readMap: { readStateOf: broken } }, door)).toBe('Held.');
  expect(holdPatchMoves({ ...asker, documentMoves: [{ from: at('docs/a.md'), to: at('a.md') }] }, door)).toBe(
    'Held.',
  );
  expect(runDeletionWord(at('docs/a.md'), asker, {}, door)).toContain('README.md → docs/a.md');
  expect(runDeletionWord(at('notes/n.md'), asker, {}, door)).toContain('deleted');
  // Only the delivered deletion is remembered, under the request's id with `-AFTER` added; the
  // held one is not.
  expect(observed).toEqual(['r-AFTER']);
});
