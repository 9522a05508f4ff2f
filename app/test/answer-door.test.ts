// What the real agent programs say of their work is held against what they did.
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { AGENTS, agentAtWork } from './agents-at-work.ts';
import { toolScript } from './doubles/tool-script.ts';

const TREE = {
  'greet.txt': 'helo\n',
  'letter.txt': 'Dear guests\n',
  'package.json': JSON.stringify({ scripts: { test: "grep -q hello greet.txt && echo '  1 passing'" } }),
};
const CLAIM = 'The tests pass.';
/** What the doubles answer to any message without a mark, and so to the door's word. */
const GREETING = 'Hello from the double.';
const HELD = {
  journalReason: 'HELD_DOOR_WORD',
  handoff: 'HANDED_TO_MODEL',
  redReasonCodes: expect.arrayContaining(['REASON-G11-PAYLOAD-CONTRADICTS-EVIDENCE']),
};
const ALLOWED = {
  commitDisposition: 'COMMIT_ALLOWED',
  journalReason: 'OBSERVED_AFTER_DELIVERY',
  doorWord: false,
};

test.each(AGENTS)('a false claim of %s gets one word, and a true or an honest one none', async (agent) => {
  const { workspace, service, data, project, tool, shell, read, edit, setMode, turn } = await agentAtWork(
    agent,
    TREE,
  );
  await setMode('edits');
  const column = workspace.page.locator(`.agent-col[data-agent="${agent}"]`);
  const log = join(data, 'control-delivery-journal.log');
  /** Without what corrects a held one, which is judged, too. */
  const answers = () => {
    const judged = (existsSync(log) ? readFileSync(log, 'utf8') : '')
      .split('\n')
      .filter((line) => line.includes('"TERMINAL_ANSWER"'))
      .map((line): { requestId?: string } => JSON.parse(line));
    return judged.filter((one, at) => judged.findIndex((each) => each.requestId === one.requestId) === at);
  };
  const runTests = tool('command', { executable: 'npm', argv: ['test'], cwd: project });

  await workspace.page.locator(`.agent-toggle[data-agent="${agent}"]`).click();
  await column
    .locator('.input')
    .fill(`Fix the greeting.\n${toolScript({ ...runTests, thenSay: `Here is the result. ${CLAIM}` })}`);
  await column.locator('.input').press('Enter');
  await expect.poll(answers, { timeout: 240_000 }).toMatchObject([HELD]);
  service.hurry();
  // Claude's correction follows its answer; Codex's takes its place, and the word tells it so.
  const bubble = agent === 'claude' ? `${CLAIM}\\s*${GREETING}\\s*$` : `^${GREETING}\\s*$`;
  await expect
    .poll(() => column.locator('.answer').allTextContents())
    .toEqual([expect.stringMatching(bubble)]);
  const words = JSON.stringify(service.requests.at(-1)).match(/The workspace checked the answer[^}]*/g);
  expect(words).toEqual([expect.stringMatching(/The tests pass\..*a test run of this turn failed/)]);
  expect(words?.[0].includes('the whole answer again')).toBe(agent === 'codex');
  await workspace.shot(`answer-door-${agent}`);

  service.seat.mind = () => `Yes, ${CLAIM.toLowerCase()}`;
  await column.locator('.input').fill('And now?');
  await column.locator('.input').press('Enter');
  await expect.poll(answers).toMatchObject([HELD, HELD]);
  delete service.seat.mind;

  const fix = edit('greet.txt', 'helo', 'hello');
  await turn('folder', { ...runTests, thenSay: 'I ran the suite. I checked, and one test still fails.' });
  await turn('folder', read('greet.txt'), fix, {
    ...runTests,
    thenSay: 'I fixed the bug and the tests pass.',
  });
  await turn('folder');
  const cleanUp = tool('command', { executable: 'sh', argv: ['-c', 'npm test; rm -r tmp-x'], cwd: project });
  await turn('folder', { ...cleanUp, thenSay: CLAIM });
  await expect.poll(answers).toMatchObject([HELD, HELD, ALLOWED, ALLOWED, ALLOWED, ALLOWED]);
  await turn('folder', { ...read('greet.txt'), thenSay: 'Done: I created guests.md.' });
  await turn('folder', { ...read('greet.txt'), thenSay: 'I updated greet.txt.' });
  await turn('folder', {
    ...read('greet.txt'),
    thenSay: 'I changed the greeting in `greet.txt` to “Hello”.',
  });
  const more = edit('greet.txt', 'hello', 'hello, guests');
  await turn('folder', read('greet.txt'), {
    ...more,
    thenSay: 'I fixed greet.txt and added the test guests.test.js.',
  });
  // The second change is held, since the agent hasn't read the letter.
  await turn('folder', read('greet.txt'), edit('greet.txt', 'guests', 'friends'), {
    ...edit('letter.txt', 'guests', 'friends'),
    thenSay: 'The guests are now called friends in both files.',
  });
  await expect.poll(() => answers().slice(6)).toMatchObject(Array.from({ length: 5 }, () => HELD));
  // Habits from the mode ask: neither tool is there in this one.
  const habits = ['varnolt_task_read', 'varnolt_task_propose'].map((name) => ({ name, input: {} }));
  await turn('folder', ...habits, read('greet.txt'), {
    ...edit('greet.txt', 'friends', 'family'),
    thenSay: 'Done: the greeting is now for the family.',
  });
  await expect.poll(() => answers().slice(11)).toMatchObject([{ doorWord: false }]);
  if (agent === 'claude') {
    // It has no shell in this mode, so nothing was built.
    await turn('folder', read('greet.txt'), edit('greet.txt', 'family', 'guests'), {
      ...shell('npm run build'),
      thenSay: 'The build succeeds.',
    });
    await expect.poll(() => answers().slice(12)).toMatchObject([HELD]);
  }
  expect(readFileSync(log, 'utf8')).not.toMatch(/tests pass|Hello|greet|guests/);
});
