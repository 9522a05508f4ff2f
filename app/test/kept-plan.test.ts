// A plan that the person edits over several messages, and a reload in the last moment of a turn.
import { expect, test } from 'vitest';
import { AGENTS, agentAtWork } from './agents-at-work.ts';
import type { ClaudeService } from './doubles/claude-service.ts';
import { type ScriptedCall, toolScript } from './doubles/tool-script.ts';

const item = (subject: string): ScriptedCall => ({
  name: 'TaskCreate',
  input: { subject, description: subject },
});
/**
 * The extra fields are spread last, so a caller can add words or a pause to the call, or replace
 * its name and input.
 */
const done = (taskId: string, more: Partial<ScriptedCall> = {}): ScriptedCall => ({
  name: 'TaskUpdate',
  input: { taskId, status: 'completed' },
  ...more,
});

test.runIf(AGENTS.includes('claude'))(
  'a plan stays as the person left it from message to message, and a reload at the end takes nothing from the answer',
  async () => {
    const { workspace, read, ...work } = await agentAtWork('claude', { 'shelf.txt': 'Cups and vases.\n' });
    const service = work.service as ClaudeService;
    const { page } = workspace;
    const claude = page.locator('.agent-col[data-agent="claude"]');
    // The ghost row is left out because filling needs a locator that matches a single field.
    const input = claude.locator('.composer-row:not(.composer-ghost) .input');
    const plan = page.locator('.plan-window .plan-item-text');
    const told = () => JSON.stringify(service.requests.at(-1));
    const say = async (words: string, ...calls: ScriptedCall[]) => {
      // The script is set under the message's exact words before they are sent, so it is ready
      // when the request arrives.
      service.cues.set(words, toolScript(...calls));
      await input.fill(words);
      await input.press('Enter');
    };
    // The count runs over the whole chat, not one turn: the first message waits for 1, the second
    // for 2.
    const answers = (count: number) =>
      expect.poll(() => claude.locator('.af-time').count(), { timeout: 240_000 }).toBe(count);

    await say('Prepare the fair', ...['Write prices', 'Draw a logo', 'Print posters'].map(item));
    await answers(1);
    await claude.locator('.plan-strip-open').click();
    await plan.nth(1).fill('Draw a round logo');
    // Emptying an item and then pressing Backspace takes it out of the plan, which leaves two of
    // the three.
    await plan.nth(2).fill('');
    await plan.nth(2).press('Backspace');
    await say('Go on with it', { ...read('shelf.txt'), say: 'First the shelf.' }, done('1'));
    await answers(2);
    // The dot doesn't match a line break, but the request is read as JSON, where breaks are
    // escaped, so the pattern can reach across lines.
    expect(told()).toMatch(/edited.*- \[ \] Draw a round logo/);
    expect(await plan.allTextContents()).toEqual(['Write prices', 'Draw a round logo']);
    await plan.nth(1).fill('Draw a small round logo');
    await workspace.shot('kept-plan-window');

    // The long text, 60 times 14 characters, keeps the turn visibly running, and the last sentence
    // alone must remain as the answer.
    const thinking = { say: 'Let me think. '.repeat(60), pauseMs: 100, thenSay: 'The fair can begin.' };
    await say('Finish it', { ...read('shelf.txt'), say: 'Once more the shelf.' }, done('2', thinking));
    await expect.poll(() => claude.locator('.answer').last().textContent()).toContain('think');
    // A shorter turn is shown without its time.
    await expect.poll(() => claude.locator('.thinking-line').textContent()).toMatch(/[1-9] ?s/);
    service.hurry();
    // The page hears nothing more of the turn.
    await page
      .evaluate(() => {
        // The loop after this holds the page's script thread for four seconds, so events that
        // arrive while the hurried turn ends are not handled before the page goes. The evaluation
        // may be cut off by the reload, which is why its rejection is swallowed.
        location.reload();
        const until = performance.now() + 4_000;
        while (performance.now() < until);
      })
      .catch(() => undefined);
    const last = claude.locator('.bubble-row.bot').last();
    await expect.poll(() => last.locator('.af-time').textContent(), { timeout: 240_000 }).toMatch(/, in \d/);
    expect(await last.locator('.answer').textContent()).toBe('The fair can begin.');
    // The steps and notes from before the reload must still belong to the answer, not just its
    // closing sentence.
    expect(await last.locator('.work-note, .step').count()).toBeGreaterThan(3);
    // The finished answer carries the plan with the person's last wording, and the removed item
    // has not come back.
    expect(await last.locator('.plan-chip-text').allTextContents()).toEqual([
      'Write prices',
      'Draw a small round logo',
    ]);
    expect(await claude.locator('.plan-strip-open').textContent()).toContain('2 of 2 done');
    // Three messages, three answers: the reload has neither split the last one nor added another.
    expect(await claude.locator('.bubble-row.bot').count()).toBe(3);
    await workspace.shot('kept-plan');
  },
);
