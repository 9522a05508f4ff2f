// One chat whose studio holds something of every kind: documents, a page, a house, pictures, songs and a film.
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { onTestFinished } from 'vitest';
import { MEDIA_FOLDERS } from '../../../src/shared/media/names.ts';
import { newChatInProject } from '../../add-project.ts';
import { agentAtWork } from '../../agents-at-work.ts';
import { ffmpeg, makeMedia } from '../../clips.ts';
import { DOUBLE_KEY, startMediaService } from '../../doubles/media-service.ts';
import { SAMPLE_HOUSE } from '../../doubles/sample-house.ts';
import { toolScript } from '../../doubles/tool-script.ts';
import { drawStillLife, FAIR_PLAN, PROJECT } from '../../films/pottery.ts';
import { SATURDAY_PLAN } from '../saturday-plan.ts';

/**
 * A test that sends exactly this text to the chat's agent sets off the plan script that setStudios
 * stores under it. The text is the lookup key, so type this constant instead of a copy.
 */
export const ASKS_FOR_PLAN = 'Say on the site that we open on Saturdays too';
const { studio, shared, media, video, sound, timeline } = MEDIA_FOLDERS;
const PAGE = `<!doctype html><title>Glina</title><style>body{margin:0;font:16px/1.5 serif}body>*{padding:24px}</style>
<header>Glina</header><section><h1>Warm clay</h1><p>Vases and cups, each one of a kind.</p></section>
<section><h2>Visit our workshop by the old market</h2><p>Monday to Saturday</p></section><footer>2026</footer>`;
const CLIPS = ['Green vase.mp4', 'Red vase in the morning sun.mp4', 'Blue vase.mp4'];
/**
 * The clips run end to end for 4 seconds each, 3 × 4 = 12, which is also where the music stops.
 * Names here must match the files that fillLibrary makes.
 */
const MONTAGE = {
  ...{ ratio: '16:9', ratioSet: true, res: '4K' },
  clips: CLIPS.map((name) => ({ name, to: 4 })),
  texts: [{ text: 'Spring fair', at: 0, dur: 3.5, plate: true }],
  music: [{ name: 'Morning.wav', to: 12 }],
};

async function fillLibrary(page: Page, library: string): Promise<void> {
  mkdirSync(join(library, video), { recursive: true });
  for (const [scene, name] of CLIPS.entries()) {
    const still = await drawStillLife(page, join(library, name.replace('mp4', 'jpg')), scene);
    // One still becomes 100 frames. At zoompan's default of 25 frames a second that is 4 seconds,
    // just what each montage clip takes.
    const filter = 'zoompan=d=100:s=320x180,format=yuv420p';
    ffmpeg('-i', still, '-vf', filter, '-preset', 'ultrafast', join(library, video, name));
  }
  // Made 14 seconds long, so the 12 seconds that the montage uses are there with some to spare.
  const tune = 'sine=330,volume=5,tremolo=f=1.3:d=0.8';
  makeMedia(join(library, sound, 'Morning.wav'), { sound: tune, seconds: 14 });
}

/**
 * Call it inside a running test, because onTestFinished needs one to attach the clean-up to.
 */
export async function setStudios() {
  const services = await startMediaService();
  onTestFinished(services.close);
  const env = { ...services.env, LANGUAGE: 'en', VARNOLT_OWNER: '1' };
  const { workspace, service, project, data, person, tool } = await agentAtWork('claude', PROJECT, env, [
    '--use-fake-device-for-media-stream',
  ]);
  services.pointAt(data);
  const { page } = workspace;
  await page.evaluate((key) => window.sundrel.saveProviderKey('wavespeed', key), DOUBLE_KEY);
  await newChatInProject(page, 'Claude');
  const items = ['Write the price list', 'Draw a round logo for the stall and the paper bags', 'Print both'];
  const calls = items.map((subject) => ({ name: 'TaskCreate', input: { subject, description: subject } }));
  const proposal = { plan: SATURDAY_PLAN, taskId: null, expectedRevision: null };
  const propose = toolScript(tool('task_read', {}), tool('task_propose', proposal));
  // Sending 'The spring fair' below plays the three TaskCreate calls at once. The plan script
  // merely waits here until a caller sends ASKS_FOR_PLAN.
  if ('cues' in service)
    service.cues.set('The spring fair', toolScript(...calls)).set(ASKS_FOR_PLAN, propose);
  await page.locator('.composer-row:not(.composer-ghost) .input').first().fill('The spring fair');
  await page.keyboard.press('Enter');
  await page.locator('.answer-foot').first().waitFor({ timeout: 240_000 });
  await page.locator('.media-head-btn').first().click();
  await page.locator('[data-section="video"]').waitFor();

  const studios = join(project, studio);
  // Takes the first folder that isn't the shared one, so the chat's own folder must exist by now.
  // If none is found, '' makes join give the studios folder itself, and the files below would land
  // there.
  const own = join(studios, readdirSync(studios).find((name) => name !== shared) ?? '');
  await fillLibrary(page, join(studios, shared, media));
  mkdirSync(join(own, media, video, timeline), { recursive: true });
  writeFileSync(join(own, media, video, timeline, 'montage.json'), JSON.stringify(MONTAGE));
  writeFileSync(join(own, 'Spring fair.md'), FAIR_PLAN);
  writeFileSync(join(own, 'index.html'), PAGE);
  writeFileSync(join(own, 'orchard.arch.json'), JSON.stringify(SAMPLE_HOUSE));
  // Each click brings up what the next one needs, so the order matters.
  for (const step of ['[data-section="design"]', '.docs-head .primary', '.ds-new .primary']) {
    await page.locator(step).click();
  }
  await page.locator('.ds-sec').first().waitFor();
  // The setup above ran with the callback that agentAtWork supplied. From here on it gives
  // undefined.
  person.answer = () => undefined;
  return { workspace, page, own };
}

export type Studios = Awaited<ReturnType<typeof setStudios>>;
