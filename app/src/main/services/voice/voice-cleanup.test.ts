/*
 * Checks transcript cleanup against made-up recordings, which go through the real trim and edge
 * measurement first. The sound thus decides which suspect sentences go, and a change to the
 * silence thresholds can break these rows too.
 */
import { expect, test } from 'vitest';
import { joinSamples } from '../../../shared/voice/samples.ts';
import { measureSpeechEdges, trimTrailingSilence } from './speech-edges.ts';
import { cleanTranscript } from './voice-cleanup.ts';

/** One letter for each second: speech, or the room. */
const recording = (seconds: string) =>
  joinSamples([...seconds].map((kind) => new Float32Array(16_000).fill(kind === 'S' ? 0.2 : 0.0005)));

test.each([
  ['S', 'Запиши это. Thank you.', 'Запиши это. Thank you.'],
  ['S_', 'You. Запиши это. Thank you.', 'You. Запиши это.'],
  ['_S', 'You. Раз. Bye. Два. Thanks.', 'Раз. Bye. Два. Thanks.'],
  ['_S_', 'Thank you.', 'Thank you.'],
  ['__', 'Thank you. Bye!', ''],
  [
    '_S_',
    'Готово. Спасибо. Thanks for watching the launch.',
    'Готово. Спасибо. Thanks for watching the launch.',
  ],
  ['S', 'Открой файл. Продолжение следует. To be continued.', 'Открой файл.'],
  ['S', '[музыка] To be continued.', ''],
  ['S', 'Да. Субтитры сделал Иван Петров', 'Да.'],
  ['S', 'Субтитры сделал наш оператор.', 'Субтитры сделал наш оператор.'],
  ['S', 'Смех. Привет. Тревожная музыка.', 'Смех. Привет.'],
  ['S', 'ааааааа ммммм 1000000', 'ааа ммммм 1000000'],
  ['S', '...один... … два...три Правда?.. Да ... ', '...один два...три Правда?.. Да'],
  ['S', 'Что это за буквы... Ну ладно... нет, не надо', 'Что это за буквы… Ну ладно… нет, не надо'],
  ['S', 'И про чай тоже... хотя нет, чай... оставь', 'И про чай тоже… хотя нет, чай оставь'],
  ['S', 'Да! да.\nНет. Да.', 'Да! Нет. Да.'],
  ['S', 'Семь. Семь. Two. Two. Порт 5. Порт 5.', 'Семь. Семь. Two. Two. Порт 5.'],
])('over the sound %s «%s» becomes «%s»', (sound, heard, clean) => {
  // For `S_` the trim leaves 1.6 s, so 600 of the last 700 ms are silent: the final "Thank you."
  // goes, while the leading "You." stays over speech.
  expect(cleanTranscript(heard, measureSpeechEdges(trimTrailingSilence(recording(sound))))).toBe(clean);
});

test('only a silent tail is cut, and a margin stays', () => {
  const seconds = (sound: string) => trimTrailingSilence(recording(sound)).length / 16_000;
  // Speech in the first ends at 4 s, plus the 0.6 s margin. The others come back whole: no room
  // for the margin, or no speech at all.
  expect(['_S_S___', 'S', '___', ''].map(seconds)).toEqual([4.6, 1, 3, 0]);
  // A NaN level would make the threshold NaN and fail every comparison, so `anySpeech` proves that
  // the bad sample didn't spread.
  expect(measureSpeechEdges([Number.NaN, 0.5])).toMatchObject({ anySpeech: true, tailSilenceMs: 0 });
});
