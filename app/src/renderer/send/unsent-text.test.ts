// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';

/**
 * Checks that unsent words outlive the page. Each `start` loads the modules afresh, so the list
 * held in memory is gone and only `localStorage` carries over, as with a new start of the
 * workspace. `keepUnsent` writes what stands in the drawn windows, and `giveUnsent` hands it to a
 * new one.
 */
const start = async () => {
  vi.resetModules();
  await import('../state/testing/quiet-rooms.ts');
  return import('./unsent-text.ts');
};
/**
 * Replaces all windows at once. The agent is the part of the id before the dash, and texts are
 * matched to fields by position.
 */
const draw = (texts: Record<string, string>) => {
  document.body.innerHTML = Object.keys(texts)
    .map(
      (id) =>
        `<section class="agent-col" data-agent="${id.split('-')[0]}" data-instance-id="${id}"><div class="composer"><textarea class="input"></textarea></div></section>`,
    )
    .join('');
  const fields = document.querySelectorAll<HTMLTextAreaElement>('.input');
  for (const [at, text] of Object.values(texts).entries()) Object.assign(fields[at] ?? {}, { value: text });
};

/** What a new window of the agent begins with. */
function given({ giveUnsent }: Awaited<ReturnType<typeof start>>, agent: string): string {
  const col = document.createElement('section');
  col.dataset.agent = agent;
  col.innerHTML = '<div class="composer"><textarea class="input"></textarea></div>';
  giveUnsent(col);
  return col.querySelector('textarea')?.value ?? '';
}

test('words that were never sent are there after a new start, also for an agent whose window stayed closed', async () => {
  const first = await start();
  draw({
    'claude-1': 'half a thought',
    'claude-2': 'another',
    'codex-1': 'to fix',
    'gpt-1': ' ',
    'grok-1': 'hunter2',
  });
  // A password field on a card marks the whole window as secret, so even the words in its ordinary
  // field are not stored.
  const card = '<div class="perm-card"><input type="password"></div>';
  document.querySelector('[data-agent="grok"]')?.insertAdjacentHTML('afterbegin', card);
  // This copy comes after the real composer, and the first field found is the one that is read.
  const copy =
    '<div class="composer-ghost"><div class="composer"><textarea class="input">half a thought</textarea></div></div>';
  document.querySelector('.agent-col')?.insertAdjacentHTML('beforeend', copy);
  const answer =
    '<div class="composer-row"><div class="perm-card"><div class="field"><input value="to the card"></div></div></div>';
  document.querySelector('[data-agent="codex"]')?.insertAdjacentHTML('afterbegin', answer);
  first.keepUnsent();
  await vi.waitFor(() => expect(localStorage.getItem('composer:unsent')).toContain('to fix'));
  expect(localStorage.getItem('composer:unsent')).not.toContain('hunter2');

  const second = await start();
  // Each call takes its entry out of the list, so the second window gets the next one.
  expect([given(second, 'claude'), given(second, 'claude')]).toEqual(['half a thought', 'another']);
  // The message has left its field, and the workspace ends at once.
  const { startLastEdits } = await import('../base/last-edits.ts');
  Object.assign(window, { sundrel: { onQuitting() {} } });
  startLastEdits();
  draw({ 'claude-1': '' });
  second.keepUnsent();
  // Writes at once, before the 500 ms delay is over. The codex words were not taken by any window,
  // so they are written again and reach the third start.
  window.dispatchEvent(new Event('beforeunload'));
  expect(localStorage.getItem('composer:unsent')).not.toContain('thought');

  const third = await start();
  expect(['claude', 'codex', 'gpt'].map((agent) => given(third, agent))).toEqual([
    '',
    'to fix\n\nto the card',
    '',
  ]);
});

test('words are kept beside an attached text for which there is no room', async () => {
  const first = await start();
  given(first, 'claude');
  // Imported after `start`, because an import at the top would give another instance than the one
  // `unsent-text.ts` uses.
  const { cInst } = await import('../state/windows.ts');
  draw({ 'claude-1': 'look at this' });
  Object.assign(document.querySelector<HTMLElement>('.agent-col')?.dataset ?? {}, {
    awaitedChat: 'c7',
  });
  cInst('claude-1').attachments = [{ kind: 'text', name: 'log.txt', content: 'too much' }];
  const { setItem } = Storage.prototype;
  const small = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (
    this: Storage,
    key,
    value,
  ) {
    // Only a value with the attached text is refused. The first attempt is then not found in the
    // storage, and the second, without attachments and quotes, goes through.
    if (value.includes('too much')) throw new Error('QuotaExceededError');
    setItem.call(this, key, value);
  });
  first.keepUnsent();
  await vi.waitFor(() => expect(localStorage.getItem('composer:unsent')).toContain('"chatId":"c7"'));
  small.mockRestore();
  const next = await start();
  expect(given(next, 'claude')).toBe('look at this');
});
