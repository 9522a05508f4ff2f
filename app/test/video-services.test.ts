// The Video section's services through the real page: its players, its drawing, its recorder, and a crash.
import { mkdirSync, readdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import { buildSync } from 'esbuild';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { put } from '../src/main/services/media/testing/studio.ts';
import { expectNear } from '../src/main/services/video/testing/films.ts';
import type * as Gl from '../src/renderer/video/video-gl.ts';
import type * as Meter from '../src/renderer/video/video-meter.ts';
import { cutFxNorm } from '../src/shared/montage/normalize.ts';
import { addProject, offerProject } from './add-project.ts';
import { framesOf, makeMedia } from './clips.ts';
import { processesWith } from './processes.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace, type Workspace } from './workspace.ts';

declare const live: typeof Gl & typeof Meter;

const root = tempFolder();
const project = join(root, "Bob's film");
const dir = join(project, 'Студия', 'Чат');
const videos = join(project, 'Студия', 'Медиатека проекта', 'Медиа', 'Видео');
const options = {
  home: join(root, 'home'),
  data: join(root, 'data'),
  env: offerProject(project, { 'README.md': '' }),
  switches: ['--use-fake-device-for-media-stream', '--use-angle=swiftshader'],
};
const STRIPES = ['0xb46e3c', '0x10e020', '0x3c5aaa', '0x60b060'];
const stripes = `${STRIPES.map((colour, i) => `color=${colour}:s=40x160:r=30,format=rgb24[${i}]`).join(';')};[0][1][2][3]hstack=4`;

let workspace: Workspace;
let source = '';
beforeAll(async () => {
  workspace = await startWorkspace(options);
  await addProject(workspace.page);
  mkdirSync(dir, { recursive: true });
  const contents = `export * from './video-gl.ts'; export * from './video-meter.ts';`;
  const { outputFiles } = buildSync({
    stdin: { contents, resolveDir: 'app/src/renderer/video' },
    loader: { '.css': 'empty' },
    bundle: true,
    write: false,
    globalName: 'live',
  });
  await workspace.page.evaluate(`${outputFiles[0]?.text}; window.live = live; 0`);
  const own = makeMedia(join(root, 'stripes.mp4'), { picture: stripes, sound: 'sine=440', seconds: 2 });
  const imported = await workspace.page.evaluate(([dir, own]) => window.sundrel.videoImport(dir, [own]), [
    dir,
    own,
  ] as const);
  source = (imported.ok && imported.files[0]) || expect.fail(JSON.stringify(imported));
});
afterAll(() => workspace.stop());

test('the live colour view shows what the film will show', async () => {
  const corners = Array.from({ length: 8 }, (_, i) => `${i >> 2} ${i & 1} ${(i >> 1) & 1}`);
  put(join(videos, 'LUT', 'turn.cube'), `LUT_3D_SIZE 2\n${corners.join('\n')}\n`);
  const key = { color: '#00ff00', sim: 25, soft: 20 };
  const curve = { s: 30, m: -10, h: -25 };
  const looks = [
    { tint: -40 },
    { curve },
    { lut: 'turn.cube' },
    { key },
    { key: { ...key, soft: 0 }, tint: 20, curve, lut: 'turn.cube' },
  ].map(cutFxNorm);
  const job = {
    ratio: '1:1',
    res: '720p',
    clips: looks.map((fx) => ({ name: basename(source), to: 0.2, fx })),
  };

  const seen = await workspace.page.evaluate(
    async ({ dir, source, looks, job }) => {
      const address = await window.sundrel.videoUrl(source);
      const video = Object.assign(document.createElement('video'), {
        crossOrigin: 'anonymous',
        preload: 'auto',
        src: address.ok ? address.url : '',
      });
      video.style.cssText = 'position:fixed;width:400px;height:200px;opacity:0.5';
      document.body.append(video);
      await new Promise((loaded) => video.addEventListener('loadeddata', loaded));
      const layer: Gl.GradeLayer = { video, img: new Image() };
      const host = { dir, lutCache: new Map(), redraw: () => live.progGradeDraw(host, layer) };
      const plain = { image: false, off: false };
      const colours: number[][] = [];
      await live.progLutLoad(host, 'turn.cube');
      for (const fx of looks) {
        live.progGrade(host, layer, { ...plain, fx });
        const field = new OffscreenCanvas(160, 160).getContext('2d') as OffscreenCanvasRenderingContext2D;
        field.fillRect(0, 0, 160, 160);
        field.drawImage(layer.gl?.canvas as HTMLCanvasElement, 0, 0);
        colours.push(
          [20, 60, 100, 140].flatMap((x) => [...field.getImageData(x, 80, 1, 1).data.slice(0, 3)]),
        );
      }
      const state = () => [
        video.className,
        layer.gl?.canvas.hidden,
        layer.gl?.canvas.style.opacity,
        video.style.clipPath,
      ];
      const graded = state();
      const fx = {
        crop: { l: 10, r: 0, t: 20, b: 0 },
        tint: 0,
        curve: { s: 0, m: 0, h: 0 },
        lut: '',
        key: null,
        blend: '' as const,
      };
      live.progGrade(host, layer, { ...plain, fx });
      const cropped = state();

      live.vidMeterHook(video);
      live.vidMeterHook(video);
      live.vidVolume(video, 2.5);
      video.loop = true;
      await video.play();
      const meter = live.vidMeterEl();
      while (!meter.classList.contains('is-hot')) {
        await new Promise(requestAnimationFrame);
        live.vidMeterPaint(meter, true);
      }
      const volume = [video.volume, live.VID_METER.gains.get(video)?.gain.value];

      // A minute goes by at once.
      const later = window.setTimeout;
      window.setTimeout = ((run: () => void) => later(run, 0)) as typeof setTimeout;
      const { ctx } = live.VID_METER;
      const becomes = async (state: AudioContextState) => {
        while (ctx?.state !== state) await new Promise(requestAnimationFrame);
        return state;
      };
      live.vidMeterHook();
      await new Promise((passed) => later(passed, 500));
      const sound = [ctx?.state];
      video.remove();
      sound.push(await becomes('suspended'));
      window.setTimeout = later;
      live.vidMeterHook();
      sound.push(await becomes('running'));
      return {
        colours,
        graded,
        cropped,
        volume,
        sound,
        film: await window.sundrel.videoMontage('m', dir, job),
      };
    },
    { dir, source, looks, job },
  );
  expect(seen).toMatchObject({
    graded: ['is-graded', false, '0.5', ''],
    cropped: ['', true, '0.5', 'inset(20% 25% 0% 30%)'],
    volume: [1, 2],
    // It stays open while something plays, rests afterwards, and wakes for the next sound.
    sound: ['running', 'suspended', 'running'],
    film: { ok: true },
  });
  const frames = framesOf('file' in seen.film ? seen.film.file : '', 'scale=160:160');
  for (const [i, colours] of seen.colours.entries())
    expectNear(
      colours,
      [1, 3, 5, 7].flatMap((x) => frames[6 * i + 3]?.at(x / 8, 0.5) ?? []),
      6,
      `look ${i}`,
    );
});

test('a camera recording becomes a clip that plays', async () => {
  const played = await workspace.page.evaluate(async (dir) => {
    const { sundrel } = window;
    const stream = await navigator.mediaDevices.getUserMedia({
      video: { width: 320, height: 240 },
      audio: true,
    });
    const opened = await sundrel.videoRecOpen(dir);
    const token = opened.ok ? opened.token : '';
    const recorder = new MediaRecorder(stream, { mimeType: 'video/webm;codecs=h264,opus' });
    const pieces: Blob[] = [];
    recorder.ondataavailable = ({ data }) => pieces.push(data) === 6 && recorder.stop();
    recorder.start(200);
    await new Promise((stopped) => recorder.addEventListener('stop', stopped));
    for (const track of stream.getTracks()) track.stop();
    for (const piece of pieces) await sundrel.videoRecChunk(token, new Uint8Array(await piece.arrayBuffer()));
    const saved = await sundrel.videoSaveRecord(dir, token, 'Take', 2, 'rec', true);
    const address = await sundrel.videoUrl(saved.ok ? saved.file : '');
    if (!address.ok) return saved;
    const video = Object.assign(document.createElement('video'), { src: address.url });
    await new Promise((loaded) => video.addEventListener('loadeddata', loaded));
    return video.videoWidth;
  }, dir);
  expect(played).toBe(320);
});

test.each(['kill9', 'stop'] as const)('%s in a render leaves no broken video, and no ffmpeg', async (end) => {
  const listed = () =>
    workspace.page.evaluate(async (dir) => {
      const list = await window.sundrel.videoList(dir);
      return list.ok && !list.pending && list.items.map(({ name }) => name);
    }, dir);
  const before = await listed();
  const files = readdirSync(videos);
  const job = { res: '720p', clips: [{ name: basename(source), gap: 7000 }] };
  await workspace.page.evaluate(([dir, job]) => void window.sundrel.videoMontage('long', dir, job), [
    dir,
    job,
  ] as const);
  await expect.poll(() => readdirSync(videos).length).toBe(files.length + 1);
  await workspace[end]();
  await expect.poll(() => processesWith(videos)).toEqual([]);
  workspace = await startWorkspace(options);
  await expect.poll(listed).toEqual(before);
  expect(readdirSync(videos)).toEqual(files);
});
