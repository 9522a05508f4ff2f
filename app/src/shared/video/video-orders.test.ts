/*
 * Runs the form-to-job functions on small drafts that `cleanDraft` completes, so a case names just
 * the fields it depends on.
 */
import { expect, test } from 'vitest';
import { cleanDraft } from './video-draft.ts';
import type { VideoCatalog } from './video-jobs.ts';
import { scenePrompts, talkJob, videoDraftJob, videoScenePlan } from './video-orders.ts';

// A first number of 0 is an unmeasured song, which gets TALK_DEF: 20 + 30 = 50. In the fourth row
// 190 + 45 = 235 is cut to the song's 200.
test.each([
  [200, 150, 0, 200],
  [900, 0, 0, 600],
  [0, 20, 0, 50],
  [200, 190, 45, 200],
  [0, 10, 45, 55],
])('a song of %d s, from second %d, for %d s (0: to the end) is sung up to %d', (dur, at, talkLen, to) => {
  expect(talkJob(cleanDraft({ at, talkLen }, []), dur)).toMatchObject({ from: at, to });
});

test('a film longer than the model makes is ordered in scenes of its longest length, and a portrait never', () => {
  const cat = { models: [{ id: 'm', durations: [4, 6, 8] }] } as unknown as VideoCatalog;
  const form = (raw: object) => ({ cat, music: [], draft: cleanDraft({ image: 'a.png', ...raw }, [8, 30]) });
  // 30 / 8 = 3.75 rounds up to 4 scenes; 8 isn't longer than 8, so it gets no plan.
  expect(
    [{ length: 30 }, { length: 8 }, { length: 30, from: 'talk' }].map((raw) => videoScenePlan(form(raw))),
  ).toEqual([{ n: 4, each: 8 }, undefined, undefined]);
  expect(videoDraftJob(form({ length: 30 }))).toMatchObject({ duration: 8, image: '' });
  expect(videoDraftJob(form({ from: 'photo' }))).toMatchObject({ duration: 4, image: 'a.png' });
});

// A number is stripped only with a mark behind it, so "3 cats play" stays whole.
test.each([
  ['Scene 1: Dawn\n\n 2) Noon', ['Dawn', 'Noon', 'A day (scene 3 of 3)']],
  ['СЦЕНА 1 - Утро\n3 cats play\n3. Night\n4. Extra', ['Утро', '3 cats play', 'Night']],
])('the scenes of %j', (answer, prompts) => {
  expect(scenePrompts(answer, 'A day', 3)).toEqual(prompts);
});
