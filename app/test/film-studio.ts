// The Video section of a real workspace, opened on given files and a montage; and eyes and ears for its monitor.
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { MEDIA_FOLDERS } from '../src/shared/media/names.ts';
import type { Cut } from '../src/shared/montage/record.ts';
import { type Frame, framesOf } from './clips.ts';
import { startWorkspace } from './workspace.ts';

const { studio, shared, media, video, sound, timeline } = MEDIA_FOLDERS;
/** A busy machine decodes and draws slowly. Only a fact that never comes is to fail a step. */
const WAIT_MS = 240_000;

/** Where the files of the project in `folder` belong. */
export function libraryOf(folder: string) {
  const photos = join(folder, 'project', studio, shared, media);
  return { photos, videos: join(photos, video), sounds: join(photos, sound) };
}

export async function openFilmStudio(folder: string, montage: object, switches: readonly string[] = []) {
  const project = join(folder, 'project');
  mkdirSync(join(project, studio), { recursive: true });
  // The system's folder dialog, which answers at once.
  writeFileSync(join(folder, 'zenity'), `#!/bin/sh\necho '${project}'\n`, { mode: 0o755 });
  const env = { LANGUAGE: 'en', PATH: `${folder}:${process.env.PATH}` };
  const workspace = await startWorkspace({
    home: join(folder, 'home'),
    data: join(folder, 'data'),
    env,
    switches,
  });
  const { page } = workspace;
  page.context().setDefaultTimeout(WAIT_MS);
  const errors: string[] = [];
  page.on('pageerror', (error) => errors.push(error.stack ?? error.message));
  try {
    for (const step of [
      '#new-project',
      '.proj-ed-folder button',
      '.proj-ed .primary',
      '.proj',
      '.media-head-btn',
    ])
      await page.locator(step).first().click();
    await page.locator('[data-section="video"]').waitFor();
    const chat = readdirSync(join(project, studio)).find((name) => name !== shared) ?? '';
    const own = join(project, studio, chat, media, video);
    const file = join(own, timeline, 'montage.json');
    mkdirSync(join(own, timeline), { recursive: true });
    writeFileSync(file, JSON.stringify(montage));
    await page.locator('[data-section="video"]').click();
    await page.locator('.vid-prog').waitFor();
    return { workspace, page, errors, own, saved: (): Cut => JSON.parse(readFileSync(file, 'utf8')) };
  } catch (error) {
    await workspace.stop();
    throw error;
  }
}

/** What the monitor shows once its players have come to rest. */
export async function monitorFrame(page: Page, path: string): Promise<Frame> {
  await page.waitForFunction(() => {
    const players = [...document.querySelectorAll<HTMLVideoElement>('.vid-frame video[src]')];
    const isAtRest = (player: HTMLVideoElement) =>
      player.error || (!player.seeking && player.readyState >= player.HAVE_CURRENT_DATA);
    return players.length > 0 && players.every(isAtRest);
  });
  await page.locator('.vid-frame').screenshot({ path });
  return framesOf(path)[0] as Frame;
}

declare global {
  interface Window {
    /** The amplitude of each tone in what the page sounds now. */
    hear(tones: readonly number[]): number[];
    /** Stops the players, which the monitor then starts again at its own second. */
    stallPlayers(): void;
    /** The page's clock runs for that many seconds from now, and then stands. */
    allowTime(seconds: number): void;
  }
}

/** Runs in the page. The film follows this clock, so no moment of it passes before a test has seen it. */
export function addClock(): void {
  const real = performance.now.bind(performance);
  let behind = 0;
  let limit = Number.POSITIVE_INFINITY;
  performance.now = () => Math.min(real() - behind, limit);
  window.allowTime = (seconds) => {
    const now = performance.now();
    [behind, limit] = [real() - now, now + 1000 * seconds];
  };
}

/** Runs in the page, before it makes a sound: listens beside the loudspeaker. */
export function addEar(): void {
  const { connect } = AnalyserNode.prototype;
  let ear: AnalyserNode | undefined;
  Object.assign(AnalyserNode.prototype, {
    connect(this: AnalyserNode, target: AudioNode) {
      if (target instanceof AudioDestinationNode) {
        ear = new AnalyserNode(this.context, { fftSize: 4096 });
        Reflect.apply(connect, this, [ear]);
      }
      return Reflect.apply(connect, this, [target]);
    },
  });
  const players = new Set<HTMLMediaElement>();
  const { play } = HTMLMediaElement.prototype;
  HTMLMediaElement.prototype.play = function () {
    players.add(this);
    return play.call(this);
  };
  window.stallPlayers = () => {
    for (const player of players) player.pause();
  };
  window.hear = (tones) => {
    const samples = new Float32Array(4096);
    ear?.getFloatTimeDomainData(samples);
    return tones.map((hertz) => {
      const step = (2 * Math.PI * hertz) / (ear?.context.sampleRate ?? 1);
      const along = (wave: (angle: number) => number) =>
        samples.reduce(
          (sum, value, i) => sum + value * wave(step * i) * Math.sin((Math.PI * i) / 4096) ** 2,
          0,
        );
      return Math.hypot(along(Math.sin), along(Math.cos)) / 1024;
    });
  };
}
