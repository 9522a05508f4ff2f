import { randomUUID } from 'node:crypto';
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator } from 'playwright-core';
import { expect, onTestFinished, vi } from 'vitest';
import type { LevelId, PermMode } from '../src/shared/channels/access.ts';
import type { PermissionCard } from '../src/shared/channels/permissions.ts';
import { listOf, parseRecord, recordOf, textOf } from '../src/shared/values.ts';
import { addProject, offerProject } from './add-project.ts';
import { installRealClaude, realClaudeMayRun } from './doubles/claude-program.ts';
import { startClaudeService } from './doubles/claude-service.ts';
import { installRealCodex, realCodexMayRun } from './doubles/codex-program.ts';
import { startCodexService } from './doubles/codex-service.ts';
import { type ScriptedCall, toolScript } from './doubles/tool-script.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace } from './workspace.ts';

export type Agent = 'claude' | 'codex';
export const AGENTS = (['claude', 'codex'] as const).filter((agent) =>
  agent === 'claude' ? realClaudeMayRun() : realCodexMayRun(),
);

/** What the person does with a card; nothing leaves it open. */
export type Reply =
  { readonly allow: boolean; readonly words?: string; readonly choice?: string } | undefined;

const textIn = (content: unknown): string =>
  typeof content === 'string'
    ? content
    : listOf(content)
        .map((part) => textOf(recordOf(part).text))
        .join('');

/** What a request tells the model of each call that it has made. */
export function resultsIn(request: unknown): string[] {
  const { messages, input } = recordOf(request);
  const entries = [
    ...listOf(messages).flatMap((message) => listOf(recordOf(message).content)),
    ...listOf(input),
  ].map(recordOf);
  return entries.flatMap(({ type, content, output }) =>
    /tool_result|call_output/.test(textOf(type)) ? [textIn(content ?? output)] : [],
  );
}

/** Answers on the window's own card. A question's option is named by its place, a sub-agent's model by its id. */
export async function press(
  shown: Locator,
  card: PermissionCard,
  { allow, words, choice }: NonNullable<Reply>,
): Promise<void> {
  if (words) {
    if (card.kind !== 'question') await shown.locator('.perm-btns button').last().click();
    await shown.locator('.field input').fill(words);
    await shown.locator('.field input').press('Enter');
  } else if (card.kind === 'question') {
    if (allow)
      await shown
        .locator('.perm-option')
        .nth(Number(choice ?? 0))
        .click();
    await shown.locator(allow ? '.perm-foot .primary' : '.t-x').click();
  } else if (card.kind === 'subagent') {
    const model = card.choices?.findIndex(({ id }) => id === choice) ?? -1;
    await shown
      .locator('.perm-foot button')
      .nth(allow ? (model < 0 ? (card.choices?.length ?? 0) : model) : -1)
      .click();
    if (card.choices?.[model]?.confirm) await shown.locator('.primary').click();
  } else
    await shown
      .locator('.perm-btns button')
      .nth(allow ? 0 : 1)
      .click();
}

/** The running workspace with one real agent program, and a git project that the person has switched on. */
export async function agentAtWork(
  agent: Agent,
  tree: Record<string, string>,
  env: NodeJS.ProcessEnv = {},
  switches: readonly string[] = [],
) {
  const folder = tempFolder();
  const [home, data, project] = ['home', 'data', 'project'].map((name) => join(folder, name)) as [
    string,
    string,
    string,
  ];
  for (const each of [home, project]) mkdirSync(each);
  const service = await (agent === 'claude' ? startClaudeService() : startCodexService());
  (agent === 'claude' ? installRealClaude : installRealCodex)(home, service.url);
  const workspace = await startWorkspace({
    home,
    data,
    switches,
    env: { ...offerProject(project, tree), ...env },
  });
  onTestFinished(async () => {
    await workspace.stop();
    service.close();
  });
  const { page } = workspace;
  const person = {
    cards: [] as PermissionCard[],
    answer: (_card: PermissionCard): Reply | Promise<Reply> => ({ allow: true }),
    asks: 'Fix the greeting.',
  };
  await page.exposeFunction('hearCard', async (card: PermissionCard) => {
    person.cards.push(card);
    const reply = await person.answer(card);
    if (reply) await press(page.locator(`.perm-card[data-perm-id="${card.permId}"]`), card, reply);
  });
  await addProject(page);
  await page.evaluate(() => {
    const { sundrel, hearCard } = window as unknown as typeof window & {
      hearCard(card: PermissionCard): void;
    };
    sundrel.onPermRequest(hearCard);
  });
  await page.locator(`.agent-toggle[data-agent="${agent}"]`).click();

  /** What the model was told of each call since the chat began. */
  const results = () =>
    resultsIn(service.requests.findLast((request) => JSON.stringify(request).includes('@@tools')));

  const at = (name: string) => join(project, name);
  /** One of the workspace's own tools, by the name under which this agent knows it. */
  const tool = (name: string, input: object): ScriptedCall => ({
    name: `${agent === 'claude' ? 'mcp__task__' : ''}varnolt_${name}`,
    input,
  });
  const shell = (line: string): ScriptedCall =>
    agent === 'claude'
      ? { name: 'Bash', input: { command: line } }
      : { name: 'exec_command', input: { cmd: line } };

  /** One turn in a new chat of a project, in which the model makes these calls. Gives what it was told of each. */
  async function turnIn(project: string, level: LevelId, ...calls: ScriptedCall[]): Promise<unknown[]> {
    const chatId = `chat-${randomUUID()}`;
    const settings = { mode: level, sandbox: level, web: true };
    const message = {
      agent,
      chatId,
      instanceId: `${agent}-1`,
      text: `${person.asks}\n${toolScript(...calls)}`,
      settings,
      project,
    };
    await page.evaluate(async (sent) => {
      await window.sundrel.outboxAttach(sent.agent, sent.chatId, sent.instanceId, sent.settings);
      await window.sundrel.submitMessage(`request-${sent.chatId}`, sent);
    }, message);
    const isAnswered = () =>
      readFileSync(join(data, 'chats', agent, `${chatId}.jsonl`), 'utf8').includes('"bot"') ||
      Promise.reject();
    await vi.waitFor(isAnswered, { timeout: 400_000, interval: 100 });
    return results().map((told) => parseRecord(told) ?? told);
  }

  return {
    ...{ workspace, service, person, data, home, project, results },
    turnIn,
    turn: (level: LevelId, ...calls: ScriptedCall[]) => turnIn(project, level, ...calls),
    at,
    text: (name: string) => readFileSync(join(project, name), 'utf8'),
    ...{ tool, shell },
    read: (name: string): ScriptedCall =>
      agent === 'claude' ? { name: 'Read', input: { file_path: at(name) } } : shell(`cat ${at(name)}`),
    edit: (name: string, old_text: string, new_text: string) =>
      tool('file_edit', { path: at(name), old_text, new_text }),

    async setMode(value: PermMode, whose: string = agent): Promise<void> {
      const changed = page.evaluate((change) => window.sundrel.permSet(change), { agent: whose, value });
      // The page goes with the click, which the driver may take for a failure.
      await (await workspace.dialog())
        .locator('.btn:not(.primary)')
        .click()
        .catch(() => undefined);
      expect(await changed).toMatchObject({ value });
    },
  };
}
