/*
 * Runs shell lines through the reader and expects `READ_ONLY` where each program and redirect can
 * be proven from the text, and `UNKNOWN` for the rest; a last test looks at the cut words
 * themselves.
 */
import { expect, test } from 'vitest';
import { readStepEffectSignals, scanSubCommands } from './step-effect-report.ts';

const effect = (command: string) => readStepEffectSignals(command).effectState;

test.each([
  ['cat notes.txt | head'],
  ['/usr/bin/grep -n "a > b; rm x" src/*.ts'],
  ['ls -la 2>&1 && pwd >/dev/null'],
  ['wc -l ~/a.md ; tail -n 3 "price: $"'],
])('%s only reads', (command) => expect(effect(command)).toBe('READ_ONLY'));

test.each([
  ['cat a > b'],
  ["cat 'a\\' > b"],
  ['cat "a\\\\" > b'],
  ['ls &> out'],
  ['ls >& out'],
  ['cat a >| b'],
  ['cat <> new'],
  ['cat a >/dev/null2'],
  ['cat <(rm x)'],
  ['cat "$(rm x)"'],
  ['cat `rm x`'],
  ['cat a\nrm x'],
  ["cat a # '\nrm x # '"],
  ['cat a & rm x'],
  ['cat a; rm x'],
  ['./cat a'],
  ['/opt/tools/grep x f'],
  ['PAGER=x cat a'],
  ['c\\at a'],
  ['find . -delete'],
  ['cat "a'],
])('%j is not proven', (command) => expect(effect(command)).toBe('UNKNOWN'));

test('a line is cut into the words the shell would take', () => {
  expect(scanSubCommands(`bash -lc "make check" && echo 'a;b'"c" '' | wc`)).toEqual([
    ['bash', '-lc', 'make check'],
    ['echo', 'a;bc', ''],
    ['wc'],
  ]);
  // Outside quotes `~` passes only as `~/` at a word's start. Here it stands inside `HEAD~1`, so
  // the whole cut gives null.
  expect(scanSubCommands('git reset --hard HEAD~1')).toBeNull();
});
