import { expect, test } from 'vitest';
import { sealPayload } from './core-gateway.ts';

const window = () => {
  const sent: unknown[] = [];
  return { sent, send: (_channel: string, data: unknown) => void sent.push(data), isDestroyed: () => false };
};
const payload = { id: 't1', opts: { userSource: { text: 'hi' } } };

test('the rules go with every turn; only the queue vouches for the words of the person', () => {
  const queued = sealPayload('claude', { sender: window(), __outbox: true }, payload, 'claude:stream');
  expect(queued?.opts.skills).toContain('[CORE-NO-SECRETS]');
  expect(queued?.opts.userSource).toEqual({ text: 'hi' });
  expect(
    sealPayload('claude', { sender: window() }, payload, 'claude:stream')?.opts.userSource,
  ).toBeUndefined();
});

test('without the rules no turn starts, and the window is told why', () => {
  const sender = window();
  const broken = () => {
    throw new Error('no data');
  };
  expect(sealPayload('claude', { sender }, payload, 'claude:stream', broken)).toBeUndefined();
  expect(sender.sent).toMatchObject([
    { type: 'error', text: expect.stringContaining('no data') },
    { type: 'done' },
  ]);
});
