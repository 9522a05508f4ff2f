/*
 * Checks where a second message ends up when it is sent while an agent is still writing: between
 * the words written before it and those written after it. Both service doubles and a workspace
 * start before each test, and a test then talks to one of the two agents. The column is read as a
 * short list of messages and word counts, which is compared across a reload, a kill or a failed
 * request. The folders stay the same over a kill, so the next workspace finds the draft that the
 * last one wrote.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { installRealClaude, realClaudeMayRun } from './doubles/claude-program.ts';
import { startClaudeService } from './doubles/claude-service.ts';
import { installRealCodex, logInToCodex, realCodexMayRun } from './doubles/codex-program.ts';
import { startCodexService } from './doubles/codex-service.ts';
import type { Pace } from './doubles/pace.ts';
import type { LoopbackService } from './loopback-service.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace, type Workspace } from './workspace.ts';

/**
 * Kept outside the setup because the restart after a kill must be given the same folders and
 * environment.
 */
let places: { home: string; data: string; env: Record<string, string> };
let services: (LoopbackService & Pace & { readonly requests: readonly unknown[] })[];
let workspace: Workspace;
beforeEach(async () => {
  const folder = tempFolder();
  places = { home: join(folder, 'home'), data: join(folder, 'data'), env: { LANGUAGE: 'en' } };
  const claude = await startClaudeService('Claude says hello.');
  const codex = await startCodexService('Codex says hello.');
  services = [claude, codex];
  installRealClaude(places.home, claude.url);
  installRealCodex(places.home, codex.url);
  logInToCodex(places.data);
  workspace = await startWorkspace(places);
});
afterEach(async () => {
  await workspace.stop();
  for (const service of services) service.close();
});

/**
 * Looked up anew on each call, because a restart replaces the workspace and a stored locator would
 * still point into the old page.
 */
const col = (agent: string) => workspace.page.locator(`.agent-col[data-agent="${agent}"]`);
async function say(agent: string, text: string): Promise<void> {
  await col(agent).locator('.input').fill(text);
  await workspace.page.keyboard.press('Enter');
}

/** What was said, in the order of the screen: the person's messages, and how many words stand between them. */
const said = (agent: string): Promise<(string | number)[]> =>
  col(agent)
    .locator('.bubble-text, .preamble, .work-note, .answer')
    .evaluateAll((found) => {
      const told: (string | number)[] = [];
      for (const { className, textContent } of found) {
        const text = textContent ?? '';
        const words = text.match(/\bword/g)?.length ?? 0;
        const last = told.at(-1);
        // Neighbouring pieces of writing are added up, so it doesn't matter how an answer is
        // split. A message, a note of 12 words, an answer of 8 and a second message give [message,
        // 20, message]. A piece without words adds no entry, so a number in the list is above
        // zero.
        if (className === 'bubble-text') told.push(text);
        else if (typeof last === 'number') told[told.length - 1] = last + words;
        else if (words > 0) told.push(words);
      }
      return told;
    });

/** A draft on disk holds the second message's place, and words after it. */
function draftGoesPastJoin(): boolean {
  const folder = join(places.data, 'outbox', 'drafts');
  return readdirSync(folder)
    .filter((name) => name.endsWith('.json'))
    .some((name) => {
      // A draft without a joined message leaves the place undefined and doesn't count. Only the
      // first joined message is looked at.
      const {
        earlier = [],
        text,
        joined: [place] = [],
      } = JSON.parse(readFileSync(join(folder, name), 'utf8'));
      // The place names a part and an offset within it. With one earlier part, the text 'word
      // word' and a place of part 1, at 5, the earlier part is dropped and 'word' remains, which
      // matches. The offset is right after joining because the named part then comes first.
      return (
        place !== undefined && /\bword/.test([...earlier, text].slice(place.part).join(' ').slice(place.at))
      );
    });
}

const FIRST = 'first @@slow 9999';
const SECOND = 'second @@slow 9999';
/**
 * Stands for a count that is still growing.
 */
const some = expect.any(Number);

test.skipIf(!realClaudeMayRun() || !realCodexMayRun()).each(['claude', 'codex'])(
  'what %s wrote before a second message stands above it also after a reload and a crash',
  async (agent) => {
    await workspace.page.locator(`.agent-toggle[data-agent="${agent}"]`).click();
    await say(agent, FIRST);
    await expect.poll(async () => (await said(agent))[1]).toBeGreaterThan(20);
    await say(agent, SECOND);
    await expect.poll(() => said(agent)).toEqual([FIRST, some, SECOND, some]);
    // With the second message in place, the count above it is final. It is compared exactly from
    // here on, while the count below may change.
    const [, above] = await said(agent);

    await workspace.reload();
    await expect.poll(() => said(agent)).toEqual([FIRST, above, SECOND, some]);
    await workspace.shot(`joined-${agent}-reloaded`);

    // Killed any sooner, the draft might hold no words after the second message, and the restarted
    // page could not show the last count.
    await expect.poll(draftGoesPastJoin).toBe(true);
    await workspace.kill9();
    workspace = await startWorkspace(places);
    await workspace.page.locator('.chat-row').click();
    await expect.poll(() => said(agent)).toEqual([FIRST, above, SECOND, some]);
    const ways = workspace.page.getByRole('button', { name: 'Continue', exact: true });
    await expect.poll(() => ways.count()).toBe(1);
    await workspace.shot(`joined-${agent}-killed`);

    // One press settles it.
    await workspace.page.getByRole('button', { name: 'Remove', exact: true }).click();
    await expect.poll(() => workspace.page.locator('.queue-btns').count()).toBe(0);
  },
);

test.skipIf(!realClaudeMayRun() || !realCodexMayRun()).each(['claude', 'codex'])(
  'what %s had heard when an error ended its work is asked for once, and goes on with it',
  async (agent) => {
    await workspace.page.locator(`.agent-toggle[data-agent="${agent}"]`).click();
    await say(agent, FIRST);
    await expect.poll(async () => (await said(agent))[1]).toBeGreaterThan(20);
    await say(agent, 'second @@fail 400');
    // Codex hears it at once and breaks off its answer. Claude finishes what it writes first.
    if (agent === 'claude') {
      // The second message has to stand inside the running answer before that answer is allowed to
      // finish.
      await expect.poll(() => said(agent)).toEqual([FIRST, some, 'second @@fail 400', some]);
      for (const service of services) service.hurry();
    }
    const asked = workspace.page.locator('.queue-tag:visible');
    await expect.poll(() => asked.count()).toBe(1);
    await workspace.shot(`joined-${agent}-failed`);
    // Word counts differ between the agents, so only the messages are compared. Each must appear
    // once and in order.
    expect((await said(agent)).filter((part) => typeof part === 'string')).toEqual([
      FIRST,
      'second @@fail 400',
    ]);
    // Just one agent is at work, so the sum over both doubles rises with its requests alone and no
    // double has to be picked.
    const requests = () => services.reduce((sum, service) => sum + service.requests.length, 0);
    // Taken before the press, so that a higher sum can only mean something was sent after it.
    const before = requests();
    await asked.getByRole('button', { name: 'Send', exact: true }).click();
    // The same error ends that, too, and the question may be back at once.
    await expect.poll(requests).toBeGreaterThan(before);
  },
);
