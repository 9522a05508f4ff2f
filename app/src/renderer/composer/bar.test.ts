// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { performSend } from '../send/perform-send.ts';
import { offer } from '../state/calls/index.ts';
import { cInst, xInst } from '../state/windows.ts';
import { receiveTurnEvent } from '../turns/receiver.ts';
import { codexCfg } from './defaults.ts';
import { claudeSendChoice, codexSendChoice } from './send-choice.ts';
import { open, press, settled, startBar, texts } from './testing/bar.ts';

const providerAsk = vi.fn();
const cleanText = vi.fn();
/**
 * Refuses each change of the mode, which lets a test see what the person is told when nothing was
 * stored.
 */
const permSet = vi.fn(async () => ({ ok: false, value: 'ask', error: 'disk full' }));

// Clearing forgets the calls but not the implementations: what one test gives cleanText stays
// until another replaces it, so each test that improves a text sets its own.
beforeEach(() => {
  vi.clearAllMocks();
  return startBar({ providerAsk, cleanText, permSet });
});

test.each([
  ['claude', ['Picture', 'File', 'Web search'], true],
  ['gpt', ['Picture', 'Text, PDF or DOCX'], false],
  ['gemini', ['Picture', 'Text, PDF or DOCX', 'Web search'], true],
  ['deepseek', ['Picture', 'Text, PDF or DOCX', 'There is no web search for DeepSeek'], true],
  [
    'perplexity',
    ['Text, PDF or DOCX', 'This model can’t see pictures', 'Searches the web for every answer'],
    false,
  ],
])('the bar of %s offers what it can do', async (agent, rows, hasAccess) => {
  const col = await open(agent);
  await press(col, '.plus');
  expect(texts(document, '.planpop > *')).toEqual(rows);
  // A missing element would give undefined and fail in either case, so the control has to be there
  // even where it is hidden.
  expect(col.querySelector<HTMLElement>('.cur-access')?.hidden).toBe(!hasAccess);
});

test('the web switch counts for its window and for later ones, and the queue learns of it', async () => {
  const outboxAttachChat = vi.fn();
  offer({ outboxAttachChat });
  for (const agent of ['codex', 'gemini']) {
    // Both windows are open before the switch is pressed in the first; the third opens afterwards
    // and shows what later windows start with.
    const [first] = [await open(agent), await open(agent, 2)];
    await press(first, '.plus');
    await press(document, '.plus-item', 'Web search');
    await open(agent, 3);
  }
  // The second window still has the value from before the press: on for Codex, off for Gemini. The
  // first has it flipped, and the third follows the first.
  expect([1, 2, 3].map((n) => xInst(`codex-${n}`).cfg?.web)).toEqual([false, true, false]);
  expect([1, 2, 3].map((n) => xInst(`gemini-${n}`).cfg?.webSearch)).toEqual([true, false, true]);
  // Gemini's switch was pressed as well, but only the Codex window is reported.
  expect(outboxAttachChat.mock.calls).toEqual([['codex', 'codex-1']]);
});

test('a stored model that is gone gives the default; a server that is down says so', async () => {
  localStorage.setItem('deepseek:model', 'retired');
  await press(await open('deepseek'), '.cur-model');
  expect(texts(document, '.acc-row.sel')).toEqual(['sighted$0.5 / $2✓']);
  await press(document, '.acc-row', 'blind');
  // The choice made in the first window is also what the next one opens with.
  expect(texts(await open('deepseek', 2), '.cur-model')).toEqual(['blind']);
  await press(await open('ollama'), '.cur-model');
  expect(texts(document, '.plan-note').at(-1)).toContain('doesn’t answer');
});

test('each window returns from reading only to its own level; a mode that is not stored is told', async () => {
  const cols = [await open('claude'), await open('claude', 2)];
  // Set directly in the window's settings, so that the two windows have different levels to come
  // back to.
  Object.assign(cInst('claude-2').cfg ?? {}, { mode: 'full' });
  // Both windows go to planning before either leaves it. A level remembered for all of them
  // together would bring both back to the same one, not to “folder” and “full”.
  for (const row of ['Planning', 'Ask'])
    for (const col of cols) {
      await press(col, '.cur-access');
      await press(document, '.perm-row', row);
    }
  expect([1, 2].map((n) => cInst(`claude-${n}`).cfg?.mode)).toEqual(['folder', 'full']);
  expect(texts(document, '.toast')[0]).toContain('disk full');
});

test('the weakest model is never chosen, and the top one is offered once for each window', async () => {
  const [claude, gpt] = [await open('claude'), await open('gpt')];
  // Even for a mere “yes” the choice goes no lower than this model, and such a message brings no
  // offer.
  expect([claudeSendChoice('claude-1', 'yes', [], []).model, texts(claude, '.top-offer')]).toEqual([
    'claude-sonnet-5-6',
    [],
  ]);
  claudeSendChoice('claude-1', 'refactor it', [], []);
  expect(texts(claude, '.top-offer button')).toEqual(['Switch to Fable 5.2', 'Keep Opus 5.6']);
  // Half a minute later the first offer is gone, and the same words don't bring a second one.
  await vi.advanceTimersByTimeAsync(30_000);
  claudeSendChoice('claude-1', 'refactor it', [], []);
  expect(texts(claude, '.top-offer')).toEqual([]);

  // While the offer is open the message still goes to the present model; only the button changes
  // it.
  expect(codexSendChoice('gpt-1', 'gpt', 'refactor it', [], []).model).toBe('gpt-6.2-sol');
  await press(gpt, '.top-offer .primary');
  // The new model is stored in the shared settings. The window shows it without having a model of
  // its own.
  expect([texts(gpt, '.cur-model'), xInst('gpt-1').cfg?.model, codexCfg.model]).toEqual([
    ['GPT-6.3 Astra'],
    undefined,
    'gpt-6.3-astra',
  ]);

  // It doesn't offer to keep a model that the window has left.
  const other = await open('claude', 2);
  // The offers are counted right after each choice: “refactor it” brings one, and “yes”, which
  // goes to another model, takes it away.
  const offers = ['refactor it', 'yes'].map((text) => {
    claudeSendChoice('claude-2', text, [], []);
    return texts(other, '.top-offer').length;
  });
  expect(offers).toEqual([1, 0]);
});

test('a media window sends in the stored mode, one message after the other', async () => {
  const col = await open('elevenlabs');
  expect(col.querySelector('.plus, .cur-model, .ctx-ring')).toBeNull();
  // The second message has to wait, since the turn of the first hasn't ended.
  for (const text of ['one', 'two']) await performSend(col, { text, atts: [], quotes: [] });
  await press(col, '.slash');
  await press(document, '.acc-row', 'Music');
  expect(col.querySelector('textarea')?.placeholder).toContain('Describe the music');
  // Ends the turn of the first message by the id that it was asked with, which lets the second go.
  receiveTurnEvent({ id: providerAsk.mock.calls[0]?.[0].id, type: 'done' } as never);
  await settled();
  // “two” was written before the mode was changed but carries the options of Music: they are read
  // when a message goes out, not when it is queued.
  expect(providerAsk.mock.calls.map(([{ prompt, opts }]) => [prompt, opts])).toEqual([
    ['one', {}],
    ['two', { music: true, musicLengthMs: 30_000 }],
  ]);
});

// In order: the answer is trimmed and the name in it corrected; words typed meanwhile win over the
// answer, without a note; a blank answer counts as a failure; an error is added to the note.
test.each([
  [{ ok: true, text: ' клод ' }, undefined, 'Claude', []],
  [{ ok: true, text: 'клод' }, 'typed on', 'typed on', []],
  [{ ok: true, text: ' ' }, undefined, 'um', ['That did not work.']],
  [{ ok: false, error: 'no key' }, undefined, 'um', ['That did not work: no key']],
])('improving with the answer %j, typing %s meanwhile', async (answer, typed, left, notes) => {
  const col = await open('claude');
  const input = Object.assign(col.querySelector('textarea') as HTMLTextAreaElement, { value: 'um' });
  // Changes the field before it answers, as a person would who types on while waiting.
  cleanText.mockImplementation(async () => {
    input.value = typed ?? input.value;
    return answer;
  });
  await press(col, '.improve');
  await press(document, '.acc-row', 'Fix');
  expect([input.value, texts(col, '.mic-note')]).toEqual([left, notes]);
  // Only a text that was really replaced can be taken back.
  expect(texts(col, '.revert-chip')).toHaveLength(left === 'Claude' ? 1 : 0);
});

test('a text that gets improved leaves the person in the field where they write by now', async () => {
  const col = await open('claude');
  Object.assign(col.querySelector('textarea') as HTMLTextAreaElement, { value: 'um' });
  const other = document.body.appendChild(document.createElement('textarea'));
  cleanText.mockImplementation(async () => {
    // Moves the focus while the answer is awaited. The text must still arrive in its own field
    // without pulling the focus back there.
    other.focus();
    return { ok: true, text: 'Bread' };
  });
  await press(col, '.improve');
  await press(document, '.acc-row', 'Fix');
  expect([col.querySelector('textarea')?.value, document.activeElement]).toEqual(['Bread', other]);
});
