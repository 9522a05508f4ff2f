/*
 * Runs scripted turns of models by key against MCP servers started as child processes, and
 * compares what the model is told with the person's cards and the files on disk. `withServers`
 * joins a provider window, a pool and a small double of the `mcp` service through
 * `createOutsideTools`. A test first queues answers in `person.reactions`, then `run` packs the
 * calls into one prompt and returns their results in order. Where fewer answers are queued than
 * calls made, the test also shows which calls need no card. The skill test starts no server and
 * works on a skill folder instead.
 */
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { type ScriptedCall, toolScript } from '../../../../test/doubles/tool-script.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import type { PermMode } from '../../../shared/channels/access.ts';
import { addItem, skillsDir } from '../engines/customizations.ts';
import { openProviderWindow } from '../providers/testing/provider-window.ts';
import type { FunctionTool } from '../providers/tools/tool-types.ts';
import { configureRemoteTools } from '../task-policy/task-intent-facts.ts';
import { createMcpPool } from './mcp-pool.ts';
import type { McpServers } from './mcp-servers.ts';
import { createOutsideTools } from './provider-mcp.ts';
import { skillTools } from './provider-skills.ts';
import { EVERYTHING_SERVER, FOLDER_SERVER, MOODY_SERVER } from './testing/servers.ts';

const KEY = 'plain0words0as0a0key';
const node = (...args: string[]) => ({ command: process.execPath, args });
const SUM = { name: 'mcp__all__get-sum', input: { a: 1, b: 2 } };

/**
 * `serversOf` gets the window's root, so that a config can name the project folder, which exists
 * only once the window is open. The pool is closed through `onTestFinished`, so its servers are
 * also ended after a failed expectation.
 */
async function withServers(mode: PermMode, serversOf: (root: string) => McpServers | null) {
  const window = await openProviderWindow({ tree: { 'a.txt': 'old' }, mode });
  const pool = createMcpPool(200_000);
  onTestFinished(pool.closeAll);
  const servers = serversOf(window.root);
  // The double stands for two decisions of the real service. `grok` has no servers while the
  // others share one list, and a tool counts as a read when its name starts with `list_`. The
  // empty `toolLabel` makes the code fall back to its general step text, which is why a card below
  // says "Uses all.get-sum".
  const mcp = {
    enabledServers: (agent: string) => (agent === 'grok' ? null : servers),
    serverLabel: (key: string) => `My ${key}`,
    toolLabel: () => '',
    isReadOnlyTool: (_server: string, tool: string) => tool.startsWith('list_'),
  };
  window.providers.connect({ outsideTools: createOutsideTools({ mcp, pool, computerTools: () => null }) });
  // A turn that ends with an error fails here at once, so the tests compare tool results only
  // after a turn that went through.
  async function run(providerId: string, ...calls: ScriptedCall[]): Promise<string[]> {
    expect((await window.ask(providerId, `Do it.\n${toolScript(...calls)}`)).error).toBe('');
    return window.service.results();
  }
  // Looks at the newest request only. A request without `tools` gives an empty list, and the
  // prefix filter drops the app's own tools, so the tests can compare with `[]`.
  const offered = () =>
    ((window.service.requests.at(-1)?.body.tools ?? []) as FunctionTool[])
      .map((tool) => tool.function)
      .filter(({ name }) => name.startsWith('mcp__'));
  return { ...window, run, offered };
}

test('a call runs only after its card, and the key of its server never reaches the model', async () => {
  // The variable holds "Bearer " and the key, while the expectation further down searches for the
  // key alone. Masking only the whole value would therefore not be enough if a server repeated
  // just the part after the prefix.
  const { run, person, offered, ask } = await withServers('edits', () => ({
    all: { ...node(EVERYTHING_SERVER), env: { KEY: `Bearer ${KEY}` } },
  }));
  // One reaction for each of the four calls, in their order: run with an extra remark, refuse,
  // answer in words instead of running, run. The remark of the first must come back behind the
  // tool's own result.
  person.reactions.push(
    { option: 0, beside: 'Then round it' },
    'skip',
    { option: 1, words: 'Count it yourself.' },
    { option: 0 },
  );
  const sumOf = (a: number) => ({ ...SUM, input: { a, b: 2 } });
  const [sum, refused, told, env] = await run('deepseek', SUM, sumOf(2), sumOf(3), {
    name: 'mcp__all__get-env',
    input: {},
  });
  expect([sum, refused, told]).toEqual([
    'The sum of 1 and 2 is 3.\n\nOn the card the user also said: Then round it',
    expect.stringContaining('nothing was run'),
    expect.stringContaining('Count it yourself.'),
  ]);
  expect(person.cards[0]).toMatchObject({
    kind: 'tool',
    label: 'Uses all.get-sum',
    detail: '{"a":1,"b":2}',
  });
  // The name "KEY" in the answer proves that the variable did reach the server, so the absent
  // value was masked and not merely never passed on.
  expect([env?.includes('"KEY"'), env?.includes(KEY), env?.includes('VARNOLT_USER_DATA')]).toEqual([
    true,
    false,
    false,
  ]);

  // Two separate ways to an empty offer: the double has no servers for `grok`, and `deepseek`,
  // which has them, is asked at the level "plan".
  await ask('grok', 'Hello');
  expect(offered()).toEqual([]);
  await ask('deepseek', 'Hello', { opts: { level: 'plan' } });
  expect(offered()).toEqual([]);
});

test('a server on another machine is asked for a file by its relative path, one on this machine is not', async () => {
  const { run, person } = await withServers('edits', () => ({ all: node(EVERYTHING_SERVER) }));
  const named = { name: 'mcp__all__echo', input: { message: 'the readme', path: 'README.md' } };
  expect(await run('deepseek', named)).toEqual([expect.stringContaining('was not called')]);
  // The rule for remote tools is a setting outside this test's window, so the reset is registered
  // before the change. Otherwise a failure would leave `echo` remote for the tests that follow.
  onTestFinished(() => configureRemoteTools(() => false));
  // The same call is now judged again with nothing changed but this rule: before it, the call was
  // turned down, and after it, one card is enough to run it.
  configureRemoteTools((name) => name === named.name);
  person.reactions.push({ option: 0 });
  expect(await run('deepseek', named)).toEqual([expect.stringContaining('the readme')]);
});

test('in the mode "ask" a call waits for a confirmed plan', async () => {
  const { run, person } = await withServers('ask', () => ({ all: node(EVERYTHING_SERVER) }));
  // No reaction is queued and no card may appear: the model is pointed to the tool for proposing a
  // plan instead of the person being asked.
  expect([await run('deepseek', SUM), person.cards]).toEqual([
    [expect.stringContaining('varnolt_task_propose')],
    [],
  ]);
});

test("autonomous: a known read runs unasked, a path outside is asked, and a project's file is never written", async () => {
  const outside = tempFolder();
  // The server is started with both folders. A write into the project that does not happen was
  // thus held back by the app, not by the server's own limits.
  const { run, person, root } = await withServers('auto', (project) => ({
    disk: node(FOLDER_SERVER, project, outside),
  }));
  const write = (folder: string) => ({
    name: 'mcp__disk__write_file',
    input: { path: join(folder, 'a.txt'), content: 'new' },
  });
  // One answer for three calls. The listing runs without a card, the write into the project ends
  // without one, and only the write to the outside folder uses the answer.
  person.reactions.push({ option: 0 });
  const [listed] = await run(
    'openai',
    { name: 'mcp__disk__list_allowed_directories', input: {} },
    write(root),
    write(outside),
  );
  expect(listed).toContain(outside);
  expect(person.cards.map(({ detail }) => detail)).toEqual([expect.stringContaining(outside)]);
  expect([root, outside].map((folder) => readFileSync(join(folder, 'a.txt'), 'utf8'))).toEqual([
    'old',
    'new',
  ]);
});

test('odd names and answers of a server reach the model in a form that it takes', async () => {
  const { run, person, offered, service } = await withServers('edits', () => ({
    odd: node(MOODY_SERVER, join(tempFolder(), 'starts')),
  }));
  const answer = (input: object) => ({ name: 'mcp__odd__answer', input });
  const picture = { type: 'image', data: 'AAAA', mimeType: 'image/png' };
  // Three kinds of content in one answer. The two texts are joined by a line break to "One\nTwo",
  // and the picture takes another way, depending on the model.
  const mixed = answer({
    content: [{ type: 'text', text: 'One' }, picture, { type: 'resource', resource: { text: 'Two' } }],
  });
  // Three calls by `deepseek` and one later by `gemini` each take a card, which makes four.
  person.reactions.push(...Array(4).fill({ option: 0 }));
  expect(
    await run('deepseek', mixed, answer({ structuredContent: { n: 1 } }), {
      name: 'mcp__odd__die',
      input: {},
    }),
  ).toEqual(['One\nTwo', '{"n":1}', expect.stringMatching(/^The tool failed: .*closed/)]);
  expect(JSON.stringify(service.requests.at(-1))).not.toContain('base64,AAAA');
  // Cleaning turns `a.b` into `a_b`, so a second tool with the same cleaned name gets a digest
  // behind it. The long name shows the limit: 10 characters of `mcp__odd__`, 45 times n, an
  // underscore and 8 digest characters make 64.
  expect(offered().slice(0, 3)).toEqual([
    { name: 'mcp__odd__a_b', description: 'a.b', parameters: { type: 'object', properties: {} } },
    expect.objectContaining({ name: expect.stringMatching(/^mcp__odd__a_b_[0-9a-f]{8}$/) }),
    expect.objectContaining({ name: expect.stringMatching(/^mcp__odd__n{45}_[0-9a-f]{8}$/) }),
  ]);
  // The same answer goes to a second provider, whose request must carry the picture as a data URL.
  // The request of `deepseek` above must not contain it.
  await run('gemini', mixed);
  expect(JSON.stringify(service.requests.at(-1))).toContain('data:image/png;base64,AAAA');
});

test('a call that keeps failing is no longer run unasked', async () => {
  const { run, person } = await withServers('auto', () => ({
    odd: node(MOODY_SERVER, join(tempFolder(), 'starts')),
  }));
  const failing = {
    name: 'mcp__odd__answer',
    input: { isError: true, file: 'https://example.com', content: [{ type: 'text', text: 'No luck' }] },
  };
  // Enough refusals for every call after the first. The test leaves open at which repetition the
  // asking begins: it fixes only that the first call runs and the fourth no longer does.
  person.reactions.push('skip', 'skip', 'skip');
  const told = await run('deepseek', failing, failing, failing, failing);
  expect([told[0], told[3] === 'No luck']).toEqual(['No luck', false]);
});

test('a skill is listed, loaded without a card, and its files can be read', async () => {
  const { run, person } = await withServers('ask', () => null);
  // Has to come before `addItem`: `openai` gives null here because no skill is stored yet. The
  // skill is then added under `gpt`, and the turn of `openai` finds it.
  expect([skillTools('openai'), skillTools('varnolt')]).toEqual([null, null]);
  addItem('gpt', { kind: 'skill', name: 'letters', description: 'When a letter is due', text: 'Be brief.' });
  const folder = join(skillsDir('gpt'), 'letters');
  mkdirSync(join(folder, 'forms'));
  // With the limit of 80 files, `SKILL.md` takes the first place and 79 forms follow, from 100.md
  // to 178.md. The blank line expected after 178.md shows that the list ends there, and `.hidden`
  // takes no place.
  for (const name of ['.hidden', ...Array.from({ length: 100 }, (_, n) => `forms/${100 + n}.md`)])
    writeFileSync(join(folder, name), 'Dear Anna');
  const load = (name: string) => ({ name: 'varnolt_skill', input: { name } });
  const [skill = '', unknown, form] = await run('openai', load('letters'), load('../x'), {
    name: 'read_file',
    input: { path: join(folder, 'forms/100.md') },
  });
  expect(skill).toMatch(
    new RegExp(
      `^Skill folder: ${folder}\nFiles:\nSKILL.md\nforms/100.md\n[^]*forms/178.md\n\n[^]*Be brief\\.`,
    ),
  );
  expect([unknown, form, person.cards]).toEqual([
    'Unknown skill: ../x. Available: letters',
    expect.stringContaining('Dear Anna'),
    [],
  ]);

  const tools = skillTools('openai');
  expect(tools?.specs[0]?.function.description).toMatch(/\n- letters: When a letter is due$/);
  // The tool object was made while the skill existed, so the name still passes its check. The
  // missing file must then come back as a failed result, not as an exception.
  rmSync(folder, { recursive: true });
  expect(await tools?.run('varnolt_skill', { name: 'letters' })).toMatchObject({
    ok: false,
    text: expect.stringContaining('Skill unavailable: '),
  });
});
