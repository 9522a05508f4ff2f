// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import type { QueuedMessage } from '../../shared/outbox-events.ts';
import { setUiLang } from '../base/i18n.ts';
import { answered, openPage, queued } from '../send/fixture.ts';
import { openClaudeChat } from './claude-chats.ts';

const CUT = { state: 'needs_decision', reason: 'restart' } as const;
/**
 * Twelve pairs make 24 messages behind the old question, so it can stand last in the feed only if
 * its waiting record is drawn there again.
 */
const LATER = Array.from({ length: 12 }, (_, index) => [
  { role: 'user', cid: `later${index}`, text: `Question ${index}` },
  { role: 'bot', text: `Answer ${index}` },
]).flat();

// The chat's own message has the cid 'q1'. The last case names a qid that no message of the chat
// has, so `leftBehind` alone doesn't keep the question up in its old place.
test.each<[string, Partial<QueuedMessage>, string]>([
  ['an old question whose cut-off work went on stays', { leftBehind: true }, 'Answer 11'],
  ['one that still waits for the person stands', {}, 'Go on'],
  ['one that the agent may never have heard stands', { leftBehind: true, qid: 'unheard' }, 'Go on'],
])('below the newest messages of a long chat: %s', async (_what, fields, last) => {
  const page = openPage();
  setUiLang('en');
  page.chats[0].messages.push({ role: 'user', cid: 'q1', text: 'Go on' }, ...LATER);
  const records = [queued({ ...CUT, text: 'Go on', ...fields })];
  // Set before the chat is opened, because opening it asks for the queue.
  page.bridge.attach = async () => ({ ok: true, rev: 0, records, turnLive: false, damaged: false });
  openClaudeChat('claude-1', page.chats[0]);
  await answered();
  expect(page.feed.lastElementChild?.textContent).toContain(last);
});
