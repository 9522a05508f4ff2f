// The person edits a house and a montage by hand; the open studio runs a paid job that an agent has filed.
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { LIBRARY, put } from '../../src/main/services/media/testing/studio.ts';
import { parseArch } from '../../src/shared/house/file.ts';
import { listOf, parseRecord } from '../../src/shared/values.ts';
import { makeMedia } from '../clips.ts';
import { SAMPLE_HOUSE } from '../doubles/sample-house.ts';
import { houseSheet } from '../house-sheet.ts';
import { timelineHands } from '../timeline-hands.ts';
import { textAt } from './checks.ts';
import type { Job, Round } from './job.ts';
import { STUDIO_CHAT, until, type World } from './world.ts';

/**
 * Three edits make two saves, as `editingJob` pauses only after the first. Its `writes` is
 * therefore EDITS - 1.
 */
const EDITS = 3;
const HOUSE = 'orchard.arch.json';
const PLAN = 'harvest.md';
const MONTAGE = 'Медиа/Видео/Шкала/montage.json';

/**
 * To be called before a section is opened. The plan starts with one task, so `planJob` counts from
 * 1.
 */
export function furnishStudio({ studio, project }: World): void {
  put(join(studio, HOUSE), SAMPLE_HOUSE);
  put(join(studio, PLAN), '# Harvest\n\n- [ ] Pears\n');
  makeMedia(join(project, LIBRARY, 'Видео/a.mp4'), { picture: 'color=s=64x36:r=5', seconds: 60 });
  put(join(studio, MONTAGE), { ratioSet: true, res: '720p', clips: [{ name: 'a.mp4' }] });
}

export async function openSection({ page }: World, section: string): Promise<void> {
  const row = page.locator('.chat-row', { hasText: STUDIO_CHAT });
  const more = page.locator('.proj').getByText(/^\d+ more$/);
  // A click on the "more" button answers nothing, so the wait goes round again until the row
  // itself is there.
  await until(async () => (await row.count()) || ((await more.count()) > 0 && more.click()));
  await row.click();
  // The chat before it may keep a hidden column of its own, while its agent ends.
  const column = page.locator('.agent-col[data-agent="claude"]:visible', { hasText: STUDIO_CHAT });
  await column.locator('.media-head-btn').click();
  await page.locator(`[data-section="${section}"]`).first().click();
}

/**
 * Does nothing when no such window is open, so it may follow a job in any state.
 */
export async function closeStudio({ page }: World): Promise<void> {
  if (await page.locator('.win-dot-close').count()) await page.locator('.win-dot-close').click();
}

/** A document in which the person changes one number, again and again. */
interface Hands {
  readonly path: string;
  open(): Promise<void>;
  /** Makes the number one greater. */
  edit(): Promise<void>;
  shown(): Promise<number>;
  /** Nothing for a text that isn't the whole document. */
  numberIn(text: string): number | undefined;
}

/**
 * Compares the number in the window with the one on the disk. `first` is what the window showed
 * before the work, `made` counts the finished edits, so `first + made` is what should be saved. A
 * text that isn't whole counts as -1 in `files` and fails even when `first` is 0.
 */
function editingJob(world: World, { path, open, edit, shown, numberIn }: Hands): Job {
  const saved = () => numberIn(textAt(path) ?? '');
  let [first, made] = [0, 0];
  return {
    files: new Map([[path, (text) => (numberIn(text ?? '') ?? -1) >= first]]),
    writes: EDITS - 1,
    async prepare() {
      await open();
      first = await shown();
    },
    async work() {
      const { page } = world;
      // In the window that opens after a kill they would type between the edits of `goOn`.
      while (made < EDITS && world.page === page) {
        await edit();
        // Counted only after the edit has gone through; an edit cut off by the kill is not
        // expected on the disk.
        made += 1;
        // The last two edits fall into one pause.
        if (made === 1) await pause(900);
      }
      await until(async () => (await shown()) === saved());
    },
    // Either the finished edits are saved, such as 4 after three edits from 1, or the window
    // speaks of the full disk.
    isTold: (window) => saved() === first + made || /disk is full|free disk space/i.test(window),
    phase: () => (saved() === first + made ? 'between edits' : 'an edit waits or is being written'),
    // The disk is read before the studio opens, as opening could change the file. The window may
    // show more than was saved, but not less: 3 after a saved 4 is a loss. One more edit must then
    // reach the disk, which shows that the document can still be changed.
    async goOn() {
      const onDisk = saved() ?? 0;
      await open();
      const found = await shown();
      await edit();
      await until(() => saved() === found + 1);
      return found >= onDisk ? [] : [`the studio opened on ${found}, but ${onDisk} was saved`];
    },
  };
}

export function houseJob({ world }: Round): Job {
  const path = join(world.studio, HOUSE);
  // Asked for anew each time, because a start of the world replaces its page.
  const house = () => houseSheet(world.page, path);
  const shown = async () => Number(await house().field('Thickness').inputValue());
  return editingJob(world, {
    path,
    shown,
    async open() {
      await openSection(world, 'arch');
      await world.page.getByText('House by the orchard', { exact: true }).click();
      // The field is compared with the number in the file, so both must be in the same unit; the
      // click below counts in it too.
      await house().sheet.getByLabel('Unit of length').selectOption('mm');
      await house().press('Whole house');
      await house().click([4000, 7600]);
    },
    edit: async () => house().type(house().field('Thickness'), String((await shown()) + 1)),
    // This has to be the wall that the click in `open` selects, or the window and the disk would
    // never agree.
    numberIn: (text) => parseArch(text)?.levels[0]?.walls[3]?.t,
  });
}

export function montageJob({ world }: Round): Job {
  const path = join(world.studio, MONTAGE);
  const hands = () => timelineHands(world.page);
  const shown = () => hands().root.locator('.tl-marker').count();
  return editingJob(world, {
    path,
    shown,
    async open() {
      await openSection(world, 'video');
      await hands().laneOf('v').locator('[data-sel]').waitFor();
    },
    async edit() {
      const before = await shown();
      await hands().click('v', 1);
      // Each marker gets a place of its own on the ruler: 2 for the first, 3 for the next.
      const { x, y } = await hands().point('ruler', 2 + before);
      await world.page.mouse.click(x, y);
      await world.page.keyboard.press('m');
      await until(async () => (await shown()) > before);
    },
    numberIn: (text) => parseRecord(text) && listOf(parseRecord(text)?.marks).length,
  });
}

export function planJob({ world }: Round): Job {
  const sheet = () => world.page.locator('.plan-window .studio-md');
  const shown = () => sheet().locator('.md-task').count();
  return editingJob(world, {
    path: join(world.studio, PLAN),
    shown,
    async open() {
      await openSection(world, 'docs');
      await world.page.getByText('harvest', { exact: true }).first().click();
      await sheet().waitFor();
    },
    async edit() {
      const before = await shown();
      await sheet().locator('.studio-add input').fill('Plums');
      await world.page.keyboard.press('Enter');
      await until(async () => (await shown()) > before);
    },
    // The pattern wants a line break at the end, so a text cut inside a task gives nothing. One
    // cut between two tasks still fits, but its count is lower. Pears and Plums split into three
    // parts, which makes 2.
    numberIn: (text) =>
      /^# Harvest\n\n(- \[ \] \w+\n)+$/.test(text) ? text.split('- [ ]').length - 1 : undefined,
  });
}

/** The film of the montage is built into one file. */
export function filmJob({ world }: Round): Job {
  const folder = join(world.project, LIBRARY, 'Видео');
  // Films are told by the digit their names begin with, so the clip `a.mp4` in the same folder is
  // not counted.
  const films = () => readdirSync(folder).filter((name) => /^\d.*\.mp4$/.test(name));
  let before = 0;
  async function build(): Promise<void> {
    before = films().length;
    await timelineHands(world.page)
      .root.getByRole('button', { name: /^Build/ })
      .click();
    // A kill ends the wait as well, so a finished `build` doesn't prove that there is a film.
    await until(() => films().length > before || !world.isAlive());
  }
  const open = () => openSection(world, 'video');
  return {
    files: new Map(),
    writes: 1,
    prepare: open,
    work: build,
    isTold: (window) => films().length > before || /disk is full|disk takes no file/i.test(window),
    phase: () => (films().length > before ? 'built' : 'building'),
    // Builds a film in the new window first, then looks at the whole folder, so a piece left by
    // the kill under a film's name is found too.
    async goOn() {
      await open();
      await build();
      // An MP4 can't be played without its `moov` box, which ffmpeg by default writes at the end,
      // so a film cut short lacks it.
      const isWhole = (name: string) => textAt(join(folder, name))?.includes('moov');
      return films().flatMap((name) => (isWhole(name) ? [] : `the film ${name} is not whole`));
    },
  };
}
