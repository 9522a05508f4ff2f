/*
 * Plays approval requests against a scripted server and checks the decision sent back, the cards
 * shown and the words steered to the agent. A test describes its case as a `Scene`, and `played`
 * turns that into a policy file, a door and cards that answer from the scene, and one announced
 * action. The approval code between them is the real one. `beforeEach` sets `data` and `project`,
 * while `server` and `engine` exist only once `played` has run, so direct use of `askToRun` or
 * `replyTo` has to come after it. The last table calls the patch check alone.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import * as permPolicy from '../../access/perm-policy.ts';
import * as edits from '../../edits/provider-edits.ts';
import { configureChatFiles } from '../../engines/chat-files.ts';
import { configurePlaces } from '../../files/index.ts';
import { engineOn, type TestEngine } from '../testing/codex-fixture.ts';
import { type ScriptedServer, scriptedServer, turnFrames } from '../testing/codex-server-fixture.ts';
import { patchBulkSafe } from './codex-approval-info.ts';
import type { CardAnswer, DoorCheck, PermissionCards, StepDoorFields } from './codex-door.ts';

let data: string;
let project: string;
let engine: TestEngine;
let server: ScriptedServer;

// The project lies inside the data folder and is the only enabled root, so `../.env` or `uploads`
// is outside what the agent may freely touch.
beforeEach(() => {
  data = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', data);
  project = join(data, 'project');
  mkdirSync(project);
  configurePlaces({ getEnabledRoots: () => [project] });
});
afterEach(() => {
  engine.killAppServer();
  configurePlaces({ getEnabledRoots: () => [] });
  // Has to come before the policy is loaded again, or `init` would still look into this test's
  // folder and keep the mode that its scene wrote.
  vi.unstubAllEnvs();
  permPolicy.init();
});

interface Scene {
  readonly mode?: 'ask' | 'auto';
  readonly level?: string;
  readonly command?: string;
  /** An outside tool instead of the command. */
  readonly tool?: string;
  /** The GPT subscription instead of Codex. */
  readonly isGpt?: boolean;
  /** The door's word before a card, and after a yes. */
  readonly held?: string;
  readonly heldAfter?: string;
  readonly check?: Partial<DoorCheck>;
  /**
   * A plain no unless given, so an 'accept' without an `answer` in the scene can't come from the
   * person.
   */
  readonly answer?: CardAnswer;
  /** What the person says with it. */
  readonly beside?: string;
}

const place = { threadId: 'thread-1', turnId: 'n' };
const { begins } = turnFrames('thread-1', 'n');

/**
 * Announces the command and then asks for it. The request carries no command of its own, only the
 * `itemId`, so the approval has to find the line in the announcement. Request 0 belongs to item
 * `c1`, request 1 to `c2`.
 */
function askToRun(command: string, id: number): void {
  const itemId = `c${id + 1}`;
  server.say(begins({ id: itemId, type: 'commandExecution', command, cwd: project }), {
    id,
    method: 'item/commandExecution/requestApproval',
    params: { ...place, itemId, environmentId: 'local' },
  });
}

/**
 * An answer has the id but no `method`; a request from the client that happens to use the same
 * number is thus passed over.
 */
const replyTo = (asked: number) => server.heard.find(({ id, method }) => id === asked && !method);

/** One action from its announcement to its answer: the decision, the cards shown, and what the agent was told. */
async function played({ mode = 'ask', level = 'folder', command = 'make', tool, ...scene }: Scene) {
  // The file has to be there before `init` reads the policy, and both before the engine starts.
  writeFileSync(join(data, 'perm-policy.json'), JSON.stringify({ policy: { codex: mode } }));
  permPolicy.init();
  const cards: string[] = [];
  const places: string[] = [];
  const { held, heldAfter, answer = { allow: false } } = scene;
  // The check is a function that also carries fields: `holdBeforeCard` speaks before a card, and
  // the call itself gives the word after a yes. `scene.check` comes last, so it overrides the
  // defaults.
  const check: DoorCheck = Object.assign(() => heldAfter, {
    requiresPermission: false,
    holdBeforeCard: () => held,
    ...scene.check,
  });
  const asking: PermissionCards = {
    async request({ detail }) {
      cards.push(detail);
      return answer;
    },
    stepCardFields: () => undefined,
    // A yes counts only while the turn lives and nothing else closed the card, which is why
    // `allow: true` with `closedReason: 'stop'` ends as a decline.
    isApproved: (_check, { allow, closedReason }, isLive) => allow && !closedReason && isLive,
    approvedWord: (again) => again(),
    refusalWord: (_check, { message }) => message,
    takeBeside: () => scene.beside,
  };
  // Steers need an answer too: a refusal with a word is sent only after the word has been
  // delivered.
  server = scriptedServer({
    'turn/start': () => ({ result: { turn: { id: 'n', status: 'inProgress' } } }),
    'turn/steer': () => ({ result: {} }),
  });
  const door = {
    prepareStepPermission({ stepTargets }: StepDoorFields) {
      // The project's path is shortened to a dot, so that the expected places don't depend on the
      // temporary folder.
      places.push(...stepTargets.map((path) => path.replace(project, '.')));
      return check;
    },
    prepareChangePermission: () => check,
    // The same word as in `holdBeforeCard`, so a held scene is refused whether or not a card would
    // have followed.
    holdWordForStep: () => held,
    holdWordForPatch: () => held,
    holdWordForOwnTool: () => null,
    stepOnlyReads: () => false,
    isProtectedTarget: () => false,
  };
  engine = engineOn(server.launch, { door, cards: asking });
  if (scene.isGpt) {
    const opts = { sandbox: level, instanceId: 'gpt-1' };
    engine.call('codex:askSub', { id: 'g1', agent: 'gpt', prompt: 'hi', opts });
    // The request below names turn `n`, so the turn has to be confirmed before the server asks.
    await expect.poll(() => engine.queue).toContain('g1 confirmed');
  } else await engine.start('hi', { sandbox: level }).confirmed;
  // Outside tools are asked about by an elicitation, whose reply has an `action` where a command's
  // has a `decision`; both are read into `decision` below.
  if (tool) {
    const _meta = { codex_approval_kind: 'mcp_tool_call', tool_params: {} };
    const params = { ...place, mode: 'form', serverName: 'notes', _meta };
    server.say(begins({ id: 'c1', type: 'mcpToolCall', server: 'notes', tool, arguments: {} }), {
      id: 0,
      method: 'mcpServer/elicitation/request',
      params,
    });
  } else askToRun(command, 0);
  const reply = () => replyTo(0);
  // Words to the agent go out before the reply, so once it is here, `cards` and `told` can be read
  // without further waiting.
  await expect.poll(() => reply()).toBeDefined();
  const { action, decision = action } = (reply()?.result ?? {}) as { decision?: string; action?: string };
  const told = server.asked('turn/steer').map(({ params: steer }) => JSON.stringify(steer));
  return { decision, cards, places, told: told.join() };
}

// The command's own folder comes first, then the places in the line. After `cd /usr` the path
// `../a` counts from there and gives `/a`.
test.each([
  ["/bin/bash -lc 'cat a ../b'", ['.', './a', './../b']],
  ["/bin/bash -lc 'cd /usr && grep x ../a'", ['.', '/usr', '/a']],
])('the door hears which places %s names', async (command, places) =>
  expect(await played({ command })).toMatchObject({ places }),
);

test.each(['uploads', 'codex-home-codex/tmp', 'codex-home-codex/skills/docx'])(
  'a read in %s needs nobody',
  async (folder) => {
    // In mode 'ask' nothing outside is open through `readAnywhereOf`, so it is the turn's own
    // places that spare the card here.
    configureChatFiles(() => [join(data, 'uploads/a.txt')]);
    const command = `cat ${join(data, folder, 'a.txt')}`;
    expect(await played({ command, check: { readOnly: true } })).toMatchObject({
      decision: 'accept',
      cards: [],
    });
  },
);

const CLOSED = /closed to agents: \.env\. Do not call them missing/;

// Each row gives the scene, the decision, the number of cards and a pattern for the steered words,
// where `/^$/` means that none were sent. A decline with 0 cards was settled by a rule, one with 1
// card by the person or by the door after a yes.
test.each<[string, Scene, string, number, RegExp]>([
  ['a yes', { answer: { allow: true } }, 'accept', 1, /^$/],
  ['a yes with words beside it', { answer: { allow: true }, beside: 'Only two' }, 'accept', 1, /Only two/],
  ['a no with the person’s words', { answer: { allow: false, message: 'use npm' } }, 'decline', 1, /use npm/],
  ['a card closed by a stop', { answer: { allow: true, closedReason: 'stop' } }, 'decline', 1, /^$/],
  ['what the door holds is never asked', { held: 'Not now' }, 'decline', 0, /Not now/],
  [
    'a yes that the door takes back',
    { answer: { allow: true }, heldAfter: 'It changed' },
    'decline',
    1,
    /It changed/,
  ],
  ['a proven read', { command: 'ls', check: { readOnly: true } }, 'accept', 0, /^$/],
  ['a look for a closed file', { command: '[ -f .env ]', check: { readOnly: true } }, 'accept', 0, CLOSED],
  ['a read of a closed file', { command: 'grep A .env', check: { readOnly: true } }, 'decline', 0, CLOSED],
  [
    'a read of what it once was',
    { command: 'git show -- .env', check: { readOnly: true } },
    'decline',
    1,
    /^$/,
  ],
  ['a read of an open secret', { command: 'cat ../.env', check: { readOnly: true } }, 'decline', 1, /^$/],
  ['a read of one behind a pattern', { mode: 'auto', command: 'cat .e*' }, 'decline', 1, /^$/],
  ['a read of one in a folder', { mode: 'auto', command: 'cd keys && cat site.pem' }, 'decline', 1, /^$/],
  ['a read of one by a link', { mode: 'auto', command: 'cat keys/notes.txt' }, 'decline', 1, /^$/],
  ['a pattern without a secret', { mode: 'auto', command: 'cat *' }, 'accept', 0, /^$/],
  ['autonomy', { mode: 'auto' }, 'accept', 0, /^$/],
  ['autonomy before a deletion', { mode: 'auto', command: 'rm -rf src' }, 'decline', 1, /^$/],
  [
    'autonomy where the step needs the person',
    { mode: 'auto', check: { requiresPermission: true } },
    'decline',
    1,
    /^$/,
  ],
  ['a planning turn', { level: 'plan', answer: { allow: true } }, 'decline', 0, /Planning/],
  ['a read while planning', { level: 'plan', command: 'ls', check: { readOnly: true } }, 'accept', 0, /^$/],
  ['an outside tool while planning', { level: 'plan', tool: 'add' }, 'decline', 0, /Planning/],
  ['an outside tool of GPT', { isGpt: true, tool: 'add', answer: { allow: true } }, 'accept', 1, /^$/],
  ['a command of GPT', { isGpt: true, answer: { allow: true } }, 'decline', 0, /no files are changed/],
])('%s', async (_name, scene, decision, cards, told) => {
  // The secrets lie in three places: `.env` in the project, where the cage hides it, `../.env`
  // outside the root, where a card can still help, and `keys/site.pem`. The link `keys/notes.txt`
  // has a harmless name, so only following it shows the secret.
  mkdirSync(join(project, 'keys'), { recursive: true });
  for (const name of ['.env', '../.env', 'keys/site.pem']) writeFileSync(join(project, name), '');
  symlinkSync('site.pem', join(project, 'keys/notes.txt'));
  const seen = await played(scene);
  expect(seen).toMatchObject({ decision, told: expect.stringMatching(told) });
  expect(seen.cards).toHaveLength(cards);
});

test.each([
  ['cat .env', 'decline'],
  ['[ -f .env ]', 'accept'],
])('for a secret that git tracks the agent is sent to the command: %s', async (command, decision) => {
  writeFileSync(join(project, '.env'), 'KEY=1');
  // Adding the file to the index is enough for it to count as tracked; no commit is needed.
  for (const args of [
    ['init', '-q'],
    ['add', '.env'],
  ])
    execFileSync('git', args, { cwd: project });
  expect(await played({ command, check: { readOnly: true } })).toMatchObject({
    ...{ decision, cards: [] },
    told: expect.stringMatching(/varnolt_command/),
  });
});

test.each([
  [
    'a look into Downloads, which no yes would open',
    'ask',
    'folder',
    'decline',
    /look missing or empty there: .*Downloads/,
  ],
  ['the same where the agent may read anywhere', 'auto', 'full', 'accept', /^$/],
] as const)('%s', async (_name, mode, level, decision, told) => {
  const home = tempFolder();
  vi.stubEnv('HOME', home);
  mkdirSync(join(home, 'Downloads'));
  const scene = { mode, level, command: `ls ${home}/Downloads`, check: { readOnly: true } };
  // The person would say yes, so the decline can't be blamed on their answer, and the empty
  // `cards` shows they weren't asked.
  const seen = await played({ ...scene, answer: { allow: true } });
  expect(seen).toMatchObject({ decision, cards: [], told: expect.stringMatching(told) });
});

test('of a file in Downloads the agent gets a copy after your yes, for this chat alone', async () => {
  const home = tempFolder();
  vi.stubEnv('HOME', home);
  mkdirSync(join(home, 'Downloads'));
  const file = join(home, 'Downloads/prices.csv');
  writeFileSync(file, 'tea;4');
  const scene = { command: `cat ${file}`, check: { readOnly: true } };
  const seen = await played({ ...scene, answer: { allow: true } });
  // Declined despite the yes: the original stays hidden from the shell, so the command is refused
  // with a word that names the copy to read instead.
  expect(seen).toMatchObject({ decision: 'decline', cards: [scene.command] });
  const copy = /(\S+prices\.csv) is /.exec(seen.told)?.[1] ?? '';
  expect(readFileSync(copy, 'utf8')).toBe('tea;4');
  expect(copy).toContain(join(data, 'uploads/codex/'));
  // Played again without a yes, the same read raises its card anew: the earlier consent and copy
  // don't carry over.
  expect(await played(scene)).toMatchObject({ decision: 'decline', cards: [scene.command], told: '' });
});

test('a look at the kept copies of replaced files raises no card, whatever the rights', async () => {
  edits.init({ getBackupDir: () => join(data, 'edit-backups') });
  // These are the widest rights a turn can have here, and the refusal still holds because `decide`
  // looks for kept copies before it considers autonomy.
  const scene = { mode: 'auto', level: 'full', command: `ls ${edits.replacedDir()}` } as const;
  expect(await played({ ...scene, check: { readOnly: true } })).toMatchObject({
    ...{ decision: 'decline', cards: [] },
    told: expect.stringContaining('varnolt_command sees'),
  });
});

test('in one turn an agent hears once that a file is closed', async () => {
  writeFileSync(join(project, '.env'), '');
  const { told } = await played({ command: '[ -f .env ]', check: { readOnly: true } });
  expect(told).toMatch(CLOSED);
  askToRun('wc -c .env', 1);
  await expect.poll(() => replyTo(1)).toMatchObject({ result: { decision: 'accept' } });
  // Counted after the second reply, since a repeated word would have gone out before it.
  // `tellOfClosed` remembers `.env` for this thread and stays silent.
  expect(server.asked('turn/steer')).toHaveLength(1);
});

/**
 * The innermost `{}` is at depth 4, past the scan limit of 3, so `hasMove` reports a move though
 * there is none and the patch isn't let through in bulk.
 */
const deep = { type: 'update', a: { b: { c: { d: {} } } } };

// Covers the shapes in which a kind may arrive: as `type`, as a nested or plain `kind`, or as the
// only key. A `move_path` of null is no move, one delete spoils the whole patch, and an empty list
// proves nothing, so it gives false.
test.each<[unknown, boolean]>([
  [{ '/p/a': { type: 'update', unified_diff: '', move_path: null } }, true],
  [{ '/p/a': { type: 'update', unified_diff: '', move_path: '/p/b' } }, false],
  [[{ path: '/p/a', kind: { type: 'add' }, diff: '' }], true],
  [
    [
      { path: '/p/a', kind: { type: 'add' } },
      { path: '/p/b', kind: 'delete' },
    ],
    false,
  ],
  [[{ add: { content: 'x' } }], true],
  [[deep], false],
  [[], false],
  ['update', false],
])('a patch that only adds and changes: %j', (changes, isSafe) =>
  expect(patchBulkSafe(changes)).toBe(isSafe),
);
