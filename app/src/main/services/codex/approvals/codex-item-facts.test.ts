/*
 * Checks how approval requests are tied to what the server announced earlier, and how ended calls
 * are given an outcome. The approval tests feed items into a turn's memory first and then ask for
 * an approval, because a binding looks up only what was noted on that same turn object. The later
 * tests cover answers given to outside tools and the reading of a command's exit code, where code
 * 1 can be a failure or a good answer.
 */
import { expect, test } from 'vitest';
import type { Frame } from '../server/codex-frames.ts';
import { commandOutcome, fileChangeStep } from '../stream/codex-item-outcomes.ts';
import { bindCommandApproval, bindFileChangeApproval, notePendingItem } from './codex-item-facts.ts';
import { mcpCallPastDoor, mcpToolApproval, mcpToolOutcome, noteMcpAnswer } from './codex-mcp-approvals.ts';

const place = { threadId: 't', turnId: 'n' };
/**
 * Each call makes a new object. The pending memory is keyed by the turn object itself, so tests
 * with equal ids still share nothing.
 */
const createTurn = () => ({ ...place, finished: false, toolDone: new Set<string>() });
const ls = { id: 'c1', type: 'commandExecution', status: 'inProgress', command: 'ls', cwd: '/p' };
/**
 * Items are noted in the order given, which matters when one id comes twice or when an end follows
 * a start.
 */
const noted = (...items: Frame[]) => {
  const turn = createTurn();
  for (const item of items) notePendingItem(turn, { ...place, item });
  return turn;
};
/**
 * Names the item without repeating its command or folder, so a successful binding has to fill both
 * in from the announcement.
 */
const asked = { ...place, itemId: 'c1', environmentId: 'local' };

// Each row holds a name, the items noted, the request and the expected binding. With one id for
// two commands, `rm x` spoils the entry for `ls`, and the third item, `ls` again, does not restore
// it. A request with an approvalId comes back as it was, even though its command `x` differs from
// the announced `ls`.
test.each<[string, Frame[], Frame, Frame | null]>([
  ['the announced command', [ls], asked, { ...asked, command: 'ls', cwd: '/p' }],
  ['another command under its name', [ls], { ...asked, command: 'rm -rf /' }, null],
  ['another folder', [ls], { ...asked, command: 'ls', cwd: '/' }, null],
  ['an item that never began', [], asked, null],
  ['an item of another turn', [ls], { ...asked, turnId: 'other' }, null],
  ['a command that has ended', [ls, { ...ls, status: 'completed' }], asked, null],
  ['one id for two commands', [ls, { ...ls, command: 'rm x' }, ls], asked, null],
  [
    'a part of a command',
    [ls],
    { ...asked, approvalId: 'a', command: 'x' },
    { ...asked, approvalId: 'a', command: 'x' },
  ],
  [
    'a null where nothing is meant',
    [ls],
    { ...asked, approvalId: null },
    { ...asked, approvalId: null, command: 'ls', cwd: '/p' },
  ],
])('an approval binds to what was announced: %s', (_name, items, params, bound) =>
  expect(bindCommandApproval(noted(...items), params)).toEqual(bound),
);

test('a full memory refuses what it can’t hold, and an ended item makes room', () => {
  // Ids run from c0 to c64, one more than the 64 that a turn holds, so c64 is the one left out.
  const items = Array.from({ length: 65 }, (_, index) => ({ ...ls, id: `c${index}` }));
  const turn = noted(...items);
  const last = { ...asked, itemId: 'c64' };
  expect(bindCommandApproval(turn, last)).toBeNull();
  // The end of c0 frees one place. c64 must then be announced again, since its first announcement
  // was dropped and not queued.
  notePendingItem(turn, { ...place, item: { ...ls, id: 'c0', status: 'completed' } });
  notePendingItem(turn, { ...place, item: items[64] });
  expect(bindCommandApproval(turn, last)).not.toBeNull();
});

test('a patch is judged by the announced changes', () => {
  const changes = [{ path: '/p/a', kind: { type: 'add' }, diff: 'x' }];
  const turn = noted({ id: 'f1', type: 'fileChange', status: 'inProgress', changes });
  const params = { ...place, itemId: 'f1' };
  expect(bindFileChangeApproval(turn, params)).toEqual({ ...params, fileChanges: changes });
  // An empty list is still a claim and differs from the one announced change, whereas a request
  // without any list is accepted.
  expect(bindFileChangeApproval(turn, { ...params, changes: [] })).toBeNull();
  expect(fileChangeStep({ changes })).toMatchObject({ name: 'fileChange:add', paths: ['/p/a'] });
});

/**
 * Calls made here differ only in their id, so server, tool and arguments alone can't tell two of
 * them apart.
 */
const call = (id: string) => ({
  id,
  type: 'mcpToolCall',
  status: 'inProgress',
  server: 'notes',
  tool: 'read',
  arguments: { path: '/p/a' },
});
const prompt = {
  ...place,
  mode: 'form',
  serverName: 'notes',
  _meta: { codex_approval_kind: 'mcp_tool_call', tool_params: { path: '/p/a' } },
};
/**
 * Null means that an approval was recognised but no single call fits; undefined means that the
 * request was not taken for a tool approval at all.
 */
const itemOf = (turn: ReturnType<typeof createTurn>, params: Frame = prompt) =>
  mcpToolApproval('mcpServer/elicitation/request', params, turn)?.itemId;

test('a question about an outside tool binds to one call that nobody has answered yet', () => {
  const turn = noted(call('m1'), call('m2'));
  expect(itemOf(turn)).toBeNull();
  // With m1 answered, m2 is the only open call that fits the prompt.
  noteMcpAnswer(turn, 'm1', true);
  expect(itemOf(turn)).toBe('m2');
  expect(itemOf(turn, { ...prompt, _meta: {} })).toBeUndefined();
  // In this form the question's id ends with the id of the call, so no comparison of arguments is
  // needed to find m2.
  const questions = [{ id: 'mcp_tool_call_approval_m2' }];
  const ask = (params: Frame) =>
    mcpToolApproval('item/tool/requestUserInput', { ...place, questions, ...params }, turn);
  expect(ask({})?.reply(true)).toEqual({ answers: { mcp_tool_call_approval_m2: { answers: ['Allow'] } } });
  // The itemId says m1 while the question says m2, so the approval names no call.
  expect(ask({ itemId: 'm1' })?.itemId).toBeNull();
});

test('a call that ran without a question is seen, and a running one keeps its answer', () => {
  const turn = createTurn();
  // Only m0 is refused, and only m0 stays out of toolDone. Its answer must outlast the 299 later
  // ones, because it is still needed when the call ends.
  for (let index = 0; index < 300; index += 1) {
    noteMcpAnswer(turn, `m${index}`, index !== 0);
    if (index > 0) turn.toolDone.add(`m${index}`);
  }
  const ended = (id: string) => ({ ...call(id), status: 'completed' });
  expect([mcpCallPastDoor(turn, ended('m0')), mcpCallPastDoor(turn, ended('new'))]).toEqual([false, true]);
  // The refusal counts for more than the status `completed` that the server reports.
  expect(mcpToolOutcome(turn, ended('m0'))).toBe('DECLINED');
  expect(mcpToolOutcome(turn, ended('m299'))).toBe('SUCCEEDED');
});

/**
 * Exit code 1 without output is how grep and rg report that nothing matched.
 */
const searched = { status: 'completed', exitCode: 1, aggregatedOutput: '' };

// Code 1 counts as success only where it can come from nothing but a search or a comparison. In
// `go test; rg oldName` the test run's own failure could go unseen, and in `cd wep 2>/dev/null &&
// rg oldName` the 1 may come from `cd`. Where a redirect silences only the last grep, an error of
// the first rg would still show, so that row succeeds.
test.each([
  [{ status: 'completed', exitCode: 0 }, 'SUCCEEDED'],
  [{ status: 'completed', exitCode: 2 }, 'FAILED'],
  [{ status: 'completed', exitCode: 0.5 }, 'UNKNOWN'],
  [{ status: 'completed' }, 'UNKNOWN'],
  [{ status: 'declined' }, 'DECLINED'],
  [{ status: 'failed' }, 'FAILED'],
  // After a rename, a search that finds nothing is the good answer.
  [{ ...searched, command: "/bin/bash -lc 'cd web && rg oldName src'" }, 'SUCCEEDED'],
  [{ ...searched, command: `/bin/bash -lc "rg 'old|Old' | grep -v test 2>/dev/null"` }, 'SUCCEEDED'],
  [
    {
      ...searched,
      command: "/bin/bash -lc 'grep -rc oldName src'",
      aggregatedOutput: 'src/a.ts:0\nsrc/b.ts:0\n',
    },
    'SUCCEEDED',
  ],
  [{ ...searched, command: "/bin/bash -lc 'rg oldName'", exitCode: 2 }, 'FAILED'],
  [
    { ...searched, command: "/bin/bash -lc 'cd wep && rg a'", aggregatedOutput: 'cd: wep: No such' },
    'FAILED',
  ],
  [{ ...searched, command: "/bin/bash -lc 'cd wep 2>/dev/null && rg oldName'" }, 'FAILED'],
  [{ ...searched, command: "/bin/bash -lc '(cd wep && rg oldName) 2>/dev/null'" }, 'FAILED'],
  [{ ...searched, command: "/bin/bash -lc 'rg oldName wep 2>/dev/null | grep -v test'" }, 'FAILED'],
  [{ ...searched, command: "/bin/bash -lc 'go test; rg oldName'" }, 'FAILED'],
  [{ ...searched, command: "/bin/bash -lc 'rg oldName && go test'" }, 'FAILED'],
  [{ ...searched, command: "/bin/bash -lc 'go test | grep ok'" }, 'FAILED'],
  [{ ...searched, command: `/bin/bash -lc 'rg "$(go test)"'` }, 'FAILED'],
  [{ ...searched, command: "/bin/bash -lc 'diff expected.txt out.txt'" }, 'SUCCEEDED'],
  // The server calls each of them failed.
  [{ ...searched, status: 'failed', command: "/bin/bash -lc 'git diff --quiet'" }, 'SUCCEEDED'],
])('a command that ended %j', (fields, outcome) =>
  expect(commandOutcome({ type: 'commandExecution', ...fields })).toBe(outcome),
);
