/*
 * Plays out refusals that must name a way forward. Each row gives a project tree, an act that has
 * to be refused, words its answer must contain, and the acts that must then succeed. All of them
 * run in one turn, in order, so a later act meets the files as the earlier ones left them.
 */
import { expect, test } from 'vitest';
import { openTurn } from '../doors/testing/turn.ts';

/** A new file, or one piece of a file in exchange for another. */
type Act = readonly [name: string, text: string, instead?: string];

const BODY = [1, 2, 3, 4, 5, 6, 7].map((n) => `  total += price * ${n};\n`).join('');
const SUM = `export function sum(price) {\n  let total = 0;\n${BODY}  return total;\n}\n`;
/**
 * Five lines with markers of their own, so joining two gives a file in which solving the first
 * still leaves the second.
 */
const conflict = (n: number) =>
  `<<<<<<< HEAD\nexport const a${n} = 1;\n=======\nexport const a${n} = 2;\n>>>>>>> other\n`;

// In the first row the refused `sum.js` comes again word for word as the last step: only the
// function's leaving `cart.js` in between lets it pass.
test.each<[string, Record<string, string>, Act, string, Act[]]>([
  [
    'a function moves into a file of its own',
    { 'cart.js': `${SUM}export const other = sum(2);\n` },
    ['sum.js', SUM],
    'take it out of the old file first',
    [
      ['cart.js', SUM, "import { sum } from './sum.js';\n"],
      ['sum.js', SUM],
    ],
  ],
  [
    'one of two merge conflicts is solved',
    { 'cart.js': conflict(1) + conflict(2) },
    ['cart.js', conflict(1), 'export const a1 = 1;\n'],
    'mend all of them in one change',
    [['cart.js', conflict(1) + conflict(2), 'export const a1 = 1;\nexport const a2 = 2;\n']],
  ],
  [
    'two documents name a service that looks like a number',
    { 'a.md': '# Hosting\n\n- S3: backups\n', 'b.md': '# Costs\n\n- EC2: servers\n' },
    ['b.md', 'servers\n', 'servers\n- S3: backups\n'],
    'number stands there already: `a.md:3 (S3)`',
    [['b.md', 'servers\n', 'servers\n- Backups: S3\n']],
  ],
  [
    'a test replaces a function of a module',
    {
      'api.js': 'export const load = () => 1;\n',
      'api.test.js': "import { vi } from 'vitest';\nimport * as api from './api.js';\n\nvi.fn(api.load);\n",
    },
    ['api.test.js', 'vi.fn(api.load)', 'api.load = () => 2'],
    "the test runner's own mock",
    [['api.test.js', 'vi.fn(api.load)', "vi.spyOn(api, 'load').mockReturnValue(2)"]],
  ],
])('where %s, the word leads to what works', async (_work, tree, first, word, way) => {
  const { files, at, read } = openTurn(tree);
  const act = ([name, text, instead]: Act) => {
    // Compared with undefined, so that an empty replacement would still count as an edit.
    if (instead === undefined) return files.create({ path: at(name), content: text });
    read(name);
    return files.edit({ path: at(name), old_text: text, new_text: instead });
  };
  read(...Object.keys(tree));
  expect(await act(first)).toMatchObject({ ok: false, text: expect.stringContaining(word) });
  for (const step of way) expect(await act(step)).toMatchObject({ ok: true });
});
