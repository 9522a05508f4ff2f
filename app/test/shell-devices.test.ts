/*
 * Tries what the Chromium shell offers around a page: media in pieces, microphone and camera,
 * driven input, captures, the clipboard, links from a second start, and fonts. One shell, window
 * and page serve all the tests, so what a test adds to the page stays for those after it.
 * `beforeAll` fills the shared variables: shell and window while the shell opens, page and driver
 * once it is open.
 */
import { execFileSync, spawn } from 'node:child_process';
import { createReadStream, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { WindowDriver } from '../src/main/core/device-types.ts';
import type { ChromiumShell } from '../src/main/shell/chromium/index.ts';
import { takeFolder } from '../src/main/shell/chromium/one-copy.ts';
import { INDEX, type OpenShell, openTestShell } from './open-shell.ts';
import { tempFolder } from './temp-folder.ts';

/**
 * The running shell holds this folder, which is why a second `takeFolder` on it hands over a link
 * instead of starting.
 */
const folder = tempFolder('varnolt-devices-');
let open: OpenShell;
let shell: ChromiumShell;
let main: InstanceType<ChromiumShell['BrowserWindow']>;
let driver: WindowDriver;
let page: Page;

beforeAll(async () => {
  const openWindow = async (opened: ChromiumShell) => {
    shell = opened;
    main = new shell.BrowserWindow({ width: 1440, height: 900, webPreferences: { preload: shell.preload } });
    await main.loadFile(INDEX);
  };
  // Chromium then offers made-up devices, so the test needs neither a microphone nor a camera.
  open = await openTestShell(folder, openWindow, ['--use-fake-device-for-media-stream']);
  page = open.pages()[0] as Page;
  driver = shell.drive(main);
});
afterAll(() => open.close());

test('a video of many pieces plays to its last frame, which a canvas may read', async () => {
  const file = join(folder, 'clip.mp4');
  // Plain red would compress to almost nothing. The noise makes the file large enough for several
  // pieces, and the red stays measurable.
  const noise = 'color=red:s=640x360:d=2,noise=alls=30:allf=t';
  execFileSync('ffmpeg', [
    '-v',
    'error',
    '-f',
    'lavfi',
    '-i',
    noise,
    '-crf',
    '20',
    '-preset',
    'ultrafast',
    file,
  ]);
  const { size } = statSync(file);
  // A piece has 2 ** 20 bytes, so a file above twice that takes at least three.
  expect(size).toBeGreaterThan(2 * 2 ** 20);
  shell.media.handle((key, range) => {
    if (key !== 'clip') return new Response(null, { status: 404 });
    // Takes the first number of the range: "bytes=5-" gives 5. The handler offers everything from
    // there to the end, and cutting it into pieces is left to the shell.
    const start = Number(/\d+/.exec(range ?? '')?.[0]);
    const headers = { 'content-type': 'video/mp4', 'content-range': `bytes ${start}-${size - 1}/${size}` };
    return new Response(Readable.toWeb(createReadStream(file, { start })) as never, { status: 206, headers });
  });
  const addresses = [shell.media.address('clip'), shell.media.address('other')] as const;
  const seen = await page.evaluate(async ([src, unknown]) => {
    const video = Object.assign(document.createElement('video'), { src, muted: true });
    await new Promise((resolve) => video.addEventListener('loadeddata', resolve));
    // Close to the end of the two seconds, so the last pieces are needed too.
    video.currentTime = 1.9;
    await new Promise((resolve) => video.addEventListener('seeked', resolve));
    const canvas = new OffscreenCanvas(1, 1).getContext('2d') as OffscreenCanvasRenderingContext2D;
    // Draws the frame into a single pixel and reads its red, from 0 to 255. `getImageData` throws
    // when the canvas holds a picture of a foreign origin, so a result also proves that the video
    // may be read.
    const shownRed = () => {
      canvas.drawImage(video, 0, 0, 1, 1);
      return canvas.getImageData(0, 0, 1, 1).data[0] as number;
    };
    // The frame itself may come a moment after its event.
    while (shownRed() < 150) await new Promise((resolve) => setTimeout(resolve, 50));
    const piece = await fetch(src, { headers: { range: 'bytes=5-' } });
    return {
      range: piece.headers.get('content-range'),
      unknown: (await fetch(unknown)).status,
    };
  }, addresses);
  // Both ends of a range count: from 5 to 2 ** 20 + 4 are exactly 2 ** 20 bytes, although the
  // handler offered the whole rest.
  expect(seen).toEqual({ range: `bytes 5-${2 ** 20 + 4}/${size}`, unknown: 404 });
});

test('microphone and camera open without a question', async () => {
  const kinds = await page.evaluate(async () => {
    const tracks = (await navigator.mediaDevices.getUserMedia({ audio: true, video: true })).getTracks();
    // Stopping the tracks gives the devices back; their kinds can still be read afterwards.
    for (const track of tracks) track.stop();
    return tracks.map(({ kind }) => kind).sort();
  });
  expect(kinds).toEqual(['audio', 'video']);
});

test('a window is captured and worked in as a person would', async () => {
  await page.evaluate(() => {
    // The field covers 200 by 100 pixels in the top left corner: the point 50, 50 lies in it, and
    // 300, 300 does not.
    const place = 'position:fixed;z-index:9999;left:0;top:0;width:200px;height:100px';
    document.body.insertAdjacentHTML(
      'beforeend',
      `<p class="probe"><textarea style="${place}"></textarea></p>`,
    );
  });
  const field = page.locator('.probe textarea');
  const point = { x: 50, y: 50 };
  const press = async (keyCode: string) => {
    for (const type of ['keyDown', 'keyUp'] as const) await driver.sendInputEvent({ type, keyCode });
  };
  // Nothing has been pressed yet. The same question without a point is answered with true after
  // the click below.
  expect(await driver.isInside('.probe')).toBe(false);
  for (const type of ['mouseDown', 'mouseUp'] as const)
    await driver.sendInputEvent({ type, ...point, button: 'left', clickCount: 1 });
  const asked = [undefined, point, { x: 300, y: 300 }].map((at) => driver.isInside('.probe', at));
  expect(await Promise.all(asked)).toEqual([true, true, false]);

  await driver.insertText('домик');
  // Step by step: "домик" loses its last letter, the cursor goes before "и", Delete takes that
  // too, and "дом" gets a line break and a space. The "A" comes as a bare character without key
  // events.
  for (const key of ['Backspace', 'Left', 'Delete', 'Enter', 'Space']) await press(key);
  await driver.sendInputEvent({ type: 'char', keyCode: 'A' });
  expect(await field.inputValue()).toBe('дом\n A');
  await driver.edit('selectAll');
  // Fifty line breaks replace the text and make the field scrollable.
  await driver.insertText('\n'.repeat(50));
  await field.evaluate((element) => element.scrollTo(0, 0));
  // A negative `deltaY` scrolls down, here by 120 pixels.
  await driver.sendInputEvent({ type: 'mouseWheel', ...point, deltaX: 0, deltaY: -120 });
  await expect.poll(() => field.evaluate((element) => element.scrollTop)).toBe(120);
  // One undo takes back the whole inserted text, so it went in as a single edit.
  await driver.edit('undo');
  expect(await field.inputValue()).toBe('дом\n A');

  const shot = await driver.capture({ maxWidth: 1280, quality: 70 });
  const drawn = await page.evaluate(
    async (bytes) => {
      // Decoding the picture in the page gives its true size, independent of what the capture says
      // about itself.
      const { width, height } = await createImageBitmap(new Blob([Uint8Array.from(bytes)]));
      return { width, height };
    },
    [...(shot?.jpeg ?? [])],
  );
  expect(drawn.width).toBe(1280);
  // The scale leads from the picture back to the page: a page 1440 wide in a picture of 1280 gives
  // 1.125.
  expect(shot).toMatchObject({ ...drawn, scale: (await driver.size()).width / 1280 });
});

test('the clipboard gives its picture as PNG, and nothing for a text', async () => {
  await shell.clipboard.writeText('words');
  expect(await shell.clipboard.readImage()).toBeUndefined();
  await page.evaluate(async () => {
    const canvas = new OffscreenCanvas(7, 3);
    // Chromium turns an OffscreenCanvas into a blob only once it has a context.
    canvas.getContext('2d');
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': canvas.convertToBlob() })]);
  });
  const png = await shell.clipboard.readImage();
  // In a PNG the bytes 1 to 3 spell its name, and the width stands as a big-endian number at byte
  // 16. Here it is the 7 of the canvas.
  expect([png?.toString('latin1', 1, 4), png?.readUInt32BE(16)]).toEqual(['PNG', 7]);
});

test('a second start hands over its link, also before anybody listens; nothing else passes', async () => {
  const startAgain = (link: string) => takeFolder(folder, () => undefined, link);
  // Nobody listens for `open-url` yet, so this link has to be kept until the listener below is
  // set.
  await startAgain('varnolt://login?code=1');
  const links: string[] = [];
  shell.app.on('open-url', (_event, url) => void links.push(url));
  await expect.poll(() => links).toHaveLength(1);
  // The first has another scheme and the second is too long; just the third may arrive.
  for (const link of ['https://example.com', `varnolt://${'x'.repeat(5_000)}`, 'varnolt://login?code=2'])
    await startAgain(link);
  expect(links).toEqual(['varnolt://login?code=1', 'varnolt://login?code=2']);
});

// Starting a process under another user id takes the rights of root.
test.runIf(process.getuid?.() === 0)(
  'a name that another user has taken keeps nobody from starting, and hears no link',
  async () => {
    const data = tempFolder();
    const take = () => takeFolder(data, () => undefined, 'varnolt://login?code=3');
    // Linux lists abstract sockets here with an "@" before the name. They have no file, so any
    // user can take such a name.
    const names = (): string[] =>
      readFileSync('/proc/net/unix', 'utf8').match(/(?<=@)varnolt-[0-9a-f]{32}/g) ?? [];
    const before = names();
    const release = await take();
    // The name is learned by comparison: it is the one that was not there before `take`. Then it
    // is released, so that the stranger can have it.
    const name = names().find((each) => !before.includes(each));
    release?.();
    // The leading null character makes the name an abstract one. Whatever is sent to the stranger
    // lands in its output and so in `heard`.
    const squat = `require('net').createServer((s) => s.pipe(process.stdout)).listen('\\0${name}', () => console.log('taken'))`;
    const stranger = spawn(process.execPath, ['-e', squat], { uid: 65534, cwd: '/' });
    let heard = '';
    stranger.stdout.on('data', (chunk) => {
      heard += chunk;
    });
    await expect.poll(() => heard).toBe('taken\n');
    const second = await take();
    // A function means that the folder was taken in spite of the occupied name. The next call gets
    // `undefined`, since the folder is now held.
    expect(second).toBeTypeOf('function');
    expect(await take()).toBeUndefined();
    second?.();
    stranger.kill();
    // Still nothing but its own first word: the link did not reach the stranger.
    expect(heard).toBe('taken\n');
  },
);

test('all three languages are set in the shipped type', async () => {
  const loaded = await page.evaluate(async () => {
    const font = `14px ${getComputedStyle(document.body).fontFamily}`;
    // Loading with a sample letter yields the faces whose character range covers it, so each
    // script shows which font serves it.
    const faces = await Promise.all(['a', 'я', 'ա'].map((letter) => document.fonts.load(font, letter)));
    return faces.map(([face]) => face?.family);
  });
  expect(loaded).toEqual(['Inter', 'Inter', 'Noto Sans Armenian']);
});
