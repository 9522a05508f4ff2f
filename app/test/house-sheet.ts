// A house sheet in the real window, worked with the pointer and the keys, and its file as it lies on disk.
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import { parseArch } from '../src/shared/house/file.ts';
import type { HouseModel, Level, Pt } from '../src/shared/house/model.ts';
import { arch3dCam, type Camera } from '../src/shared/house/scene/camera.ts';
import { dot3, less, type Vec } from '../src/shared/house/scene/face.ts';

export function houseSheet(page: Page, path: string) {
  const sheet = page.locator('.arch-sheet');
  const text = () => readFileSync(path, 'utf8');
  const saved = () => parseArch(text()) as HouseModel;
  const boxOf = async (part: Locator) => (await part.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };

  /** Where a plan point stands in the window, by what the drawing itself shows. */
  async function onPlan([x, y]: Pt): Promise<Pt> {
    const drawing = sheet.locator('.fp[role="img"]');
    const [left = 0, top = 0, width = 1] = ((await drawing.getAttribute('viewBox')) ?? '')
      .split(' ')
      .map(Number);
    const box = await boxOf(drawing);
    return [box.x + ((x - left) * box.width) / width, box.y + ((y - top) * box.width) / width];
  }

  async function in3d(camera: Camera, [x, y, z]: Vec): Promise<Pt> {
    const box = await boxOf(sheet.locator('canvas'));
    const { eye, f, ...axes } = arch3dCam(camera);
    const seen = less([x / 1000, -y / 1000, z / 1000], eye);
    const size = (f * box.height) / 2 / -dot3(seen, axes.z);
    return [
      box.x + box.width / 2 + dot3(seen, axes.x) * size,
      box.y + box.height / 2 - dot3(seen, axes.y) * size,
    ];
  }

  async function drag(from: Pt, to: Pt): Promise<void> {
    await page.mouse.move(...from);
    await page.mouse.down();
    await page.mouse.move(...to, { steps: 3 });
    await page.mouse.up();
  }

  /** Does an edit, and answers the house once it is on disk. */
  async function edit(act: () => Promise<unknown>): Promise<HouseModel & { levels: [Level, ...Level[]] }> {
    const before = text();
    await act();
    await expect.poll(text).not.toBe(before);
    return saved() as never;
  }

  const field = (name: string) =>
    sheet.locator('.arch-props label.prop', { hasText: name }).locator('input, select').first();
  return {
    ...{ sheet, text, saved, boxOf, onPlan, in3d, drag, edit, field },
    press: (name: string) => sheet.getByRole('button', { name, exact: true }).first().click(),
    tab: (name: string) => sheet.getByRole('tab', { name, exact: true }).click(),
    click: async (p: Pt) => page.mouse.click(...(await onPlan(p))),
    dragOnPlan: async (from: Pt, to: Pt) => drag(await onPlan(from), await onPlan(to)),
    async stage(name: string): Promise<void> {
      await sheet.getByTitle('Choose a stage').click();
      await page.getByRole('menuitemradio', { name }).click();
    },
    async type(input: Locator, value: string): Promise<void> {
      await input.click();
      await page.keyboard.press('ControlOrMeta+a');
      await page.keyboard.type(value);
      await page.keyboard.press('Tab');
    },
    /** Waits until the fine picture stands. */
    drawn: () => sheet.locator('.arch-3d:not([aria-busy]), .empty-state').waitFor({ timeout: 240_000 }),
  };
}

export type HouseSheet = ReturnType<typeof houseSheet>;

/** What the PDF says, page by page, and the width of the first level's walls on paper. */
export function readPdf(pdf: string) {
  const run = (program: string, ...args: string[]) =>
    execFileSync(program, args, { stdio: ['ignore', 'pipe', 'ignore'] });
  // At 254 dots to the inch a dot is a tenth of a millimetre. The row crosses the house above its door swings.
  const crop = '-f 2 -l 2 -r 254 -gray -x 300 -y 940 -W 3700 -H 1'.split(' ');
  const row = run('pdftoppm', ...crop, pdf).subarray(-3700);
  const isWall = (grey: number, at: number) =>
    grey < 90 && row.subarray(at - 5, at + 5).every((beside) => beside < 200);
  return {
    info: String(run('pdfinfo', pdf)),
    pages: String(run('pdftotext', '-layout', pdf, '-'))
      .split('\f')
      .slice(0, -1),
    // As other readers take it: the usual way leaves out what stands twice in one place.
    plan: String(run('pdftotext', '-raw', '-f', '2', '-l', '2', pdf, '-')),
    paper: row[0],
    outerWidth: (row.findLastIndex(isWall) - row.findIndex(isWall) + 10) / 10,
  };
}
