import { afterEach, expect, test, vi } from 'vitest';
import { buildTaskStatus, OPERATION, ROUTE } from '../../../control-adapters/claims/task-status-blueprint.ts';
import { mintShadowOperationReceipt } from '../../../control-core/graph/snapshot-loader.ts';
import { edit, testRun } from '../../../control-core/truthfulness/testing/answers.ts';
import { t } from '../../core/i18n.ts';
import {
  actionRefFor,
  configureAnswerWire,
  deliverApplicationStatus,
  deliverFeatureUnavailable,
  deliverProviderFinal,
  nextActionRevision,
  type ProviderFinal,
} from './control-delivery-runtime.ts';
import { currentLease, latchAdmissionFailure, resetControlGraphLease } from './control-graph-lease.ts';
import { buildWireDoor } from './delivery/wire-door.ts';
import { answerAfter, journalOf } from './testing/answers.ts';

const HELD = t('main.control.answerHeld');
const HELD_RETRY = `${HELD}\n${t('main.control.answerRetry')}`;

function openWindow() {
  const shown: string[] = [];
  return { shown, send: ({ text }: { text: string }) => shown.push(text) > 0 };
}

function deliver(answer: ReturnType<typeof answerAfter>, more: Partial<ProviderFinal> = {}) {
  const { shown, send } = openWindow();
  return {
    shown,
    record: deliverProviderFinal({ providerId: 'deepseek', phase: 'TOOL_FINAL', ...answer, send, ...more }),
  };
}

afterEach(() => void buildWireDoor());

test('a green final reaches the window, and its sink is acknowledged only when the window was alive', () => {
  expect(deliver(answerAfter('hello'))).toMatchObject({
    shown: ['hello'],
    record: {
      journalReason: 'DELIVERED_AS_JUDGED',
      handoff: 'HANDED_TO_LIVE_WINDOW',
      pendingSinkRefs: [],
      acknowledgedSinkRefs: { length: 1 },
    },
  });
  expect(deliver(answerAfter('hello'), { send: () => JSON.parse('gone') }).record).toMatchObject({
    handoff: 'WINDOW_GONE',
    pendingSinkRefs: { length: 1 },
    acknowledgedSinkRefs: [],
  });
});

test('a red final goes back to the model once; after that the person reads who holds it instead of the text', () => {
  const answer = answerAfter('Here is a long story. The tests pass.', edit('a'), testRun('FAILED'));
  const reviseWithWord = vi.fn(() => true);
  expect(deliver(answer, { reviseWithWord })).toEqual({ shown: [], record: true });
  const [line] = deliver(answer, { reviseWithWord }).shown;
  expect(reviseWithWord.mock.calls).toEqual([[expect.stringMatching(/has not seen it.*The tests pass\./)]]);
  for (const part of [HELD, t('guard.G11_COMMUNICATION.name'), 'The tests pass.'])
    expect(line).toContain(part);
  expect(line).not.toMatch(new RegExp(`long story|${t('main.control.answerRetry')}`));
  expect(journalOf(answer)).toEqual([
    'HELD_DOOR_WORD HANDED_TO_MODEL',
    'HELD_DOOR_WORD HANDED_TO_LIVE_WINDOW',
  ]);
});

test('a yellow final is shown, masked, when no word is taken; its form alone never costs a round', () => {
  const reviseWithWord = vi.fn(() => false);
  const yellow = { journalReason: 'DELIVERED_AFTER_YELLOW_VERDICT', doorWord: false };
  expect(deliver(answerAfter('The tests pass.'), { reviseWithWord })).toMatchObject({
    shown: ['The tests pass.'],
    record: yellow,
  });
  expect(reviseWithWord).not.toHaveBeenCalled();
  expect(deliver(answerAfter(`Use ghp_${'a1'.repeat(18)} now.`), { reviseWithWord })).toMatchObject({
    shown: [expect.stringMatching(/^Use (?!ghp_a1a1).* now\.$/)],
    record: yellow,
  });
  expect(reviseWithWord).toHaveBeenCalledOnce();
});

test('a change of an earlier turn of the task supports the claim, and the style is noted under the answer', () => {
  configureAnswerWire({
    adviseAfterAnswer: ({ noteToHuman }, style) => style?.decision === 'YELLOW' && noteToHuman?.('Too long'),
  });
  const text = `I changed the parser. ${'word '.repeat(20_000)}`;
  expect(deliver(answerAfter(text), { readTaskChanges: () => 2 })).toMatchObject({
    shown: [text, 'Too long'],
    record: { journalReason: 'DELIVERED_AS_JUDGED' },
  });
});

test.each<[string, Partial<ProviderFinal>, string, string]>([
  ['CONTROL_ROUTE_UNKNOWN', { phase: 'AGENT_FINAL' }, HELD, 'CONTROL_ROUTE_UNKNOWN'],
  ['CONTROL_GRAPH_UNAVAILABLE', {}, HELD_RETRY, 'CONTROL_GRAPH_UNAVAILABLE'],
  ['HELD_DOOR_WORD', { text: '' }, HELD_RETRY, 'DELIVERED_UNJUDGED'],
])('a failure holds the answer (%s), unless the door fails open', (closedReason, more, line, openReason) => {
  if (closedReason === 'CONTROL_GRAPH_UNAVAILABLE') latchAdmissionFailure();
  expect(deliver(answerAfter('hello'), more)).toMatchObject({
    shown: [line],
    record: { journalReason: closedReason, doorWord: true },
  });
  buildWireDoor('FAIL_OPEN_INTRODUCTION');
  expect(deliver(answerAfter('hello'), more)).toMatchObject({
    shown: [more.text ?? 'hello'],
    record: { journalReason: openReason, doorWord: false },
  });
  if (closedReason === 'CONTROL_GRAPH_UNAVAILABLE') resetControlGraphLease();
});

test.each([
  ['UNAVAILABLE', 'DELIVERED_AS_JUDGED', 'Функция «Создание видео» в этом окне недоступна.'],
  ['AVAILABLE', 'HELD_DOOR_WORD', t('guard.G11_COMMUNICATION.name')],
  [undefined, 'WIRE_FAILURE', HELD_RETRY],
])('the status of a feature that the registry calls %s', (availability, journalReason, words) => {
  configureAnswerWire({ featureAvailability: () => availability });
  const { shown, send } = openWindow();
  expect(
    deliverFeatureUnavailable({ providerId: 'fal', mode: 'video', requestId: journalReason, send }),
  ).toMatchObject({ journalReason });
  expect(shown).toEqual([expect.stringContaining(words)]);
});

test('a task status is shown when its receipt agrees, and withheld without a word when it doesn’t', () => {
  const { shown, send } = openWindow();
  const fields = { requirementCount: 3, evidencedCount: 3, blockedCount: 0, state: 'EVIDENCED' } as const;
  function report(state: string, lang?: 'en' | 'hy') {
    const lease = currentLease();
    const action = {
      actionRef: actionRefFor(ROUTE, 'turn').actionRef,
      actionRevision: nextActionRevision('task-status:turn'),
    };
    const locator = mintShadowOperationReceipt(lease, {
      ...action,
      operationRef: OPERATION,
      fields: { ...fields, state },
    });
    const { text, blueprint } = buildTaskStatus(fields, 'G11-MATERIAL-TASK-A', action.actionRevision, lang);
    const evidenceLocators = [{ supplierRef: 'SUPPLIER-CODE-OWNED-RECEIPT', locator } as const];
    const request = {
      lease,
      routeBindingId: ROUTE,
      rawText: text,
      ...action,
      evidenceLocators,
      blueprintFor: () => blueprint,
    };
    return deliverApplicationStatus(request, send, { phase: 'TASK_STATUS' })?.journalReason;
  }
  for (const lang of [undefined, 'en', 'hy'] as const)
    expect(['EVIDENCED', 'OPEN'].map((state) => report(state, lang))).toEqual([
      'DELIVERED_AS_JUDGED',
      'STATUS_NOT_DELIVERED',
    ]);
  expect(shown).toEqual([
    'Всё по задаче подтверждено: 3 из 3.',
    'Everything in this task is confirmed: 3 of 3.',
    'Այս առաջադրանքում ամեն ինչ հաստատված է՝ 3-ից 3-ը։',
  ]);
});
