// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { t } from '../base/i18n.ts';
import { getElevenVoice, setElevenVoice } from '../state/media-modes.ts';
import type { SettingsPlace } from '../state/settings.ts';
import {
  endReading,
  followReading,
  previewElevenVoice,
  previewReadVoice,
  speakAnswer,
  stopAllSpeech,
  stopPreview,
  stopReading,
} from './read-aloud.ts';
import { buildElevenVoiceSection } from './settings/eleven-section.ts';
import { readAloudSection } from './settings/read-section.ts';
import { ensureMicAccess } from './voice-settings.ts';

/**
 * The variant with a plus stands first, so a choice by language alone would land on it. The tests
 * expect the plain Russian voice.
 */
const VOICES = [
  { name: 'Russian+Adam espeak-ng', lang: 'ru' },
  { name: 'Russian espeak-ng', lang: 'ru' },
  { name: 'Daniel', lang: 'en-GB' },
];
/**
 * The handlers are set by the code under test, and `play` calls them by name.
 */
type Utterance = { text: string; voice?: { name: string }; rate: number } & Record<
  'onstart' | 'onend' | 'onerror',
  () => void
>;

let voices = VOICES;
let said: Utterance[] = [];
/**
 * One log for hooks, cancels and stop requests, so that the tests can check their order among each
 * other.
 */
let told: string[] = [];
/**
 * A real EventTarget, so that 'voiceschanged' can be dispatched. `speak` only records: no
 * utterance starts or ends before a test calls its handler, and `cancel` calls none either.
 */
const synthesis = Object.assign(new EventTarget(), {
  getVoices: () => voices,
  speak: (utterance: Utterance) => said.push(utterance),
  cancel: () => told.push('cancel'),
});
/**
 * Shared by all tests, and beforeEach doesn't reset its mocks. A test that counts calls has to
 * reset or clear them itself.
 */
const sundrel = {
  elevenSpeak: vi.fn(),
  elevenSpeakStop: () => told.push('stop request'),
  elevenVoices: vi.fn(),
  providerKeyStatus: async () => ({ ok: false }),
  aiSpendAdd: vi.fn(async (_row: object) => undefined),
};
/**
 * Even 0 ms lets waiting promises go on, which the code under test needs between two events.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const hooks = (name: string) => ({
  onStart: () => told.push(`${name} on`),
  onEnd: () => told.push(`${name} off`),
});
const toast = () => document.querySelector('.toast')?.firstChild?.textContent;

async function play(...events: ('onstart' | 'onend' | 'onerror')[]): Promise<void> {
  for (const event of events) {
    // The latest utterance is looked up anew for each event, since the end of one sentence may
    // have brought the next.
    said.at(-1)?.[event]();
    await pass();
  }
}

beforeEach(() => {
  vi.useFakeTimers();
  // What the last test left playing ends before the log is emptied below, so its 'cancel' and
  // 'off' don't count for the next test.
  stopAllSpeech();
  localStorage.clear();
  document.body.replaceChildren();
  [voices, said, told] = [VOICES, [], []];
  class Said {
    text: string;
    constructor(text: string) {
      this.text = text;
    }
  }
  Object.assign(window, { sundrel, speechSynthesis: synthesis, SpeechSynthesisUtterance: Said });
});
afterEach(() => vi.useRealTimers());

test('each sentence gets the voice of its language, and one that fails ends nothing', async () => {
  // The rate is above the limit and the voice isn't listed: the expected utterances have rate 2
  // and a voice chosen by language.
  localStorage.setItem('voice:readRate', '3');
  localStorage.setItem('voice:readVoice', 'Gone');
  voices = [];
  // Not awaited, because the voices are still missing and arrive only with the event below.
  void speakAnswer('# Итог\nAll **done**. Всё', hooks('a'));
  voices = VOICES;
  synthesis.dispatchEvent(new Event('voiceschanged'));
  await pass();
  // The first sentence fails without having started, so 'a on' comes from the second one, and the
  // third adds no other.
  await play('onerror', 'onstart', 'onend', 'onstart', 'onend');
  expect(said.map(({ text, voice, rate }) => `${text} ${voice?.name} ${rate}`)).toEqual([
    'Итог. Russian espeak-ng 2',
    'All done. Daniel 2',
    'Всё. Russian espeak-ng 2',
  ]);
  expect(told).toEqual(['a on', 'a off']);
});

test('one sound at a time; stopping the samples cuts no reading', async () => {
  void speakAnswer('Раз. Два.', hooks('a'));
  await play('onstart');
  // Leaves no trace in the log: the first 'cancel' comes only with the sample that follows.
  stopPreview();
  void previewReadVoice('Daniel', 'en', hooks('b'));
  // A late end of the cancelled sentence must not bring "Два." after all.
  said[0]?.onend();
  await pass();
  // The same sample asked for again while it plays is stopped, so only one is ever spoken. Its 'b
  // on' came without 'onstart', while an answer reports its start only once there is sound.
  void previewReadVoice('Daniel', 'en', hooks('b'));
  await pass();
  expect(told).toEqual(['a on', 'cancel', 'a off', 'b on', 'cancel', 'b off']);
  expect(said.map(({ text }) => text)).toEqual(['Раз.', t('voice.read.sampleEn')]);
});

test('a reading ends with the window that it comes from, and with no other', async () => {
  const [col, other] = [document.createElement('div'), document.createElement('div')];
  void speakAnswer('Раз. Два.', hooks('a'), col);
  await play('onstart');
  endReading(other);
  expect(told).toEqual(['a on']);
  // No time passes before the check: the hooks have to be called at once.
  endReading(col);
  expect(told).toEqual(['a on', 'cancel', 'a off']);
});

test('the microphone hears neither an answer nor a sample', async () => {
  void speakAnswer('Раз. Два.', hooks('a'));
  await play('onstart');
  // Dictation asks for this before it opens the microphone's stream, so asking has to silence what
  // is being read.
  await ensureMicAccess();
  void previewReadVoice('Daniel', 'en', hooks('b'));
  await ensureMicAccess();
  expect(told).toEqual(['a on', 'cancel', 'a off', 'b on', 'cancel', 'b off']);
});

// An error with no voices listed, and a listed voice that gives no sign for 15 seconds. Each ends
// the whole reading: the second sentence is never tried.
test.each([
  ['voiceread.noVoices', [], () => play('onerror')],
  ['voiceread.noSound', VOICES, () => pass(15_000)],
])('%s ends the reading with a word', async (note, listed, happen) => {
  voices = listed;
  void speakAnswer('Раз. Два.', hooks('a'));
  // Without voices no 'voiceschanged' comes here, so the wait for them has to run out within this
  // time.
  await pass(300);
  await happen();
  expect([toast(), said.length, told.at(-1)]).toEqual([t(note), 1, 'a off']);
});

test('when ElevenLabs fails the system voice reads, but plays no sample for it', async () => {
  localStorage.setItem('voice:readEngine', 'eleven');
  sundrel.elevenSpeak.mockResolvedValue({ ok: false, error: 'No key' });
  // The failed sample only shows the reason. "Раз." comes from the answer below, and as its
  // utterance never starts, there is no 'a on'.
  await previewElevenVoice('v1', hooks('sample'));
  void speakAnswer('Раз', hooks('a'));
  await pass();
  expect([toast(), said.map(({ text }) => text), told]).toEqual([
    'No key',
    ['Раз.'],
    ['sample on', 'sample off'],
  ]);
});

test('the system voice goes on where ElevenLabs may not, and a button drawn meanwhile follows', async () => {
  localStorage.setItem('voice:readEngine', 'eleven');
  sundrel.elevenSpeak.mockResolvedValue({ ok: true, mime: 'audio/mpeg', dataBase64: 'AAAA' });
  const players: HTMLAudioElement[] = [];
  // Collects the players, whose events the tests then dispatch. It is async because the caller
  // puts a catch on the result.
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(async function (this: HTMLAudioElement) {
    players.push(this);
  });
  // 798 times 5 characters make 3990, so the limit of 4000 falls inside "длинный". The cut goes
  // back to the last "Раз." and leaves the whole long sentence to the system's voice.
  const answer = `${'Раз. '.repeat(798)}А это длинный конец. Всё.`;
  await speakAnswer(answer, hooks('a'));
  players[0]?.dispatchEvent(new Event('playing'));
  // Another text than the one being read gets no hooks called. The same text gets 'new on' at
  // once, since its sound already plays.
  followReading('Другой ответ', hooks('other'));
  followReading(answer, hooks('new'));
  // The end of the audio is not the end of the reading: the rest follows with no 'off' in between.
  players[0]?.dispatchEvent(new Event('ended'));
  await pass();
  expect(sundrel.elevenSpeak.mock.lastCall?.[0].text).toMatch(/ Раз\.$/);
  expect([said[0]?.text, told]).toEqual(['А это длинный конец.', ['a on', 'new on']]);
  stopReading();
  expect(told).toEqual(['a on', 'new on', 'cancel', 'a off', 'new off']);
});

test('audio that comes after Stop is counted, and not played before it is asked for again, at no cost', async () => {
  localStorage.setItem('voice:readEngine', 'eleven');
  sundrel.elevenSpeak.mockReset().mockResolvedValue({ ok: true, mime: 'audio/mpeg', dataBase64: 'AAAA' });
  const made = vi.spyOn(URL, 'createObjectURL');
  // There is no sentence end to cut at, so exactly 4000 of the 5000 characters are sent and
  // counted.
  const reading = speakAnswer('я'.repeat(5000), hooks('a'));
  // The request is still under way, so it is called off. 'a off' comes without an 'a on', as
  // nothing was heard.
  stopReading();
  await reading;
  expect([told, made.mock.calls, said]).toEqual([['stop request', 'a off'], [], []]);
  expect(sundrel.aiSpendAdd.mock.lastCall?.[0]).toMatchObject({ route: 'voice-read', mediaUnits: 4000 });
  sundrel.aiSpendAdd.mockClear();
  await speakAnswer('я'.repeat(5000), hooks('b'));
  // The second reading makes the only player address, from the audio kept by the first: still one
  // request, and no new spending.
  expect([made, sundrel.elevenSpeak, sundrel.aiSpendAdd].map(({ mock }) => mock.calls.length)).toEqual([
    1, 1, 0,
  ]);
});

test('an answer that was just heard is paid for once, but for another voice, and for audio that does not play', async () => {
  localStorage.setItem('voice:readEngine', 'eleven');
  sundrel.elevenSpeak.mockReset().mockResolvedValue({ ok: true, mime: 'audio/mpeg', dataBase64: 'AAAA' });
  const players: HTMLAudioElement[] = [];
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(async function (this: HTMLAudioElement) {
    players.push(this);
  });
  const orders = async (event: string) => {
    // Kept audio outlives a test, so this text must not be read in another one, or the count would
    // start too low.
    await speakAnswer('Ещё раз', hooks('a'));
    players.at(-1)?.dispatchEvent(new Event(event));
    return sundrel.elevenSpeak.mock.calls.length;
  };
  expect([await orders('ended'), await orders('ended')]).toEqual([1, 1]);
  setElevenVoice({ id: 'b', name: 'Bella' });
  // The new voice needs its own request, the next order plays the kept audio, and its 'error'
  // drops that, so the last one asks again: 2, 2, 3.
  expect([await orders('ended'), await orders('error'), await orders('ended')]).toEqual([2, 2, 3]);
  expect(players).toHaveLength(5);
});

test("the settings offer both kinds of voices, and the agent's page shares the choice", async () => {
  const place = { overlay: document.body, content: document.body, onClose() {}, onShow() {} };
  const section = document.body.appendChild(readAloudSection(place as unknown as SettingsPlace));
  const press = (text: string) => {
    [...section.querySelectorAll('button')].find(({ textContent }) => textContent === text)?.click();
    return pass();
  };
  // The texts of the visible panel's rows, in their order on the page.
  const shown = () =>
    [...section.querySelectorAll('.voice-panel:not([hidden]) > *')].map((row) => row.textContent);
  // A stored voice that isn't on the list, to be replaced by the presses below.
  localStorage.setItem('voice:readVoice', 'Bubbles');
  await press(t('voice.read.voiceAuto'));
  expect(shown().slice(1)).toEqual(['Russian, male', 'Russian espeak-ng', 'English, male', 'Daniel · en-GB']);
  expect(localStorage.getItem('voice:readVoice')).toBe('');
  await press('Daniel · en-GB');
  expect(localStorage.getItem('voice:readVoice')).toBe('Daniel');

  // Echo comes first here but is expected last: with neither language nor gender it goes under
  // 'Others'.
  const listed = [
    { id: 'x', name: 'Echo', langs: [], gender: '' },
    { id: 'a', name: 'Anna', langs: ['ru'], gender: 'female' },
  ];
  sundrel.elevenVoices.mockResolvedValue({ ok: true, voices: listed });
  await press('ElevenLabs');
  await press('Default');
  expect([toast(), ...shown()]).toEqual([
    t('voice.read.needKey'),
    'Default',
    'Female',
    'Anna · Russian',
    'Others',
    'Echo',
  ]);
  await press('Anna · Russian');
  // Built only after the choice, so its select can have 'a' from nowhere but the shared setting.
  const page = buildElevenVoiceSection();
  await pass();
  expect([getElevenVoice(), page.querySelector('select')?.value]).toEqual([{ id: 'a', name: 'Anna' }, 'a']);
});

test('whoever comes back from saving the ElevenLabs key finds its voices', async () => {
  localStorage.setItem('voice:readEngine', 'eleven');
  sundrel.elevenVoices.mockResolvedValue({ ok: false, error: 'No key' });
  const shows: (() => void)[] = [];
  // Keeps the refreshers instead of calling them, so that the test decides when the person comes
  // back to the page.
  const onShow = (_tab: string, refresh: () => void) => void shows.push(refresh);
  const place = { overlay: document.body, content: document.body, onClose() {}, onShow };
  const section = document.body.appendChild(readAloudSection(place as unknown as SettingsPlace));
  await pass();
  expect(section.textContent).toContain('No key');
  sundrel.elevenVoices.mockResolvedValue({
    ok: true,
    voices: [{ id: 'a', name: 'Anna', langs: [], gender: '' }],
  });
  // The list now has a voice, but the section asks for it again only when it is shown anew.
  for (const refresh of shows) refresh();
  await pass();
  expect(section.textContent).toContain(t('eleven.voice.count', { n: 1 }));
});
