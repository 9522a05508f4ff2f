import { basename, dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { readReview } from '../../../shared/card-review.ts';
import type { AgentChange } from '../evidence/changes/agent-change-facts.ts';
import * as throat from './control-action-throat.ts';
import { lastRecord, NO_TASK, openTurn } from './testing/turn.ts';

const TREE = { 'src/greet.js': "export const greet = () => 'helo';\n" };
const SECRET = `sk-ant-api03-${'a1B2'.repeat(12)}`;
const BY_A_GUARD = expect.stringMatching(/^(?!The application could not)./);
const editOf = (path: string, newText = 'hello'): AgentChange => ({
  kind: 'EDIT',
  path,
  oldTexts: ['helo'],
  oldLineEnd: null,
  newText,
  format: 'REPLACEMENTS',
});

test('a change is held until its file was read, and then goes on with its record', () => {
  const { at, fields, read } = openTurn(TREE);
  const asked = { ...fields, change: editOf(at('src/greet.js')) };
  expect(throat.holdWordForChange(asked)).toContain('greet.js');
  expect(lastRecord()).toMatchObject({
    journalReason: 'HELD_DOOR_WORD',
    checkReasonCodes: expect.arrayContaining([expect.stringContaining('G10')]),
  });
  read('src/greet.js');
  expect(throat.holdWordForChange(asked)).toBeNull();
  expect(lastRecord()).toMatchObject({
    journalReason: 'DELIVERED_AS_JUDGED',
    handoff: 'HANDED_TO_MODEL',
    acknowledgedSinkRefs: [],
  });
  expect(JSON.stringify(lastRecord())).not.toContain('greet');

  const anew = { ...editOf(at('src/new.js')), kind: 'CREATE' as const };
  expect(throat.holdWordForOwnTool({ ...fields, change: anew })).toMatch(
    /^Nothing was changed.*varnolt_file_create/,
  );
  expect(lastRecord()).toMatchObject({ journalReason: 'HELD_DOOR_WORD', phase: 'CREATE_PROPOSAL' });

  expect(throat.holdWordForChange({ ...asked, providerId: 'ollama' })).toContain('could not judge');
  expect(lastRecord()?.journalReason).toBe('CONTROL_ROUTE_UNKNOWN');
});

test('one yes approves one change, as it was shown, and never a secret', () => {
  const { fields, intent } = openTurn(TREE);
  const outside = join(tempFolder(), 'notes.md');
  const prepare = (newText?: string) =>
    throat.prepareChangePermission({ ...fields, change: editOf(outside, newText) });
  const once = prepare();
  expect([once.holdBeforeCard?.(), once()]).toEqual([null, null]);
  expect(lastRecord()?.journalReason).toBe('OUTSIDE_CHANGE_BY_USER_WORD');
  expect(once()).toContain('could not identify the changes');
  expect(prepare(SECRET)()).toEqual(BY_A_GUARD);
  const stale = prepare();
  intent.contractHash = 'another';
  expect(stale()).toContain('changed while permission was open');
});

test("an agent's own tool changes nothing outside the projects, but for where the person may be asked", () => {
  const { at, fields } = openTurn(TREE);
  const folder = tempFolder();
  const mayAsk = (path: string) => path.startsWith(join(folder, 'work'));
  const [elsewhere, work] = [join(folder, 'notes.md'), join(folder, 'work/notes.md')];
  const hold = (...paths: string[]) =>
    throat.holdWordForOwnTool({ ...fields, changes: paths.map((path) => editOf(path)) }, mayAsk);
  expect(hold(work)).toBeNull();
  for (const paths of [[elsewhere], [work, elsewhere]])
    expect(hold(...paths)).toMatch(/^Nothing was done.*open projects/);
  expect(lastRecord()).toMatchObject({ journalReason: 'HELD_DOOR_WORD', phase: 'EDIT_PROPOSAL' });
  expect(hold(elsewhere, at('src/greet.js'))).toContain('varnolt_file_edit');
  const documentMoves = [{ from: elsewhere, to: null }];
  expect(throat.holdWordForOwnTool({ ...fields, changes: [], documentMoves }, mayAsk)).toContain(
    'open projects',
  );
});

test('a patch that can not be read, or moves into a secret name, is held whole', () => {
  const { at, fields } = openTurn(TREE);
  expect(throat.holdWordForPatch({ ...fields, changes: null })).toContain(
    'could not verify the complete patch',
  );
  expect(throat.holdWordForPatch({ ...fields, changes: [], moveTargets: [at('.env')] })).toContain(
    'may not land',
  );
});

test.each<[string, boolean, RegExp | null, boolean]>([
  ['cat src/greet.js', false, null, false],
  ['touch a.md', false, /plan/, false],
  ['npm test', false, /varnolt_command.*needs no plan/, false],
  ['git add -A && git commit -m "Greet"', false, /give the user this command/, false],
  ['git commit -am "Greet" && touch a.md', false, /propose a plan/, false],
  ['touch a.md', true, /varnolt_command/, false],
  ['npm test', true, /varnolt_command/, false],
  ['pytest', true, /varnolt_command/, false],
  ['cargo build', true, /varnolt_command/, false],
  ['. ./env.sh; npm test', true, /hides what it runs/, false],
  ['curl -s localhost:3000/health', true, null, false],
  ['npm run dev', true, null, true],
  ['cargo run & sleep 5; curl localhost:3000', true, /varnolt_command/, true],
  ['npx playwright test', true, null, true],
  ['npm install left-pad', true, /no agent can .*install packages/, true],
])('the line "%s" (under a task: %s)', (command, hasTask, word, needsPerson) => {
  const { fields, intent } = openTurn(TREE, 'auto');
  if (!hasTask) Object.assign(intent, NO_TASK);
  const check = throat.prepareStepPermission({ ...fields, command });
  expect(check.requiresPermission).toBe(needsPerson);
  expect(check.holdBeforeCard?.()).toEqual(word && expect.stringMatching(word));
  if (!needsPerson)
    expect(throat.holdWordForStep({ ...fields, command })).toEqual(word && expect.stringMatching(word));
});

test('a search for names that another program printed goes to our command, where no card stops the agent', () => {
  const { fields, root } = openTurn(TREE, 'auto');
  const check = (command: string) =>
    throat.prepareStepPermission({ ...fields, command, stepTargets: ['/'], executionContext: { cwd: root } });
  const line = `for n in $(awk '{print $1}' src/greet.js); do grep -rqw "$n" src; done`;
  expect(check(line).holdBeforeCard?.()).toContain('varnolt_command');
  // Here the person is asked for the very place.
  expect([check('ls /').requiresPermission, check('ls /').holdBeforeCard?.()]).toEqual([true, null]);
});

test('who searches the folder around the projects is told their names first, and the person is asked only after that', () => {
  const { fields, root } = openTurn(TREE, 'auto');
  const around = dirname(root);
  const search = {
    command: `cd ${around} && grep -rn greet ${basename(root)}/src`,
    stepTargets: [root, around],
  };
  const check = () => throat.prepareStepPermission({ ...fields, ...search }).holdBeforeCard?.();
  expect([check(), check()]).toEqual([expect.stringContaining(`these folders in it are: ${root}.`), null]);
});

test('the card shows the line that a login shell runs, without the shell and its quotes', () => {
  const line = `npm start & sleep 5; curl -d '{"a":1}' localhost:3000`;
  const command = `/bin/bash -lc ${JSON.stringify(line)}`;
  const check = throat.prepareStepPermission({ ...openTurn(TREE).fields, command, effectCommand: line });
  expect(readReview(check)?.action).toBe(line);
});

test('a read outside the folders needs the exact yes, which serves once and only for the history that was shown', () => {
  const { fields } = openTurn(TREE, 'auto');
  const path = join(tempFolder(), 'notes.md');
  const callArgs = JSON.stringify({ file_path: path });
  const asked = {
    ...fields,
    command: callArgs,
    callName: 'Read',
    callArgs,
    readOnlyTool: true,
    stepTargets: [path],
  };
  expect(throat.holdWordForStep({ ...asked, cardlessStep: true })).toContain('panel');

  const once = throat.prepareStepPermission(asked);
  expect(once.requiresPermission).toBe(true);
  expect(readReview(once)?.action).toBe(path);
  fields.steps.note('Grep', '{}', 'SUCCEEDED');
  expect([once(), once()]).toEqual([null, BY_A_GUARD]);
  const stale = throat.prepareStepPermission(asked);
  fields.steps.note('Read', callArgs, 'FAILED');
  expect(stale()).toEqual(BY_A_GUARD);
});
