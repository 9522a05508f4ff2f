// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PermissionCard } from '../../shared/channels/permissions.ts';
import { closeQuestionAnchor, noteQuestionAnchor } from '../permissions/question-anchors.ts';
import { type Chat, chatsOf } from '../state/chats.ts';
import { playCalls } from '../state/testing/play-calls.ts';
import { cInst } from '../state/windows.ts';
import { runTurn } from '../turns/fixture.ts';
import { chatSendQuotes } from './chat-links.ts';
import { saidIn } from './said-in-chat.ts';

// The fake clock must be in place before a turn starts, or its timers would run on real time and
// the jump of two seconds further down would not reach them.
beforeEach(() => void vi.useFakeTimers({ now: 1_000_000 }));
afterEach(() => void vi.useRealTimers());

/**
 * Comes to 4689 characters, more than the feed keeps of a remark, so `saidIn` has to find it in
 * the message's text by its beginning. The number in each sentence makes a cut at the wrong place
 * show.
 */
const long = Array.from({ length: 200 }, (_, n) => `Line ${n} of \`total.js\`.`).join(' ');

/** A turn as it runs: `? Plan → Accept` is a card with its answer, all else the agent's words before a step. */
test.each([
  [
    'marks',
    ['I look.', 'Two faults in `total.js`.', '? Plan → Accept', 'Now I **mend** it.', '? Result → Accept'],
  ],
  ['a long remark', [long, '? Plan → Accept', `Anew: ${long}`, '? Result → Accept']],
  ['the same words twice', ['I test.', '? Plan → Accept', 'I test.', '? Result → Accept']],
  ['an arrow', ['From `a`:\n\n→ `b`', '? Plan → Accept']],
  ['cards alone', ['? Plan → Accept', '? Result → Accept']],
])(
  'what the agent said before and after a card stands there in the file and in a link, too: %s',
  async (_name, course) => {
    playCalls({ persistMessagePatch: () => {} });
    const page = runTurn();
    const told: string[] = [];
    for (const [n, words] of course.entries()) {
      // '? Plan → Accept' gives the label 'Plan' and the answer 'Accept'. Plain words don't match,
      // so `label` stays undefined and the words themselves go into `told`.
      const [, label, answer = ''] = /^\? (.+) → (.+)$/.exec(words) ?? [];
      if (!label) page.event({ type: 'delta', text: `${words}\n\n` });
      // A step follows every entry, also a card, so that what was said before it ends there as a
      // remark of its own.
      page.event({ type: 'tool', toolId: `${n}`, label: 'step', actKind: 'cmd', actName: '' });
      told.push(label ?? words);
      if (!label) continue;
      const card = { permId: `${n}`, kind: 'question', instanceId: 'claude-1', label } as PermissionCard;
      noteQuestionAnchor(card, () => {});
      closeQuestionAnchor(card, true, { label: answer });
      told.push(`You:\n${answer}`);
    }
    page.event({ type: 'delta', text: 'All `2` pass.' });
    page.event({ type: 'done', text: '' });
    vi.advanceTimersByTime(2000);
    const chat = cInst().chat as Chat;
    const file = saidIn(chat.messages).map(({ role, text }) => (role === 'user' ? `You:\n${text}` : text));
    // The link is looked up among the agent's chats, so the list is emptied and given this one
    // alone.
    chatsOf('claude').splice(0, Number.POSITIVE_INFINITY, chat);
    const [link] = await chatSendQuotes('varnolt://chat/claude/chat');
    const all = [...told, 'All `2` pass.'].join('\n\n');
    expect(file.filter(Boolean).join('\n\n')).toBe(all);
    // A link heads the agent's words with 'Agent:', which `told` lacks. It also has text above
    // them, so it can only contain the whole.
    expect(link?.text.replaceAll(/^Agent:\n/gm, '')).toContain(`\n\n${all}`);
  },
);

test('what Codex said before a card stands above the answer to it, though its text holds only the last words', () => {
  // Read from the end: the last note is neither in the text nor before a card, so it is left out.
  // The card then splits off 'Accept', and the first note joins the question 'Plan' above it.
  const notes = ['Two faults in `total.js`.', 'Plan\n\n→ Accept', 'Now I mend them.'];
  const items = notes.flatMap((text) => [
    { k: 'note', text },
    { k: 'step', text: 'node total.js' },
  ]);
  const said = saidIn([{ role: 'bot', text: 'All pass.', work: { items } }]);
  expect(said.map(({ text }) => text)).toEqual(['Two faults in `total.js`.\n\nPlan', 'Accept', 'All pass.']);
});
