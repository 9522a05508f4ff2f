// A request typed into a window becomes a changed file: the real programs, the task tools, the guards and the cards.
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import texts from '../data/task-tools.json' with { type: 'json' };
import { writeTree } from '../src/main/services/evidence/project/testing/project-folder.ts';
import { AGENTS, type Agent, agentAtWork } from './agents-at-work.ts';
import { type ScriptedCall, toolScript } from './doubles/tool-script.ts';

const PIXEL =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==';
/**
 * The example is handled as JSON text, so the placeholder is found wherever it stands in the
 * object. The pattern has no g flag: only the first <...> becomes {{sourceId}}, and a second one
 * would stay as it is.
 */
const EXAMPLE = JSON.stringify(texts.tools.varnolt_task_propose.example);
const PLAN = JSON.parse(EXAMPLE.replace(/<[^>]*>/, '{{sourceId}}'));

async function openChat(agent: Agent) {
  const work = await agentAtWork(agent, { 'index.html': '<title>Old</title>\n' });
  // A thread goes on only under the login that began it.
  writeTree(work.data, {
    'codex-home-codex/auth.json': JSON.stringify({ tokens: { account_id: 'person-1' } }),
  });
  const path = work.at('index.html');
  const column = work.workspace.page.locator(`.agent-col[data-agent="${agent}"]`);
  // Counts the messages sent so far, for tool() below. The calls are built as arguments, before
  // say() raises the count: those of the first message see 0 and get no namespace, those of the
  // second see 1 and get it. Calls built early and kept for a later message would carry the wrong
  // form.
  let sent = 0;
  // A new thread of Codex has function tools; a continued one is given the turn's endpoint.
  const tool = (name: string, input = {}) => ({
    ...work.tool(name, input),
    ...(agent === 'codex' && sent > 0 && { namespace: 'mcp__task' }),
  });
  return {
    ...{ ...work, tool, column },
    // Read from the file on disk each time, not from the window, so it shows what the agent really
    // changed. Without a title element it is undefined.
    title: () => /<title>(.*)</.exec(work.text('index.html'))?.[1],
    read: agent === 'claude' ? { name: 'Read', input: { file_path: path } } : work.shell(`cat ${path}`),
    edit: (from: string, to: string) => tool('file_edit', { path, old_text: from, new_text: to }),
    // Sends one message made of a plain request and, below it, the script of calls. It returns
    // once Enter is pressed; wait with answered() or on the title before relying on any result.
    async say(...calls: ScriptedCall[]) {
      sent += 1;
      await column.locator('.input').fill(`Give the page a new title.\n${toolScript(...calls)}`);
      await column.locator('.input').press('Enter');
    },
    // The number is the total of finished answers in the column, not those since the last message:
    // after the second message pass 2.
    answered: (turns: number) =>
      expect.poll(() => column.locator('.answer-foot').count(), { timeout: 240_000 }).toBe(turns),
  };
}

describe.each(AGENTS)('%s', (agent) => {
  test('in the mode ask: plan, edit and acceptance each on a card, then the status; a declined plan changes nothing', async () => {
    const { say, tool, read, edit, answered, title, person, workspace, column, at, service } =
      await openChat(agent);
    writeFileSync(at('cake.png'), Buffer.from(PIXEL, 'base64'));
    // Claude reads a picture like any file.
    const look = () =>
      agent === 'codex' ? [{ ...tool(''), name: 'view_image', input: { path: at('cake.png') } }] : [];
    // The first change in an area is answered with what there is to know of the area.
    const change = (from: string, to: string) => [
      tool('task_read'),
      tool('task_propose', PLAN),
      read,
      edit(from, to),
      edit(from, to),
    ];
    // Called for each card. It finds the card by its id, takes a picture and clicks the first
    // choice; a question also needs the last button at its foot before it is sent off.
    person.answer = async ({ permId }) => {
      await column.locator(`.perm-card[data-perm-id="${permId}"]`).waitFor();
      await workspace.shot(`task-${agent}-card-${person.cards.length}`);
      await column
        .locator(`.perm-card[data-perm-id="${permId}"]`)
        .locator('.perm-option, .perm-btns button')
        .first()
        .click();
      if (person.cards.at(-1)?.kind === 'question')
        await column.locator('.perm-card .perm-foot button').last().click();
      return undefined;
    };
    // The second round starts from the title that the first one left, since an edit must name the
    // old text as it stands in the file.
    for (const [turn, from, to] of [
      [1, 'Old', 'Bakery'],
      [2, 'Bakery', 'Cakes'],
    ] as const) {
      await say(...look(), ...change(from, to), tool('task_accept', { resultText: `The title is ${to}.` }));
      await answered(turn);
      expect(title()).toBe(to);
    }
    expect(await column.textContent()).not.toMatch(/mcp__varnolt_task_/i);
    // Splitting at the marker gives one piece more than there are pictures. The last request
    // carries the earlier turns as well, so two looks by Codex make 2, while look() adds no call
    // for Claude and leaves 0.
    const seen = JSON.stringify(service.requests.at(-1)).split('"input_image"').length - 1;
    expect(seen).toBe(agent === 'codex' ? 2 : 0);
    const statuses = () =>
      column.locator('.answer ~ .answer-aside:visible', { hasText: 'Confirmed: 1' }).count();
    await expect.poll(statuses).toBe(2);
    // Two turns with three cards each, in this order. An acceptance is told from the other cards
    // by its checklist.
    expect(person.cards.map(({ kind, checklist }) => (checklist ? 'acceptance' : kind)).join()).toBe(
      'question,edit,acceptance,question,edit,acceptance',
    );

    // From here on the last choice is taken, which declines the plan.
    person.answer = async () => {
      await column.locator('.perm-option').last().click();
      await column.locator('.perm-card .perm-foot button').last().click();
      return undefined;
    };
    await say(...change('Cakes', 'Never'));
    await answered(3);
    // Six cards came from the two accepted turns and the seventh is the declined plan. The edits
    // scripted after it brought no card and left the title alone.
    expect([title(), person.cards.length]).toEqual(['Cakes', 7]);
    await workspace.reload();
    await expect.poll(statuses).toBe(2);
  });

  test('in the mode edits: no card, also in a continued chat and after a second message in mid-turn', async () => {
    const { say, read, edit, answered, title, person, setMode, service, data } = await openChat(agent);
    await setMode('edits');
    await say(read, edit('Old', 'Bakery'));
    await answered(1);
    expect(title()).toBe('Bakery');
    // The last call comes with 20,000 characters of talk and a pause, which keeps the turn going
    // after the edit. The next line therefore waits for the title and not for an answer, so that
    // the third message arrives in mid-turn.
    await say(read, edit('Bakery', 'Cakes'), { ...read, say: 'word '.repeat(4000), pauseMs: 500 });
    await expect.poll(title, { timeout: 240_000 }).toBe('Cakes');
    await say(read, edit('Cakes', 'Pies'));
    // The file may not be there yet; the read then throws and the poll tries again.
    await expect
      .poll(() => readFileSync(join(data, 'task-memory/tasks.jsonl'), 'utf8'))
      .toContain('SOURCE_PREPARE');
    service.hurry();
    // The program may take it up only when it has ended what it was saying.
    await expect.poll(title, { timeout: 240_000 }).toBe('Pies');
    expect(person.cards).toEqual([]);
  });
});
