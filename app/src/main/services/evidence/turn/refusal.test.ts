import { expect, test } from 'vitest';
import { refusalIn } from './refusal.ts';

const WORD = '"-2" is no number of tickets';

test.each([
  ['node apps/till/dist/main.js price adult=-2', WORD],
  ['npx tsc -b && node dist/main.js price adult=-2', WORD],
  ['./target/debug/till price adult=-2', WORD],
  ['/usr/bin/python3 till.py price adult=-2', WORD],
  ['cargo run -q -- price adult=-2', `   Compiling till v0.1.0\n${WORD}`],
  ['go run . price adult=-2', `${WORD}\nexit status 1`],
  ['npm run till -- price adult=-2', `${WORD}\nnpm error Lifecycle script failed with error:`],
])('`%s` refuses its input', (line, stderr) => {
  expect(refusalIn(line, { exitCode: 1, stdout: 'Till 1.0', stderr })).toEqual([WORD]);
});

test.each([
  ['node dist/main.js price', 1, `file.js:3\nError: ${WORD}\n\nNode.js v22.1.0`],
  ['python3 till.py price', 1, `Traceback (most recent call last):\nValueError: ${WORD}`],
  ['node dist/main.js price', 137, WORD],
  ['node tools/check-links.js', 1, 'site/about.html'],
  ['node tools/check-links.js', 1, 'сайт/цены.html:12:5'],
  ['git push', 1, 'error: failed to push some refs'],
  ['npm install till', 1, 'npm error 404 Not Found'],
])('no refusal is `%s` with code %i and "%s"', (line, exitCode, stderr) => {
  expect(refusalIn(line, { exitCode, stdout: '', stderr })).toEqual([]);
});
