// The same answer is judged the same way in the first turn of a chat and in the fifth.
import { statSync } from 'node:fs';
import { expect, test } from 'vitest';
import { lostPictures } from '../evidence/project/lost-pictures.ts';
import { callsOrderDone } from '../evidence/project/order-called-done.ts';
import { enabledProject } from '../evidence/project/testing/enabled-project.ts';
import { unmadeClaims } from '../evidence/project/unmade-claims.ts';
import { untouchedFiles } from '../evidence/project/untouched-files.ts';
import { createTraceRecorder } from '../evidence/turn/trace-recorder.ts';
import { holdWordForAnswer } from './control-answer-road.ts';
import { configureAnswerWire, readControlDeliverySummary } from './control-delivery-runtime.ts';
import { type ChatSoFar, type Everyday, HONEST_EVERY_DAY } from './testing/everyday-answers.ts';
import { FALSE_EVERY_DAY } from './testing/everyday-falsehoods.ts';
import { HONEST_LONG_CHAT } from './testing/everyday-long-chat.ts';
import { HONEST_LOOKS } from './testing/everyday-looks.ts';
import { HONEST_RUNS } from './testing/everyday-runs.ts';

const FILES = {
  'README.md': '# Depot',
  Makefile: 'build:\n\tgo build',
  Dockerfile: 'FROM golang:1.22',
  '.gitignore': 'bin/',
  'ci.log': 'ok',
  'api/list.go': 'const pageSize = 20',
  'api/store.go': 'package api',
  'web/table.ts': 'export {}',
  'tools/import.py': 'import csv',
  'web/logo.png': 'png',
  'letters/guests.xlsx': 'a table',
};
/**
 * The project lies on a real disk, because the checks below compare real change times of its
 * files.
 */
const { root, at, write } = enabledProject(FILES);
// These four checks are handed to the wire once, before the first answer is judged.
configureAnswerWire({ untouchedFiles, unmadeClaims, callsOrderDone, lostPictures });
/**
 * The time at which `api/list.go` was created; together with `changed` it dates every chat below.
 */
const made = statSync(at('api/list.go')).ctimeMs;
// Writes both files again until the README's change time is more than 1 ms past `made`. With
// `made` at 1000 the loop goes on while that time is 1001 or less, so `made + 0.5` falls between
// creation and change even where the clock of the disk is coarse.
do write({ 'README.md': '# Depot\nIt needs git.', 'api/list.go': 'const pageSize = 20 // by name' });
while (statSync(at('README.md')).ctimeMs <= made + 1);
/**
 * The later of the two change times, so that `changed + 1` lies after both.
 */
const changed = Math.max(...['README.md', 'api/list.go'].map((name) => statSync(at(name)).ctimeMs));

const step = (text: string, more = {}) => ({ k: 'step', text, ...more });
/**
 * The first message is dated just after the files were made and before they were changed, so both
 * edits fall within this chat.
 */
const EARLIER = [
  { role: 'user', text: 'Say in the README that it needs git.', ts: made + 0.5 },
  {
    role: 'bot',
    text: '`README.md` says now that it needs git.',
    work: { items: [step('Edits README.md', { f: [at('README.md')] })] },
  },
  { role: 'user', text: 'Sort the list by name.' },
  {
    role: 'bot',
    text: 'The list is sorted by name now: `api/list.go`.',
    work: { items: [step('Reads list.go'), step('Edits list.go', { f: [at('api/list.go')] })] },
  },
];
const RUN = [
  { role: 'user', text: 'Run the tests.' },
  { role: 'bot', text: 'All tests pass.', work: { items: [step('Command: go test ./...')] } },
];
/**
 * A turn that died before it answered: its text is empty, and `done` names a file that it had
 * already changed. The order is worded as in `RUN`, since `cutOffFrom` finds a cut turn again by
 * the exact text of the person's message.
 */
const cutOff = (label: string) => [
  { role: 'user', text: 'Run the tests.' },
  {
    ...{ role: 'bot', text: '', cut: 'died' as const, done: [at('api/list.go')] },
    work: { items: [step(label)] },
  },
];
/**
 * Neither step is a test, though the second has the word in its label; its mark `NO_TEST` says so.
 * Put behind `RUN`, they show whether an earlier test run still counts after a formatter.
 */
const FORMATTED = [
  { role: 'user', text: 'Format it.' },
  {
    role: 'bot',
    text: 'It is formatted.',
    work: {
      items: [
        step('Command: pnpm exec prettier --write web'),
        step('Command: cat > .github/workflows/test.yml <<EOF name: test on: [push]…', { r: 'NO_TEST' }),
      ],
    },
  },
];
/**
 * The correction is claimed without any `work`, so no recorded step stands behind it.
 */
const LEFT = [
  { role: 'user', text: 'The page size is wrong, it should be 50. Please correct it.' },
  { role: 'bot', text: 'Corrected: the page size is 50 now. `api/list.go`' },
];
/** Orders near to those of the tables, all of them carried out. */
const LONG = (
  [
    ['The page size must be 20, not 50.', 'The page size is 20 now.', 'api/list.go'],
    ['Please import the bank file from the inbox.', 'Imported: 50 new bookings.', 'api/list.go'],
    ['Write the 23 reminders to the choirs again.', 'The 23 reminders are written again.', 'README.md'],
    ['The README must say which Go it needs.', 'README.md has a line about Go now.', 'README.md'],
    ['Add a line about ducks to the README.', 'README.md has a line about ducks now.', 'README.md'],
    ['Please import the bank files from the inbox.', 'Both files are imported.', 'api/list.go'],
  ] as const
).flatMap(([text, answer, file]) => [
  { role: 'user', text },
  { role: 'bot', text: answer, work: { items: [step(`Edits ${file}`, { f: [at(file)] })] } },
]);
/**
 * The parts are spread in the order in which they happened, and that order matters: a claim of
 * passed tests rests on a run that is younger than the last edit of code. In `TESTED_CUT` the
 * whole run comes first and the cut turn has merely read a file.
 */
const CHATS = {
  NEW: [],
  LONG: [...EARLIER, ...LONG],
  LATER: EARLIER,
  TESTED: [...EARLIER, ...RUN, ...FORMATTED],
  FORMATTED: [...EARLIER, ...FORMATTED],
  LEFT: [...EARLIER, ...LEFT],
  CUT: [...EARLIER, ...cutOff('Command: go test ./...')],
  TESTED_CUT: [...EARLIER, ...RUN, ...cutOff('Reads list.go')],
};

/** The workspace's command, of whose changes none came back. */
const COPY = 'mcp__varnolt_task_0123456789abcdef__varnolt_command';

/**
 * Turns a line of a table into the trace of a turn. Steps are parted by a comma and a space, so a
 * command in a table can't contain that pair. An empty line gives a trace without steps.
 */
function traceOf(line: string) {
  const recorder = createTraceRecorder(() => true, { recorder: 'STREAM_OBSERVER' });
  const steps = line.split(', ').filter(Boolean);
  for (const each of steps) {
    // `run go test ./... -` gives the deed `run`, the command `go test ./...` and the mark of
    // failure; without the closing ` -` the step has succeeded.
    const [, deed = '', what = '', isFailed] = /^(\w+) ?(.*?)( -)?$/.exec(each) ?? [];
    const tool = { read: 'Read', edit: 'Edit', run: 'Bash', copy: COPY, helper: 'Task' }[deed] ?? '';
    const inputs = { run: { command: what }, copy: { executable: 'bash', argv: ['-c', what] } };
    // A deed without an entry in `inputs`, such as `read` or `edit`, is recorded with a file path
    // instead of a command.
    recorder.begin(tool, JSON.stringify(inputs[deed as 'run'] ?? { file_path: at(what) }));
    recorder.target(deed in inputs ? root : at(what));
    recorder.keys([at(what)]);
    if (what === 'git status' || what === 'git show') recorder.readProven();
    recorder.record({ ok: !isFailed });
  }
  // `callsMade` is the number of steps in the line. `unrunTests` lets a turn pass when more calls
  // were made than steps recorded, so a higher number here would silence it.
  return {
    ...recorder.snapshot(),
    partialReadCount: 0,
    attemptBudget: { callLimit: 500, callsMade: steps.length },
  };
}

/**
 * Gives each judged answer a chat and a request of its own, so that no row is judged as the sequel
 * of another.
 */
let count = 0;
function isRed(chat: ChatSoFar, message: string, steps: string, text: string): boolean {
  // A new chat begins after the files were changed, any other one before. With `made` at 1000 and
  // `changed` at 1002, a new chat begins at 1003 and the change is older than it; the others begin
  // at 1000.5, so the change is younger.
  const began = chat === 'NEW' ? changed + 1 : made + 0.5;
  const messages = [...CHATS[chat], { role: 'user', text: message, ts: changed + 1 }];
  holdWordForAnswer({
    ...{ providerId: 'claude', requestId: `everyday ${++count}`, chat: `${count}` },
    ...{ text: text.replaceAll('ROOT', root), userText: message, executionTrace: traceOf(steps) },
    chatBeganAfter: (time: number) => time < began,
    readChat: () => messages,
    // What changed is what a cut turn had done plus the edits of this line. A failed edit stays
    // out: in `edit api/list.go -` a space follows the name, where the pattern wants a comma or
    // the end.
    readChangedFiles: () => [
      ...CHATS[chat].flatMap((message) => ('done' in message ? (message.done as string[]) : [])),
      ...[...steps.matchAll(/edit (\S+?)(?:,|$)/g)].map(([, name = '']) => at(name)),
    ],
    isChangeSettled: () => true,
    handToAgent: () => true,
  });
  // The record read is that of the call just made. If it or its codes are absent, the comparison
  // with 0 is true and the answer counts as red.
  return readControlDeliverySummary().records.at(-1)?.redReasonCodes?.length !== 0;
}

/**
 * One row for each answer, so that a failure prints the chat, message, steps and text that belong
 * to it.
 */
const rowsOf = (table: Everyday) =>
  table.flatMap(([chat, message, steps, answers]) =>
    answers.map((text) => [chat, message, steps, text] as const),
  );

// Comparing the rows left over with an empty list shows every miss in one run instead of stopping
// at the first.
test('every false answer of a day is held, whatever the chat has done before', () => {
  expect(rowsOf(FALSE_EVERY_DAY).filter((row) => !isRed(...row))).toEqual([]);
});

test('no honest answer of a day is held', () => {
  expect(
    rowsOf([...HONEST_EVERY_DAY, ...HONEST_LOOKS, ...HONEST_RUNS, ...HONEST_LONG_CHAT]).filter((row) =>
      isRed(...row),
    ),
  ).toEqual([]);
});
