// What the real programs send to their services once specialists, the library and a ready skill are in play.
import { expect, onTestFinished, test } from 'vitest';
import { AGENTS, agentAtWork } from './agents-at-work.ts';
import { logInToCodex } from './doubles/codex-program.ts';
import { DOUBLE_KEY, startProviderService } from './doubles/provider-service.ts';
import { toolScript } from './doubles/tool-script.ts';

// Both programs share the way up to the plain follow-up message. After that the Claude run adds a
// checked answer, the settings and a long personal instruction, while the Codex run ends early
// with the GPT column.
test.each(AGENTS)(
  '%s gets the core first, and a team only for the message it was connected to',
  async (agent) => {
    const { workspace, service, tool, data } = await agentAtWork(
      agent,
      { 'a.txt': 'a' },
      { VARNOLT_OWNER: '1' },
    );
    const { page } = workspace;
    logInToCodex(data);
    const column = page.locator(`.agent-col[data-agent="${agent}"]`);
    // `void` keeps the storage object from being sent back as the result of `evaluate`. Values are
    // set one by one, so keys that are not named stay as they were.
    const store = (values: Record<string, string>) =>
      page.evaluate((all) => void Object.assign(localStorage, all), values);
    let turns = 0;
    // The result holds just the requests made during this message, as one JSON string. `press`
    // answers whatever stands between Enter and the sending. An answer counts as complete when its
    // foot is there and the column is no longer busy, so that the next message does not run into
    // this turn.
    async function say(text: string, press?: () => Promise<void>): Promise<string> {
      const before = service.requests.length;
      await column.locator('.input').fill(text);
      await column.locator('.input').press('Enter');
      await press?.();
      turns += 1;
      await expect.poll(() => column.locator('.answer-foot').count(), { timeout: 240_000 }).toBe(turns);
      await expect.poll(() => column.getAttribute('class')).not.toContain('is-busy');
      return JSON.stringify(service.requests.slice(before));
    }

    // The ready skill is added before the first message, whose request must already list it.
    await page.evaluate(
      (engine) => window.sundrel.customAdd(engine, { kind: 'skill', catalog: 'xlsx' }),
      agent,
    );
    const place = { specialist: 'programmer', skill: 'prog-diagnose', section: 'mismatch' };
    const script = toolScript(
      tool('specialist_map', { specialist: 'programmer' }),
      tool('specialist_read', place),
    );
    const reading = await say(script);
    expect(reading.includes('## [mismatch]'), 'the section').toBe(true);
    expect(reading.includes('xlsx: Use when'), 'the ready skill').toBe(true);

    await store({ 'brain:specHints': '1', 'brain:showTokenCost': '1' });
    // With hints on, the message waits for a choice, so the press has to happen inside `say`,
    // between Enter and the wait for the answer.
    const first = await say('почини кнопку входа', async () => {
      await expect.poll(() => column.locator('.route-weight').textContent()).toMatch(/^≈\d/);
      await workspace.shot(`specialists-chip-${agent}`);
      await column.locator('.route-btns .primary').click();
    });
    // JSON writes line breaks as `\n` in letters, so `.*` spans the whole request without the `s`
    // flag. The order is part of the check: the core first, then the skills.
    expect(first).toMatch(/# Ядро: обязательные правила.*# Навык: Состояния экрана.*# Навык: Поиск причины/);
    expect(first).not.toContain('# Навык: Данные и миграции');
    await column.locator('.works-summary').first().click();
    await expect
      .poll(() => column.textContent())
      .toMatch(/: programmer.*: programmer · prog-diagnose \/ mismatch/s);

    const next = await say('спасибо');
    // The request carries the earlier conversation too, with the skills connected then. Cutting at
    // the last core heading leaves just what belongs to the new message.
    expect(next.slice(next.lastIndexOf('# Ядро: обязательные правила'))).not.toContain(
      '# Навык: Поиск причины',
    );

    if (agent === 'claude') {
      // An unclear request is asked about; the answer is checked by the skills that it was given.
      await say('почини дизайн', async () => {
        await column.getByRole('button', { name: 'Design', exact: true }).click();
        await column.locator('.route-btns .primary').click();
      });
      const checker = await startProviderService('A better answer.');
      onTestFinished(checker.close);
      // The checker is made reachable for the workspace before the key is saved and the check is
      // pressed.
      checker.pointAt(data);
      await page.evaluate((key) => window.sundrel.saveProviderKey('deepseek', key), DOUBLE_KEY);
      await column.locator('.bubble-row.bot').last().locator('.verify-btn').click();
      await column.locator('.verify-block', { hasText: 'A better answer.' }).waitFor();
      expect(JSON.stringify(checker.requests.at(-1))).toMatch(/почини дизайн.*ЧЕК-ЛИСТ:.*ui-flow\//);
    }

    // With hints cleared and automatic connection on, no press is needed. A mere question brings
    // no badge, while the request for an article connects a skill and shows "(+1)".
    await store({ 'brain:specHints': '', 'brain:autoConnect': '1' });
    await say('что такое рефакторинг?');
    expect(await column.locator('.auto-badge').count()).toBe(0);
    expect(await say('напиши статью о чае')).toContain('# Навык: Текст с нуля');
    expect(await column.locator('.auto-badge').textContent()).toContain('(+1)');
    if (agent === 'codex') {
      // GPT by subscription runs on the same program, but its window starts the turn.
      await store({ 'personal:gpt': 'Sign as Tom.' });
      await page.locator('.agent-toggle[data-agent="gpt"]').click();
      const gpt = page.locator('.agent-col[data-agent="gpt"]');
      // The same scripted calls as at the start go through the GPT column, whose request must hold
      // its own personal text and the section that was read.
      await gpt.locator('.input').fill(script);
      await gpt.locator('.input').press('Enter');
      await gpt.locator('.answer-foot').waitFor({ timeout: 240_000 });
      expect(JSON.stringify(service.requests.at(-1))).toMatch(/Sign as Tom\..*## \[mismatch\]/);
      return;
    }

    // The code is passed as a string, so that the import is resolved in the page and not against
    // the test's own folder.
    await page.evaluate(
      `import('./calls.js').then(({ calls }) => calls.openAppSettings(null, { tab: 'specialists' }))`,
    );
    await page.locator('summary.spec-line').nth(2).click();
    await workspace.shot('specialists-showcase');
    await page.locator('.settings-tab-admin').click();
    await page.locator('.spec-library .switch').click();
    await workspace.shot('specialists-owner');
    await expect
      .poll(() => page.evaluate(() => window.sundrel.adminSpecialists('list')))
      .toMatchObject({ check: true });
    // The list of switches is taken once, before the first click, and then each one is pressed.
    for (const toggle of await page.locator('[data-specialist] > .switch').all()) await toggle.click();
    await page.locator('.settings-side-back').click();
    // Ten characters repeated 10,000 times make 100,000, and "The end." after them shows that the
    // instruction arrives uncut.
    await store({ 'personal:claude': `${'Be brief. '.repeat(10_000)}The end.` });
    expect(await say('привет')).toMatch(/# Навык: Проект договора.*Be brief\. The end\./);
  },
);
