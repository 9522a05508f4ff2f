/*
 * Checks how a shell line is classed by its effect and how that verdict ends up in a sealed
 * report. The first tests hand whole lines to `readStepEffectSignals` and compare only
 * `effectState`, with `ps` tested by itself because its letters are hard to tell apart. Next comes
 * the cutting of a line into words. The later tests build facts with `stepEffectFactsOf`, seal
 * them together with an action and verify the result, so a fault can be refused at either stage.
 */
import { expect, test } from 'vitest';
import { changeProtectionWords } from '../words/protection-words.ts';
import {
  readStepEffectSignals,
  scanSubCommands,
  sealStepEffectReport,
  verifyStepEffectReportIdentity,
} from './step-effect-report.ts';
import { stepEffectFactsOf } from './step-evidence.ts';

const effect = (command: string) => readStepEffectSignals(command).effectState;

test.each([
  ['cat notes.txt | head'],
  ['/usr/bin/grep -n "a > b; rm x" src/*.ts'],
  ['ls -la 2>&1 && pwd >/dev/null'],
  ['wc -l a.md ; tail -n 3 "price: $"'],
])('%s only reads', (command) => expect(effect(command)).toBe('READ_ONLY'));

// Many rows are one character away from a line that reads. `/dev/null2` is a file of its own, and
// in `'a\'` the backslash is literal, so the quote closes and `>` redirects. In the row with `#`,
// the first quote belongs to a comment, which ends at the newline, so `rm x` runs. `%j` keeps that
// newline visible in the title.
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
  ['wc -l ~/a.md'],
])('%j is not proven', (command) => expect(effect(command)).toBe('UNKNOWN'));

test('`ps` only reads while it leaves out the environments, which hold keys', () => {
  // An "e" inside a value must not count. In `axo etime,args` the letters stop at "ax", and in `-C
  // node` the next word is skipped as a value.
  const reading = [
    ...[
      'aux',
      '-ef',
      '-eo pid,etime',
      '-aux',
      'axo etime,args',
      'ax o etime',
      '-C node -o etime',
      '-u pete -f',
    ],
    ...['-ef --sort -rss', 'aux --sort=-%mem', '-eww', '-Ae', '-p 1 -o args'],
  ];
  // Here a value is skipped and the "e" after it still counts: `axk pid e` passes over `pid`. In
  // the last row the quotes fall away and leave `axe`.
  const telling = [
    ...[
      'axe',
      'eww -A',
      '-A e',
      'aux e',
      '-auxe',
      '-aux -e',
      '-axe',
      '-x -ue',
      '-uxe',
      '-C node e',
      '-p 1 e',
    ],
    ...['axk pid e', 'axU root e', '-AE', "a'x'e"],
  ];
  for (const words of reading) expect([words, effect(`ps ${words} | head`)]).toEqual([words, 'READ_ONLY']);
  // These words are known only once the line runs, so no look at the letters can clear them.
  for (const line of ['echo axe | xargs ps', 'ps $(echo axe)']) expect(effect(line)).toBe('UNKNOWN');
  for (const words of telling) expect([words, effect(`ps ${words}`)]).toEqual([words, 'UNKNOWN']);
});

test('a line is cut into the words the shell would take', () => {
  // Adjoining quoted parts make one word, and `''` stays as an empty word.
  expect(scanSubCommands(`bash -lc "make check" && echo 'a;b'"c" '' | wc`)).toEqual([
    ['bash', '-lc', 'make check'],
    ['echo', 'a;bc', ''],
    ['wc'],
  ]);
  expect(scanSubCommands('git reset --hard HEAD~1')).toEqual([['git', 'reset', '--hard', 'HEAD~1']]);
  // An escaped `;` is a word that ends `-exec`, not the end of the sub-command.
  expect(scanSubCommands(String.raw`find . \( -name a \) -exec wc {} \;`)).toEqual([
    ['find', '.', '(', '-name', 'a', ')', '-exec', 'wc', '{}', ';'],
  ]);
  for (const line of ['cat ~/a', 'cat a=~/b', 'cat {a,b}', 'c\\at a'])
    expect(scanSubCommands(line)).toBeNull();
});

const ACTION = { actionRef: 'ACTION-STEP-7', actionRevision: 1 };
const PROTECTION = {
  protectedTargets: 0,
  outsideTargets: 0,
  senderState: 'BOUND',
  foreignInstalls: 0,
  overwrittenTargets: 0,
  commissionedRun: false,
  shellLine: true,
};
const factsOf = (text: string, protection = {}, request = {}) =>
  stepEffectFactsOf({ stepProtection: { ...PROTECTION, ...protection }, ...request }, text);
const refusal = (code: string) => expect.objectContaining({ code });

// An overwritten target adds to the words found: two in `rm a; git reset --hard` plus one make 3.
// Counts stop at 512, so 600 redirections give 512.
test.each([
  ['cat a', { overwrittenTargets: 1 }, {}, { effectState: 'UNKNOWN', destructiveWords: 1, writingWords: 1 }],
  ['rm a; git reset --hard', { overwrittenTargets: 1 }, {}, { destructiveWords: 3, writingWords: 3 }],
  ['rm a', { overwrittenTargets: 512 }, {}, { destructiveWords: 512 }],
  ['ls >>a;'.repeat(600), {}, {}, { shellWriteSigns: 512 }],
  ['cat ~/a', {}, {}, { readersBehindSyntax: true, verbState: 'UNREADABLE' }],
  ['grep push $f', {}, {}, { readersBehindSyntax: false, effectState: 'REACHES_OUTSIDE' }],
  [
    'npm test',
    { commissionedRun: true },
    { stepPermission: 'CURRENT_TASK' },
    { commissionedRun: true, exactPermission: 'CURRENT_TASK' },
  ],
  [
    'npm test; rm a',
    { commissionedRun: true },
    { stepPermission: 'CARD_AHEAD' },
    { commissionedRun: false, exactPermission: 'NONE' },
  ],
  [
    'npx a',
    { commissionedRun: true, foreignInstalls: 1 },
    { readOnlyStep: null },
    { commissionedRun: false },
  ],
  [
    '{"text":"exec rm `x`"}',
    { shellLine: false },
    {},
    { effectState: 'UNKNOWN', verbState: 'EXPLICIT', destructiveWords: 0 },
  ],
  [
    '{"path":"rm"}',
    { shellLine: false, outsideTargets: 1 },
    { readOnlyStep: true, stepPermission: 'CURRENT_TASK' },
    { effectState: 'READ_ONLY', outsideTargets: 1, exactPermission: 'NONE' },
  ],
])('the facts of step %# are sealed', (text, protection, request, words) => {
  const report = sealStepEffectReport({ ...ACTION, ...factsOf(text, protection, request) });
  expect(report).toMatchObject({ reportRef: 'REPORT-STEP-EFFECT-STEP-7', ...words });
  expect(verifyStepEffectReportIdentity(report)).toBe(true);
  expect(verifyStepEffectReportIdentity({ ...report, protectedTargets: 1 })).toBe(false);
});

// The facts of `ls` seal as they are, so each row fails by its own fault: a contradiction, such as
// a destructive word without a writing word, or a value out of range, such as 513 targets.
test.each([
  { destructiveWords: 1, effectState: 'UNKNOWN' },
  { writingWords: 1 },
  { outboundWords: 1, effectState: 'UNKNOWN' },
  { effectState: 'CHANGES_LOCAL' },
  { commandByteLength: 1_048_577 },
  { verbState: 'HIDDEN', hiddenVerbSigns: 1, obfuscationSigns: 1 },
  { hiddenVerbSigns: 1 },
  { verbState: 'OBFUSCATED' },
  { readersBehindSyntax: true },
  { commissionedRun: true },
  { outsideTargets: 513 },
  { exactPermission: 'CARD_AHEAD' },
  { actionRevision: 0 },
])('a read with %j is not sealed', (fault) =>
  expect(() => sealStepEffectReport({ ...ACTION, ...factsOf('ls'), ...fault })).toThrow(
    refusal('STEP_EFFECT_REPORT_INPUT_INVALID'),
  ),
);

test('facts of protection in a wrong shape are refused by name', () => {
  // The spread keeps a key set to `undefined`, so `shellLine` really loses its default.
  for (const fault of [{ shellLine: undefined }, { outsideTargets: -1 }, { senderState: 'bound' }])
    expect(() => factsOf('ls', fault)).toThrow(refusal('GATE_STEP_PROTECTION_INVALID'));
  expect(() => factsOf('ls', {}, { readOnlyStep: 'yes' })).toThrow(refusal('GATE_STEP_READ_ONLY_INVALID'));
});

test('a change without words is unprotected and has no card', () => {
  expect(changeProtectionWords({})).toEqual({ targetProtection: 'NONE', changePermission: 'NONE' });
});
