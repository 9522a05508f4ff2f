// The demo's project, a pottery's shop with one bug, and the documents that the doubles write for it.
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Change, Tongue } from '../day/projects.ts';

/**
 * Writes a small ES module project to disk with a git history, and renders the shop's page in
 * either tongue. BUG ties the project to its repair: `from` is pasted into the cart's source and
 * `file` names that source, so the text to look for can't drift from the text written. Ten cups
 * cost 140 while 10 > 10 is false, so the cart's third test, which wants 126, fails until `to`
 * replaces `from`.
 */
export const BUG: Change = { file: 'src/cart.js', from: 'pieces > BULK_FROM', to: 'pieces >= BULK_FROM' };

/**
 * Keys are paths below the project's root, values the whole text of a file. `type: module` makes
 * Node read the `.js` files as ES modules.
 */
const FILES = {
  'README.md': `# Glina pottery

The shop of our workshop. From ten pieces on, an order costs a tenth less.

Run the tests with \`node --test\`.
`,
  'package.json': `${JSON.stringify({ name: 'glina', private: true, type: 'module', scripts: { test: 'node --test' } }, null, 2)}\n`,
  'src/prices.js': 'export const PRICES = { vase: 48, bowl: 26, cup: 14 };\n',
  [BUG.file]: `import { PRICES } from './prices.js';

const BULK_FROM = 10;

/** What an order such as { cup: 2, vase: 1 } costs. */
export function total(order) {
  const lines = Object.entries(order);
  const pieces = lines.reduce((sum, [, count]) => sum + count, 0);
  const price = lines.reduce((sum, [name, count]) => sum + PRICES[name] * count, 0);
  return ${BUG.from} ? price * 0.9 : price;
}
`,
  'test/cart.test.js': `import assert from 'node:assert/strict';
import { test } from 'node:test';
import { total } from '../src/cart.js';

test('an empty order is free', () => assert.equal(total({}), 0));
test('a small order costs the sum of its pieces', () => assert.equal(total({ cup: 2, vase: 1 }), 76));
test('ten pieces cost a tenth less', () => assert.equal(total({ cup: 10 }), 126));
`,
};

/** Only once: what the person did to it stays. */
export function layOutProject(root: string, env: NodeJS.ProcessEnv): void {
  if (existsSync(root)) return;
  for (const [name, text] of Object.entries(FILES)) {
    mkdirSync(dirname(join(root, name)), { recursive: true });
    writeFileSync(join(root, name), text);
  }
  // The repository must exist before its own config can take the name and address, and the commit
  // needs both. `env` replaces the process's environment instead of adding to it, so PATH has to
  // be in it for git to be found. A git that fails throws here.
  for (const args of [
    ['init', '-q', '-b', 'main'],
    ['config', 'user.name', 'Anna'],
    ['config', 'user.email', 'anna@glina.example'],
    ['add', '.'],
    ['commit', '-qm', 'The shop and its tests'],
  ])
    execFileSync('git', args, { cwd: root, env });
}

/**
 * `shopPage` unpacks these by position: title, offer, vase, bowl, cup.
 */
const PAGE_WORDS = {
  en: ['Made by hand, fired twice', 'Ten pieces or more cost a tenth less.', 'Vase', 'Bowl', 'Cup'],
  ru: ['Ручная работа, двойной обжиг', 'От десяти изделий скидка 10 %.', 'Ваза', 'Миска', 'Чашка'],
} as const;

export function shopPage(tongue: Tongue): string {
  const [title, offer, vase, bowl, cup] = PAGE_WORDS[tongue];
  // The first dollar sign is printed, the second opens the placeholder: 48 becomes `$48`.
  const piece = (name: string, price: number, shape: string) =>
    `<article><div style="${shape}"></div><h2>${name}</h2><p>$${price}</p></article>`;
  // The prices repeat those in `src/prices.js`, and nothing links the two. The 150px grid row has
  // room for the tallest shape, the 140px vase, and `end` puts the shapes on its bottom edge.
  return `<!doctype html>
<html lang="${tongue}">
<meta charset="utf-8">
<title>Glina</title>
<style>
body { margin: 0; padding: 48px; font: 18px/1.5 Georgia, serif; color: #33291f; background: #f7f1e6; }
h1 { margin: 8px 0; font-size: 44px; line-height: 1.1; }
main { display: flex; flex-wrap: wrap; gap: 24px; margin-top: 40px; }
article { flex: 1; display: grid; grid-template-rows: 150px; place-items: end center; padding: 24px; border-radius: 16px; background: #e9dcc9; }
h2, article p { margin: 8px 0 0; }
</style>
<header>
<b>GLINA</b>
<h1>${title}</h1>
<p>${offer}</p>
</header>
<main>
${piece(vase, 48, 'width: 80px; height: 140px; border-radius: 45% 45% 30% 30%; background: #2f6f73')}
${piece(bowl, 26, 'width: 130px; height: 60px; border-radius: 0 0 65px 65px; background: #c4623a')}
${piece(cup, 14, 'width: 64px; height: 70px; border-radius: 0 0 20px 20px; background: #34487a')}
</main>
</html>
`;
}
