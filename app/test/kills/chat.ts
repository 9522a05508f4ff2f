// The person's side of one chat, before and after a kill. It is known by the mark in its messages.
import { join } from 'node:path';
import type { Locator } from 'playwright-core';
import { namesIn } from '../../src/main/core/look-up.ts';
import { parseRecord, recordOf } from '../../src/shared/values.ts';
import { newChatInProject } from '../add-project.ts';
import { textAt } from './checks.ts';
import { until, type World } from './world.ts';

const NAMES = { claude: 'Claude', codex: 'Codex', deepseek: 'DeepSeek' };
export type Agent = keyof typeof NAMES;

/** A card may go under the click. */
async function accept(yes: Locator): Promise<void> {
  await yes.click({ timeout: 5000 });
  const send = yes.page().locator('.perm-card:has(.perm-option) .perm-foot .primary');
  if (await send.count()) await send.first().click({ timeout: 5000 });
}

export function chatOf(world: World, agent: Agent, mark: string) {
  const column = () => world.page.locator(`.agent-col[data-agent="${agent}"]:not(.is-bg):visible`);
  const bubbles = (hasText: string, more = '') => column().locator(`.bubble-row.user${more}`, { hasText });
  const lastRequest = () => JSON.stringify(world.doubles[agent].requests.at(-1) ?? '');
  const confirmed = new Set<string>();

  function journal(): string {
    const folder = join(world.data, 'chats', agent);
    const paths = namesIn(folder).flatMap((name) => (name.endsWith('.jsonl') ? join(folder, name) : []));
    return paths.find((path) => textAt(path)?.includes(mark)) ?? '';
  }

  /** Meanwhile the person says yes on every card. */
  const allowingUntil = (fact: () => unknown) =>
    until(async () => {
      const yes = world.page.locator('.perm-card').locator('.perm-btns button, .perm-option').first();
      if (await yes.count()) await accept(yes).catch(() => undefined);
      return fact();
    });
  const answers = () => textAt(journal())?.match(/"role":"bot"/g)?.length ?? 0;
  /** The queue's own word on its messages: the window falls behind it, the more the busier the machine is. */
  function isInQueue(...states: string[]): boolean {
    const latest = new Map<unknown, unknown>();
    for (const line of textAt(join(world.data, 'outbox/journal.jsonl'))?.split('\n') ?? []) {
      const { rec, qid, s } = recordOf(parseRecord(line));
      if (String(recordOf(rec).text).includes(mark)) latest.set(recordOf(rec).qid, 'queued');
      else if (latest.has(qid)) latest.set(qid, s);
    }
    return states.some((state) => [...latest.values()].includes(state));
  }
  const isIdle = async () =>
    !isInQueue('queued', 'dispatching', 'sent', 'accepted') &&
    (await world.page.locator('.agent-col.is-busy, .bubble-row.user[data-queued]:visible').count()) === 0;
  const begin = () => newChatInProject(world.page, NAMES[agent]);

  return {
    ...{ begin, answers, allowingUntil },
    answered: (before: number) => allowingUntil(() => answers() > before && isIdle()),
    /** The calls whose results the model has got, in any of the three protocols. */
    callsMade: () =>
      lastRequest().match(/"type":"(tool_result|function_call_output)"|"role":"tool"/g)?.length ?? 0,
    refusals: () =>
      lastRequest()
        .replaceAll('\\', '')
        .match(/"ok":false.{0,500}/g)
        ?.join('\n'),

    /** A message is confirmed by the queue's answer; without a queue, once the model has it. */
    async say(words: string, script = ''): Promise<void> {
      await column().locator('.input').fill(`${words}\n${script}`.trim());
      await column().locator('.input').press('Enter');
      await allowingUntil(() => lastRequest().includes(words) || bubbles(words, '[data-qid]').count());
      confirmed.add(words);
    },

    /** A kill before the first message was confirmed may leave no chat. */
    async reopen(): Promise<void> {
      if (confirmed.size === 0 && !journal()) return begin();
      await world.page.locator('.chat-row', { hasText: mark }).first().click();
      await bubbles(mark).first().waitFor();
    },

    /** By what the window shows, and by the chat's file. */
    async lostOrDoubled(): Promise<string[]> {
      const faults: string[] = [];
      for (const words of confirmed) {
        await bubbles(words)
          .first()
          .waitFor({ state: 'attached' })
          .catch(() => undefined);
        const shown = await bubbles(words).count();
        const filed = (textAt(journal()) ?? '')
          .split('\n')
          .filter((line) => line.includes('"role":"user"') && line.includes(words));
        const times = filed.length > 1 ? filed.length : shown;
        if (times !== 1) faults.push(`a confirmed message stands ${times} times: ${words}`);
      }
      return faults;
    },

    /** What was on its way at the kill waits for the person's word. */
    async decideWaiting(sendsAgain: boolean): Promise<void> {
      // The question stands at the end of a cut-off answer, else beside the message itself. What was said into the
      // answer has one as well, out of sight.
      const asking = () => column().locator('.bubble-row > .queue-tag:has(.queue-btns):visible');
      const messageOf = (question: Element): string => {
        let message = question.parentElement as Element | null;
        while (message && !message.matches('.user')) message = message.previousElementSibling;
        return message?.textContent ?? '';
      };
      // A chat that is being opened is empty for a moment.
      let idleLooks = 0;
      await allowingUntil(async () => {
        const left = await asking().count();
        idleLooks = left === 0 && (await isIdle()) ? idleLooks + 1 : 0;
        if (left === 0) return idleLooks > 2 && !isInQueue('needs_decision', 'failed');
        const question = asking().first();
        const press = async () => {
          const words = await question.evaluate(messageOf, null, { timeout: 5000 });
          const buttons = question.locator('.queue-btns .btn');
          await buttons.nth(sendsAgain ? 0 : -1).click({ timeout: 5000 });
          return words;
        };
        // A question may go just now, with the one before it.
        const text = await press().catch(() => undefined);
        if (text === undefined) return false;
        await until(async () => (await asking().count()) < left);
        if (!sendsAgain) confirmed.delete([...confirmed].find((words) => text.includes(words)) ?? '');
        return false;
      });
    },
  };
}
