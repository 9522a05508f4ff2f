/*
 * Drives the recorder one call at a time and checks the copy that snapshot gives. The order
 * counts: begin replaces the call in progress, target and keys add to it, and record turns it into
 * steps. Tables beside it pin what the steps rest on, such as the labels of an analysis, the
 * fingerprints that match repeated calls and the outcome read from a tool's answer. The last test
 * leads streamed messages into a journal instead.
 */
import { expect, test } from 'vitest';
import { callFingerprint } from './call-fingerprint.ts';
import { type ActionJournal, appToolOutcome, observeClaudeTaskActions } from './claude-task-actions.ts';
import { createTraceRecorder } from './trace-recorder.ts';
import { hasRootCauseLine } from './turn-rca-lines.ts';

// Evidence counts in the rest of the cause's line or in the three lines below it, blank ones
// included: the second row has it on the third line below, the fourth row on the fourth. An
// ellipsis after the label is the empty template, and the letters before `cause` in `because` rule
// out a label.
test.each([
  ['Cause: a typo. Evidence: line 3.', true],
  ['**Root cause**: a typo\n\n\n- `Evidence`： line 3', true],
  ['Причина: опечатка\nДоказательство: строка 3', true],
  ['Cause: a typo\n\n\n\nEvidence: line 3', false],
  ['Write "Cause: … Evidence: ..." first', false],
  ['because: it is so. Evidence: none', false],
  ['Evidence: line 3. Cause: a typo.', false],
])('%j is an analysis: %s', (text, isOne) => expect(hasRootCauseLine(text)).toBe(isOne));

// A repeated call must match although its description or the order of its top-level keys changed.
// Nested order still makes another call, and so does a space in arguments that are no object.
test.each([
  ['{"command":"ls","description":"a"}', '{ "description":"b", "command":"ls" }', true],
  ['{"command":"ls","timeout":1}', '{"command":"ls","timeout":2}', false],
  ['{"a":{"x":1,"y":2}}', '{"a":{"y":2,"x":1}}', false],
  ['[1,2]', '[1, 2]', false],
])('%s and %s are the same call: %s', (one, other, isSame) => {
  expect(callFingerprint('Bash', one) === callFingerprint('Bash', other)).toBe(isSame);
});

test.each([
  ['Bash', { command: 'npm test' }, { runClass: 'TEST' }],
  [
    'varnolt_command',
    { executable: 'npm', argv: ['run', 'build'] },
    { toolRef: 'TOOL-ENGINE-COMMAND', runClass: 'BUILD' },
  ],
  ['Bash', { command: 'cd web && CI=1 timeout 60 npx vitest run 2>&1 | tail' }, { runClass: 'TEST' }],
  [
    'varnolt_command',
    { executable: 'bash', argv: ['-c', 'cd /shop && pnpm build && pnpm test 2>&1 | tail -40'] },
    { runClass: 'BUILD', alsoRuns: 'TEST' },
  ],
  ['Bash', { command: 'timeout 5 grep test x' }, { runClass: undefined, operandRefs: undefined }],
  ['Bash', { command: 'npm start' }, { runClass: undefined }],
  ['Bash', { command: 'cargo test | grep result; cargo run -q -- bill 7' }, { runClass: 'TEST' }],
  ['Bash', { command: 'git add -A && git -C . commit -m "rm x"' }, { leftDeeds: ['COMMIT'] }],
  [
    'varnolt_command',
    { executable: 'sh', argv: ['-c', 'rm a; npm i b'] },
    { leftDeeds: ['DELETE', 'INSTALL'] },
  ],
  ['varnolt_file_move', { path: '/a', to: '/b' }, { leftDeeds: ['DELETE'] }],
  ['fileChange:other', [['/a', '']], { leftDeeds: ['DELETE'] }],
  ['Bash', { command: 'git status; npm ls' }, { leftDeeds: undefined }],
  ['webSearch', { query: 'q', url: null }, { sourceWord: 'OFFICIAL' }],
  ['WebFetch', { url: 'https://GO.dev/doc/install' }, { sourceWord: 'OFFICIAL' }],
  ['WebFetch', { url: 'go.dev/doctor' }, { sourceWord: undefined }],
  ['WebFetch', { url: 'https://nodejs.org@notnodejs.org/' }, { sourceWord: undefined }],
  ['WebSearch', { allowed_domains: ['api.nodejs.org'] }, { sourceWord: 'OFFICIAL' }],
  ['WebSearch', { allowed_domains: ['nodejs.org', 'forum.example'] }, { sourceWord: undefined }],
  ['mcp__varnolt_task_0123456789abcdef__varnolt_task_accept', {}, { toolRef: 'TOOL-ACCEPT-TASK' }],
  ['mcp__notes__varnolt_task_accept', {}, { toolRef: 'TOOL-ENGINE-OTHER' }],
  ['constructor', {}, { toolRef: 'TOOL-ENGINE-OTHER' }],
])('the observer marks %s %j', (name, args, marks) => {
  const recorder = createTraceRecorder(null, { recorder: 'STREAM_OBSERVER' });
  recorder.begin(name, JSON.stringify(args));
  recorder.record({ ok: true });
  // toMatchObject wants an expected key to exist even where its value is undefined, so without
  // these fillers a row that expects no mark would fail on a step that leaves it out.
  const unmarked = {
    runClass: undefined,
    sourceWord: undefined,
    leftDeeds: undefined,
    operandRefs: undefined,
  };
  expect({ ...unmarked, ...recorder.snapshot().steps[0] }).toMatchObject(marks);
});

// `/tmp/sum.py` is in /tmp and outside the allowed folder, so the held write is recorded as a
// read. `/tmp/shop/sum.py` is allowed and `/home/a/sum.py` isn't in /tmp, so both stay writes.
test('a script that the agent could not write for itself is no proposal of a change', () => {
  const recorder = createTraceRecorder((path) => path.startsWith('/tmp/shop/'), {
    recorder: 'STREAM_OBSERVER',
  });
  for (const path of ['/tmp/sum.py', '/tmp/shop/sum.py', '/home/a/sum.py']) {
    recorder.begin('Write', JSON.stringify({ file_path: path }));
    recorder.target(path);
    recorder.record({ heldByDoor: true });
  }
  const refs = recorder.snapshot().steps.map(({ toolRef }) => toolRef);
  expect(refs).toEqual(['TOOL-ENGINE-READ', 'TOOL-ENGINE-WRITE', 'TOOL-ENGINE-WRITE']);
});

// The whole line comes first, without its run class, so that its failure says nothing against
// tests that passed; each told run follows with its own class and end. In the second row one run
// was told and it ended with 0, so it can't stand for the failed line, which is split as well.
test.each([
  [
    'npx vitest run; npx tsc | head',
    { 'npx vitest run': 0, 'npx tsc': 2 },
    [
      ['SUCCEEDED', 'TEST'],
      ['FAILED', 'BUILD'],
    ],
  ],
  ['npx vitest run; cat missing.txt', { 'npx vitest run': 0 }, [['SUCCEEDED', 'TEST']]],
])(
  'of the line `%s`, which failed, each run has an end of its own, where the shell told them',
  (line, ends, told) => {
    const recorder = createTraceRecorder(() => true);
    recorder.begin('varnolt_command', JSON.stringify({ executable: 'sh', argv: ['-c', line] }));
    const runs = Object.entries(ends).map(([command, exitCode]) => ({ command, folder: '/p', exitCode }));
    recorder.record({ executionOutcome: 'FAILED', runs });
    const steps = recorder.snapshot().steps.map(({ outcome, runClass }) => [outcome, runClass]);
    expect(steps).toEqual([['FAILED', undefined], ...told]);
  },
);

// Errors are remembered by fingerprint, for the line and for each run. In the first row the first
// call counts 3 steps; the later two fail without that error, so their steps become READ and drop
// out. The same error twice gives 2 × 3 = 6, and so do two failures with no error to mend.
test.each([
  ['refuses on purpose what it was to refuse', ['NameError: re', undefined, undefined], 1],
  ['breaks off by the same error', ['NameError: re', 'NameError: re'], 2],
  ['refuses it twice, and never broke off', [undefined, undefined], 2],
])('a program that %s has failed as often as it surely did', (_, ends, failures) => {
  const recorder = createTraceRecorder(() => true);
  const commands = ['python3 log.py 2026-13', 'python3 log.py 2026-1'];
  for (const error of ends) {
    recorder.begin(
      'varnolt_command',
      JSON.stringify({ executable: 'sh', argv: ['-c', commands.join('; ')] }),
    );
    const end = { folder: '/p', exitCode: 2, isDeed: true, ...(error && { error }) } as const;
    recorder.record({ executionOutcome: 'FAILED', runs: commands.map((command) => ({ command, ...end })) });
  }
  const counted = recorder.snapshot().steps.filter(({ callEffect }) => callEffect !== 'READ');
  // The line itself, and each of its runs.
  expect(counted).toHaveLength(failures * 3);
});

// A retry may change the shell, the folder and the options, yet the reference of `a/b` links it to
// the first try.
test('another form of a command is known by what it works on', () => {
  const operandRefsOf = (command: object) => {
    const recorder = createTraceRecorder(null, { recorder: 'STREAM_OBSERVER' });
    recorder.begin('varnolt_command', JSON.stringify(command));
    recorder.record({ ok: true });
    return recorder.snapshot().steps[0]?.operandRefs;
  };
  const first = operandRefsOf({ executable: 'mkdir', argv: ['a/b'] });
  expect(first).toHaveLength(1);
  expect(operandRefsOf({ executable: 'sh', argv: ['-c', 'cd web && mkdir -p a/b'] })).toEqual(first);
  expect(operandRefsOf({ executable: 'mkdir', argv: ['a'] })).not.toEqual(first);
});

test.each(['STREAM_OBSERVER', 'TOOL_RUNNER'] as const)(
  'what a command may not do, a tool of the person may have done instead (%s)',
  (kind) => {
    const recorder = createTraceRecorder(null, { recorder: kind });
    const deedsAfter = (name: string, args: object, ok: boolean) => {
      recorder.begin(name, JSON.stringify(args));
      recorder.record({ ok });
      return recorder.snapshot().steps[0]?.leftDeeds;
    };
    // The recorder is shared, so the first step stays the refused commit. One success of an
    // outside tool drops leftDeeds from the steps, and it is noted before the recorder gives up on
    // a name without a tool ref, so it holds for the runner too.
    expect([
      deedsAfter('varnolt_command', { executable: 'git', argv: ['commit'] }, false),
      deedsAfter('mcp__git__commit', {}, false),
      deedsAfter('mcp__git__commit', {}, true),
    ]).toEqual([['COMMIT'], ['COMMIT'], undefined]);
  },
);

test('the runner counts what left the folders, also past the last step that it keeps', () => {
  const recorder = createTraceRecorder((path) => path === '/p', { readAnywhere: (path) => path === '/docs' });
  const call = (name: string, path: string, result: object, keys: string[] = []) => {
    recorder.begin(name, '{}');
    recorder.target(path);
    recorder.keys(keys);
    recorder.record(result);
  };
  call('read_file', '/docs', { ok: true, humanAnswer: true }, ['/docs']);
  call(
    'edit_file',
    '/docs',
    { ok: true },
    Array.from({ length: 33 }, (_, n) => `/${n}`),
  );
  call('edit_file', '/out', { ok: false, heldByDoor: true });
  call('varnolt_command', '/out', { ok: false, executionOutcome: 'UNKNOWN' });
  call('no_such_tool', '/out', { ok: true });
  // The unknown tool left no step. The edit's 33 keys are too many to be kept, and the steps
  // without keys have no targetRefs either.
  expect(recorder.snapshot().steps.map(({ targetRefs }) => targetRefs?.length)).toEqual([
    1,
    undefined,
    undefined,
    undefined,
  ]);
  expect([
    recorder.snapshot('Cause: a. Evidence: b.').rootCauseMarks,
    recorder.snapshot().rootCauseMarks,
  ]).toEqual([[4], undefined]);
  // Four steps stand, so 508 more fill the record to 512 with nothing cut; the read after them
  // finds no room.
  for (let step = 4; step < 512; step++) call('list_files', '/p', { ok: true });
  expect(recorder.snapshot().truncated).toBe(false);
  call('read_file', '/out', { ok: false });
  // Performed is the edit in /docs, which may be read but not changed. Refused are the held edit
  // and the failed read past the limit, since a step is counted here before the recorder checks
  // for room.
  const scopeBoundary = { performedOutsideScope: 1, refusedOutsideScope: 2, unknownOutsideScope: 1 };
  expect(recorder.snapshot()).toMatchObject({
    truncated: true,
    failedReadCount: 1,
    externalFactMarks: [0],
    scopeBoundary,
  });
  // The agent read it after all, such as a long file in portions.
  call('read_file', '/out', { ok: true });
  expect(recorder.snapshot().failedReadCount).toBe(0);
});

test('a file that was asked for by a part of its path was never opened, and did not fail to be read', () => {
  const recorder = createTraceRecorder(() => true);
  const failedAfter = (path: string, ok: boolean) => {
    recorder.begin('read_file', JSON.stringify({ path }));
    // A relative path gives no target, and a failed read without one isn't remembered. The full
    // path then counts as 1 until its own success takes it out.
    recorder.target(path.startsWith('/') ? path : undefined);
    recorder.record({ ok });
    return recorder.snapshot().failedReadCount;
  };
  expect([
    failedAfter('./docs/a.md', false),
    failedAfter('/p/docs/a.md', false),
    failedAfter('/p/docs/a.md', true),
  ]).toEqual([0, 1, 0]);
});

/**
 * Two rows share this answer: after `node make.js` it is held, after a test run the command's own
 * success decides.
 */
const LEFT_OUT = {
  ...{ ok: false, started: true, outcome: 'UNKNOWN' },
  value: { commandOutcome: 'SUCCEEDED', publication: 'NOT_APPLIED', doorWord: 'Read it first.' },
};

test.each<[unknown, string | null, object?]>([
  [{ ok: false, code: 'HELD' }, 'HELD_BY_DOOR'],
  [{ ok: true, started: false }, 'HELD_BY_DOOR'],
  [{ ok: false, code: 'EXIT', outcome: 'FAILED' }, 'FAILED'],
  [{ ok: false, started: true, outcome: 'UNKNOWN', value: { doorWord: 'Read it first.' } }, 'HELD_BY_DOOR'],
  [{ ok: false, started: true, outcome: 'UNKNOWN', value: { refusal: { at: 'command' } } }, 'HELD_BY_DOOR'],
  [{ ok: false, started: true, outcome: 'UNKNOWN', value: { recoveryRef: 'a' } }, 'UNKNOWN'],
  [{ ok: true }, 'SUCCEEDED'],
  ['no record', null],
  [LEFT_OUT, 'HELD_BY_DOOR', { executable: 'node', argv: ['make.js'] }],
  [LEFT_OUT, 'SUCCEEDED', { executable: 'bash', argv: ['-c', 'CI=1 npm test'] }],
])('the answer %j of a tool of the workspace is %s', (answer, outcome, call) => {
  const block = { tool_use_id: 'a', content: [{ type: 'text', text: JSON.stringify(answer) }] };
  // With an empty set the call isn't known as one to judge, so the second result is null in each
  // row.
  const outcomeFor = (...ids: string[]) => appToolOutcome(block, new Set(ids), JSON.stringify(call));
  expect([outcomeFor('a'), outcomeFor()]).toEqual([outcome, null]);
});

test('the calls of Claude go into the journal of its task; what can’t be written marks it incomplete', () => {
  const refs: string[] = [];
  const written: unknown[] = [];
  const journal: ActionJournal = {
    begin(ref, kind, input) {
      // Thrown before anything is pushed, so the Edit leaves just the mark of incompleteness.
      if (kind === 'FILE_CHANGE') throw new Error('full');
      refs.push(ref);
      written.push(kind, input);
    },
    // Both calls have the id `a`, and their parent tells them apart. The position shows which one
    // ended: 1 is the Read under a parent, 0 the Bash.
    finish: (ref, outcome) => written.push(refs.indexOf(ref), outcome),
    markIncomplete: () => void written.push('incomplete'),
  };
  const observe = (type: string, content: object[], more = {}) =>
    observeClaudeTaskActions(
      type === 'user' ? journal : null,
      { type, session_id: 's', message: { content }, ...more },
      ['own'],
      () => journal,
      (id) => id === 'a',
    );
  const use = (name: string, input?: object) => ({ type: 'tool_use', id: 'a', name, input });
  const sub = { parent_tool_use_id: 'parent' };
  observe('assistant', [use('own'), use('Bash', { command: 'ls', description: 'List' })]);
  observe('assistant', [use('Read')], sub);
  observe('assistant', [use('Read')], { isReplay: true });
  observe('user', [{ type: 'tool_result', tool_use_id: 'a' }], sub);
  observe('user', [{ type: 'tool_result', tool_use_id: 'a', is_error: true }]);
  observe('assistant', [use('Edit'), use('Read')]);
  expect(written).toEqual([
    ...['COMMAND', { name: 'Bash', input: { command: 'ls' } }, 'TOOL', { name: 'Read', input: null }],
    ...[1, 'SUCCEEDED', 0, 'DECLINED', 'incomplete'],
  ]);
});
