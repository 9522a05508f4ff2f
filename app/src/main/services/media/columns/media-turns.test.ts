import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { DOUBLE_KEY } from '../../../../../test/doubles/media-service.ts';
import type { ProviderAsk } from '../../../../shared/channels/providers.ts';
import { t } from '../../../core/i18n.ts';
import { okOf, openStudio, type Studio, useMediaService } from '../testing/studio.ts';
import { falErrorRu } from './fal.ts';
import { mediaTurns } from './media-turns.ts';
import { elevenMusicOnce } from './provider-eleven.ts';

const service = useMediaService();
const KINDS = ['speech', 'music', 'fal'] as const;

/**
 * Plays one whole turn. The last event must be `done` and no abort may stay registered, whatever
 * the outcome. The splice returns the other events and empties the list, so that the next turn in
 * the same studio starts from nothing.
 */
async function turn({ sender, streams, events }: Studio, kind: (typeof KINDS)[number], opts = {}) {
  await mediaTurns[kind]({ sender }, { id: 'ask', prompt: 'a lullaby', opts } as ProviderAsk, streams);
  expect([events.pop(), streams.gptAbort.size]).toEqual([{ id: 'ask', type: 'done' }, 0]);
  return events.splice(0);
}

test('each window gets its one file', async () => {
  const studio = openStudio(service, 'elevenlabs', 'fal');
  expect(await turn(studio, 'speech')).toMatchObject([{ type: 'audio', mime: 'audio/mpeg', voice: 'Vera' }]);
  // The length arrives as text and above the limit: the bill below shows 30 000 ms for the 60 000
  // asked.
  expect(await turn(studio, 'music', { musicLengthMs: '60000' })).toMatchObject([
    { type: 'note' },
    { type: 'audio', music: true },
  ]);
  // Neither the model nor the size is a known one, so the bill must show the defaults, and no part
  // of '../other' may reach the address.
  expect(await turn(studio, 'fal', { model: '../other', imageSize: 'huge' })).toMatchObject([
    { type: 'note' },
    { type: 'media', mime: 'image/jpeg' },
  ]);
  expect(service.bill).toMatchObject([
    { model: 'v1/text-to-speech/voice-vera', body: { model_id: 'eleven_multilingual_v2' } },
    { body: { music_length_ms: 30_000, model_id: 'music_v1' } },
    { model: 'fal-ai/flux/schnell', body: { image_size: 'square_hd' } },
  ]);
});

test.each(KINDS)(
  'a %s turn ends without a key, at a refusal, at an endless answer and at Stop',
  async (kind) => {
    const provider = kind === 'fal' ? 'fal' : 'elevenlabs';
    expect(await turn(openStudio(service), kind)).toMatchObject([{ type: 'error' }]);
    const studio = openStudio(service, provider);
    // Scripts the next two answers: the first turn below meets the 500, the second the body
    // without an end.
    service.script(provider, 500, 'endless');
    const { text } = (await turn(studio, kind)).at(-1) ?? {};
    // The error shows the mask in place of the key, which proves that the provider's words were
    // passed on and the key was cut out of them.
    expect([String(text).includes('key]***'), String(text).includes(DOUBLE_KEY)]).toEqual([true, false]);
    expect((await turn(studio, kind)).at(-1)).toMatchObject({ type: 'error' });

    // The stop is sent once the request has reached the service, so it interrupts a call under way
    // and not one still to be made.
    void service.hold('submit').reached.then(() => studio.streams.abortDeepseek('ask'));
    expect((await turn(studio, kind)).at(-1)).toMatchObject({ type: 'answer', text: '\n\n⏹ Остановлено' });
    // One request each for the refusal, the endless answer and the stop. The turn without a key
    // sends none, and a repeat would raise the number.
    expect(service.submits).toHaveLength(3);
  },
);

test("a provider's words decide before its status", async () => {
  openStudio(service);
  const music = (status: number, body: string) =>
    elevenMusicOnce('key', '', 0, new AbortController(), async () => new Response(body, { status }));
  // The same 401 means a spent quota or a bad key, depending on the body. The last case is a 200
  // without a byte, which must not pass for a song.
  expect([
    await music(401, 'quota_exceeded'),
    await music(401, ''),
    await music(400, 'bad_prompt'),
    await music(200, ''),
  ]).toMatchObject(
    ['elevenQuota', 'elevenBadKey401', 'elevenBadPrompt', 'elevenEmptyAudio'].map((key) => ({
      error: t(`main.prov.${key}`, { status: 401 }),
    })),
  );
  // The 403 follows the same rule: with words about the balance it is a matter of money, without
  // them it is a refusal of access.
  expect([falErrorRu(403, 'Exhausted balance', 'image'), falErrorRu(403, '', 'image')]).toEqual([
    t('main.media.falNoMoney'),
    t('main.media.fal403'),
  ]);
});

test('a reading is cut to what may be paid, and a newer one or Stop ends it', async () => {
  const studio = openStudio(service, 'elevenlabs');
  expect((await okOf(studio.elevenVoices())).voices.at(-1)).toEqual({
    id: 'voice-river',
    name: 'River',
    langs: [],
    gender: '',
  });
  expect(await studio.elevenSpeak({ text: '' })).toEqual({ ok: false, error: t('main.prov.elevenNoText') });
  // Both start without waiting, so the second one arrives while the first is still at work and
  // must end it.
  const [first, second] = [
    studio.elevenSpeak({ text: 'first' }),
    studio.elevenSpeak({ text: 'a'.repeat(4001) }),
  ];
  expect([await first, await second]).toMatchObject([{ stopped: true }, { ok: true }]);
  const third = studio.elevenSpeak({ text: 'third' });
  studio.elevenSpeakStop();
  expect(await third).toEqual({ ok: false, stopped: true });
  // Only the second reading was billed, cut from 4001 characters to 4000. The two that were
  // stopped left nothing to pay.
  expect(service.bill.map(({ body }) => body.text)).toEqual(['a'.repeat(4000)]);
});

test("an answer's file is saved where the person says, and one too big opens no dialog", async () => {
  const { data, person, falSaveMedia, elevenSaveAudio } = openStudio(service);
  // Four base64 characters hold three bytes, so 14 000 000 of them make 10 500 000 bytes, just
  // above the 10 485 760 of 10 MiB.
  const huge = { dataBase64: 'A'.repeat(14_000_000), mediaKind: 'image', mime: 'image/png' };
  expect(await falSaveMedia(huge)).toEqual({ ok: false, error: t('main.media.fileTooBig', { mb: 10 }) });
  expect(await elevenSaveAudio({ dataBase64: 'aGk=', music: true })).toEqual({ ok: false, canceled: true });
  person.showSaveDialog.mockResolvedValue({ canceled: false, filePath: join(data, 'a.png') });
  expect(readFileSync((await okOf(falSaveMedia({ ...huge, dataBase64: 'aGk=' }))).path, 'utf8')).toBe('hi');
  // Two dialogs for three files: the huge one was refused before a dialog could open. The names
  // depend on the kind of file.
  expect(person.showSaveDialog.mock.calls).toMatchObject(
    ['музыка.mp3', 'картинка.png'].map((name) => [{ defaultPath: join(data, 'documents', name) }]),
  );
});
