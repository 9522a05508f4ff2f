import { expect, test, vi } from 'vitest';
import { BARE_NO, invoke, now, REJECTS, send } from '../../shared/channels/contract.ts';
import { t } from './i18n.ts';
import { serve } from './serve.ts';

const table = {
  usual: invoke<[], { ok: boolean }>('usual'),
  bare: invoke<[], { ok: boolean }>('bare', BARE_NO),
  none: invoke<[], string | null>('none', { foreign: null }),
  rejects: invoke<[], number>('rejects', REJECTS),
  atOnce: now<[], string[]>('atOnce', { foreign: [] }),
  oneWay: send<[]>('oneWay'),
};

test('a foreign page gets the refusal of each channel, and no handler runs for it', () => {
  const channels = new Map<string, (event: { own: boolean }) => unknown>();
  const keep = (channel: string, answer: (event: { own: boolean }) => unknown) =>
    channels.set(channel, answer);
  const work = vi.fn();
  serve({ handle: keep, on: keep, validateSender: ({ own }) => own }, table, {
    usual: work,
    bare: work,
    none: work,
    rejects: work,
    atOnce: work,
    oneWay: work,
  });
  const foreign = (channel: string) => channels.get(channel)?.({ own: false });
  expect(['usual', 'bare', 'none', 'atOnce', 'oneWay'].map(foreign)).toEqual([
    { ok: false, error: t('main.untrustedWindow') },
    { ok: false },
    null,
    { own: false, returnValue: [] },
    undefined,
  ]);
  expect(() => foreign('rejects')).toThrow(`rejects: ${t('main.untrustedWindow')}`);
  expect(work).not.toHaveBeenCalled();
  for (const answer of channels.values()) answer({ own: true });
  expect(work).toHaveBeenCalledTimes(6);
});
