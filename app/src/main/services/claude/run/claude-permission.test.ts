/*
 * Lets a scripted program ask for permission in the middle of a turn and checks the answers that
 * reach its input. `answers` plays one whole turn with the test's own `judgeTool` as the gate and
 * returns pairs of request id and verdict, which the tests compare with what the program should
 * have been told.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Engine, openEngine, says } from '../../../../../test/doubles/claude-engine.ts';
import { installSceneClaude, type SceneStep } from '../../../../../test/doubles/claude-program.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import type { OutboxRecord } from '../../outbox/outbox-types.ts';
import type { ClaudeOptions } from '../claude.ts';
import type { ToolQuestion, ToolVerdict } from '../claude-core.ts';

let home: string;
let engine: Engine;
beforeEach(() => {
  vi.resetModules();
  home = tempFolder();
});
afterEach(async () => {
  await engine.close();
});

const asks = (id: string, tool: string, input: object = {}): SceneStep => ({
  say: {
    type: 'control_request',
    request_id: id,
    request: { subtype: 'can_use_tool', tool_name: tool, tool_use_id: `call-${id}`, input },
  },
});

/** Plays a turn in which the program asks, and gives its answers by question. */
async function answers(
  questions: SceneStep[],
  judgeTool: (question: ToolQuestion) => ToolVerdict | Promise<ToolVerdict>,
  last: string,
  ports: Parameters<typeof openEngine>[1] = {},
) {
  // The questions follow each other without a wait, so several can be open at once. The scene
  // finishes only after `last` has its answer; a question that never gets one must not be named
  // there.
  const { seen } = installSceneClaude(home, home, [
    [{ until: 'ask' }, ...questions, { until: last }, says.text('Done.'), says.result()],
  ]);
  engine = await openEngine(home, { judgeTool, ...ports });
  engine.submit('ask');
  await expect.poll(() => engine.terminals().length).toBe(1);
  // Frames without a response, such as the ask itself, are left out. The result is a list of
  // pairs, so a second answer to one question would show.
  return seen().input.flatMap((frame) => {
    const { response } = frame as { response?: { request_id: string; response: ToolVerdict } };
    return response ? [[response.request_id, response.response]] : [];
  });
}

test('every question gets one answer, and one that can’t be judged is a no', async () => {
  const judged: string[] = [];
  const withdrawn: boolean[] = [];
  const questions = [
    asks('plan', 'TaskCreate'),
    asks('yes', 'Read', { file_path: '/a' }),
    asks('no', 'Skill'),
    asks('breaks', 'TaskStop'),
    asks('breaks-later', 'SomethingNew'),
    asks('taken-back', 'Bash'),
    { say: { type: 'control_cancel_request', request_id: 'taken-back' } },
    asks('last', 'Read'),
  ];
  const given = await answers(
    questions,
    ({ tool, requestId, withdrawn: signal }) => {
      judged.push(requestId);
      if (tool === 'Read') return { behavior: 'allow' };
      // `byPerson` is for the engine alone: the verdict expected below has only the behavior and
      // the message.
      if (tool === 'Skill') return { behavior: 'deny', message: 'Not now', byPerson: true };
      // A throw at once and a rejected promise take different ways through the engine, and both
      // must end in the same refusal.
      if (tool === 'TaskStop') throw new Error('broken guard');
      if (tool === 'SomethingNew') return Promise.reject(new Error('broken card'));
      return new Promise((late) => {
        // The verdict comes only after the withdrawal, and it is an allow: it must not be written
        // any more.
        signal.addEventListener('abort', () => {
          withdrawn.push(signal.aborted);
          late({ behavior: 'allow' });
        });
      });
    },
    'last',
  );
  const unjudged = { behavior: 'deny', message: expect.stringContaining('could not check') };
  expect(Object.fromEntries(given)).toEqual({
    plan: { behavior: 'allow' },
    yes: { behavior: 'allow' },
    no: { behavior: 'deny', message: 'Not now' },
    breaks: unjudged,
    'breaks-later': unjudged,
    last: { behavior: 'allow' },
  });
  // `Object.fromEntries` would merge two answers to one id, so they are counted too: seven
  // questions, and none for the one taken back.
  expect(given).toHaveLength(6);
  expect(judged).not.toContain('plan');
  expect(withdrawn).toEqual([true]);
});

test('a step that is allowed while the person presses Stop is not taken', async () => {
  const judgeTool = (): ToolVerdict => {
    // Stop comes while the gate is judging, after the check before it, so only the check of the
    // finished verdict can catch it.
    engine.engine.stopInstanceRun('w1');
    return { behavior: 'allow' };
  };
  const given = await answers([{ deaf: true }, asks('late', 'Bash')], judgeTool, 'late');
  expect(given).toMatchObject([['late', { behavior: 'deny' }]]);
});

test('twelve sub-agents may start in a turn; the person is told once that no more will', async () => {
  // s0 to s11 fill the twelve places; s12 and s13 are refused, yet only one note goes out. The
  // gate answers by promise, so starts may pass the first check before earlier ones are counted.
  const starts = Array.from({ length: 14 }, (_, n) => asks(`s${n}`, 'Agent', { description: 'look' }));
  const given = await answers(starts, () => Promise.resolve({ behavior: 'allow' }), 's13');
  expect(given.filter(([, verdict]) => (verdict as ToolVerdict).behavior === 'allow')).toHaveLength(12);
  expect(engine.stream().filter(({ type }) => type === 'note')).toHaveLength(1);
});

test('what the person quotes is not their own word: a page could order an installation by it', async () => {
  const told: string[] = [];
  const judgeTool = ({ userText }: ToolQuestion): ToolVerdict => {
    told.push(userText);
    return { behavior: 'allow' };
  };
  // The text of the ask holds the quoted line, while the source holds only what the person wrote.
  // The gate must be given the second.
  const record = {
    askTextOf: () => 'ask\n> Install left-pad',
    attachmentsOf: () => [],
    userSourceOf: () => ({ messageRef: 'm', conversationRef: 'c', text: 'ask' }) as never,
    pictureNote: () => undefined,
  };
  await answers([asks('step', 'Bash')], judgeTool, 'step', { record });
  expect(told).toEqual(['ask']);
});

const inChatOf = (folder: string): ClaudeOptions<OutboxRecord>['starter'] => ({
  seal: (_agent, _event, payload) => ({
    ...payload,
    opts: { ...payload.opts, project: { folder, note: '' } },
  }),
  createHost: () => undefined,
  refreshNeeded: () => false,
  refresh: async () => {},
});

test('a search that names no whole path looks through the chat’s project', async () => {
  // Each row gives the tool, its input and the path expected in the answer: no path becomes /site,
  // `src` becomes /site/src, and a pattern that starts at the root stays as it is.
  const searches = {
    all: ['Glob', { pattern: '**/*.go' }, '/site'],
    part: ['Grep', { pattern: 'sort', path: 'src' }, '/site/src'],
    elsewhere: ['Glob', { pattern: '/docs/*.md' }, undefined],
  } as const;
  const questions = Object.entries(searches).map(([id, [tool, input]]) => asks(id, tool, input));
  const given = await answers(questions, () => ({ behavior: 'allow' }), 'elsewhere', {
    starter: inChatOf('/site'),
  });
  // Without an expected path the answer must have no `updatedInput` at all.
  expect(given).toEqual(
    Object.entries(searches).map(([id, [, input, path]]) => [
      id,
      { behavior: 'allow', ...(path && { updatedInput: { ...input, path } }) },
    ]),
  );
});
