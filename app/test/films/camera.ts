// A film is a row of screenshots, each shown for its own time, under a pointer that ffmpeg moves.
// So it runs at the same pace however slow the machine was that recorded it.
import { mkdirSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import type { UiLang } from '../../src/shared/ui-lang.ts';
import { ffmpeg } from '../clips.ts';
import { tempFolder } from '../temp-folder.ts';
import { inLanguage } from './words.ts';

export const WINDOW = { width: 1280, height: 760 };
const GLIDE_SECONDS = 0.45;
const POINTER = `color=s=24x24,format=rgba,geq=r=255:g=255:b=255:a='clip(11-hypot(X-12,Y-12),0,1)*(110+145*clip(hypot(X-12,Y-12)-8,0,1))'`;

type Point = readonly [x: number, y: number];

/** The page asks for the film of its own language by this name. */
export const filmPath = (name: string, lang: UiLang) =>
  `app/assets/${name}${lang === 'en' ? '' : `.${lang}`}.mp4`;

/** `graph` ends in the picture; `seconds` is how long that lasts. */
function encode(path: string, inputs: readonly string[], graph: string, seconds: number): void {
  mkdirSync(dirname(path), { recursive: true });
  ffmpeg(
    ...[
      ...inputs,
      '-filter_complex',
      `${graph},scale=out_color_matrix=bt709,format=yuv420p`,
      '-t',
      String(seconds),
    ],
    ...['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709', '-color_range', 'tv'],
    ...['-crf', '27', '-g', '600', '-threads', '2', '-movflags', '+faststart', path],
  );
  expect(seconds).toSatisfy((length: number) => length >= 10 && length <= 20);
  expect(statSync(path).size).toBeLessThan(1_000_000);
}

export function createCamera(page: Page, lang: UiLang) {
  const { tell } = inLanguage(lang);
  const folder = tempFolder();
  const list: string[] = [];
  const moves: { at: number; by: Point }[] = [];
  const start: Point = [WINDOW.width * 0.6, WINDOW.height * 0.55];
  let pointer = start;
  let now = 0;

  function keep(seconds: number, file = list.at(-2) ?? ''): void {
    list.push(file, `duration ${seconds}`);
    now += seconds;
  }

  /** Shows the window as it is, after `settleMs` for what is still being drawn. */
  async function hold(seconds: number, settleMs = 500): Promise<void> {
    await page.waitForTimeout(settleMs);
    const path = join(folder, `${list.length}.png`);
    await page.screenshot({ path, animations: 'disabled' });
    keep(seconds, `file ${path}`);
  }

  function trace(to: Point): void {
    moves.push({ at: now, by: [to[0] - pointer[0], to[1] - pointer[1]] });
    pointer = to;
  }

  async function glide(target: Locator | Point): Promise<void> {
    if ('boundingBox' in target) {
      await target.scrollIntoViewIfNeeded();
      const { x = 0, y = 0, width = 0, height = 0 } = (await target.boundingBox()) ?? {};
      return glide([x + width / 2, y + height / 2]);
    }
    trace(target);
    keep(GLIDE_SECONDS + 0.1);
    await page.mouse.move(...target);
  }

  return {
    hold,
    glide,
    /** Presses, waits for `then`, and shows what came of it. */
    async click(target: Locator | Point, seconds = 0.8, then?: Locator): Promise<void> {
      await glide(target);
      await ('boundingBox' in target ? target.click() : page.mouse.click(...target));
      await then?.first().waitFor();
      await hold(seconds);
    },
    async drag(from: Point, to: Point, seconds = 0.8): Promise<void> {
      const steps = 6;
      await glide(from);
      await page.mouse.down();
      trace(to);
      for (let step = 1; step <= steps; step++) {
        const along = (axis: 0 | 1) => from[axis] + ((to[axis] - from[axis]) * step) / steps;
        await page.mouse.move(along(0), along(1));
        await hold(GLIDE_SECONDS / steps, 100);
      }
      await page.mouse.up();
      await hold(seconds);
    },
    async type(text: string): Promise<void> {
      for (const piece of tell(text).match(/.{1,5}/g) ?? []) {
        await page.keyboard.type(piece);
        await hold(0.12, 0);
      }
      keep(0.3);
    },
    /** Writes the film, followed by two seconds from the end of each film in `joined`. */
    save(name: string, joined: readonly string[] = []): void {
      const frames = join(folder, 'frames.txt');
      writeFileSync(frames, [...list, list.at(-2)].join('\n'));
      const place = (axis: 0 | 1) =>
        [
          start[axis] - 12,
          ...moves.map(({ at, by }) => `(${by[axis]})*clip((t-${at})/${GLIDE_SECONDS},0,1)`),
        ].join('+');
      const own = `[0]fps=24,trim=0:${now}[shots];${POINTER},trim=end_frame=1[pointer];[shots][pointer]overlay=x='${place(0)}':y='${place(1)}':format=rgb`;
      const more = joined.flatMap((other) => ['-sseof', '-2.5', '-t', '2', '-i', filmPath(other, lang)]);
      const parts = joined.map((_, at) => `[${at + 1}]format=rgb24[p${at}];`).join('');
      const row = `[own];${parts}[own]${joined.map((_, at) => `[p${at}]`).join('')}concat=n=${joined.length + 1}`;
      encode(
        filmPath(name, lang),
        ['-f', 'concat', '-safe', '0', '-i', frames, ...more],
        own + row,
        now + 2 * joined.length,
      );
    },
  };
}
