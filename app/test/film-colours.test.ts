// What the person sees while they set a clip's colour, and what the built film then shows.
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { type Frame, framesOf, makeMedia } from './clips.ts';
import { libraryOf, monitorFrame, openFilmStudio } from './film-studio.ts';
import { tempFolder } from './temp-folder.ts';
import { timelineHands } from './timeline-hands.ts';

/**
 * Each entry is the setting of one clip that lasts a second, so its index is also the second at
 * which it shows. The empty one tests the picture without any change.
 */
const COLOURS: object[] = [
  {},
  { warm: 50 },
  { warm: -50, contrast: -30 },
  { bright: -50 },
  { bright: 30, sat: 50 },
  ...['bw', 'warm', 'cold', 'vintage', 'vivid', 'contrast'].map((look) => ({ look })),
  { tint: 20, curve: { s: 20 }, sat: -30 },
];
/**
 * 18 * 12 = 216 fields, as many as 6 * 6 * 6 mixtures.
 */
const [COLUMNS, ROWS] = [18, 12];

test('every colour control shows in the monitor as in the built film', async () => {
  const folder = tempFolder();
  const { videos } = libraryOf(folder);
  // A field for each mixture of six levels of red, green and blue.
  const field = `floor(${COLUMNS}*X/W)+${COLUMNS}*floor(${ROWS}*Y/H)`;
  // The field's number is read in base six, a digit for each colour, in steps of 51 up to 255.
  // Field 100 gives red 4, green 4 and blue 2, so 204, 204, 102.
  const chart = `geq=r='51*mod(${field},6)':g='51*mod(floor((${field})/6),6)':b='51*floor((${field})/36)'`;
  // The chart is worked out for one frame only, and that frame is then repeated.
  const picture = `color=s=720x480:r=30,format=gbrp,trim=end_frame=1,${chart},loop=-1:1:0`;
  makeMedia(join(videos, 'chart.mp4'), { picture, seconds: 1 });
  const clips = COLOURS.map((fx) => ({ name: 'chart.mp4', to: 1, fx }));
  const { workspace, page } = await openFilmStudio(folder, {
    ratio: '3:2',
    ratioSet: true,
    res: '720p',
    clips,
  });
  onTestFinished(() => workspace.stop());
  const { root } = timelineHands(page);

  const shown: Frame[] = [];
  for (const second of COLOURS.keys()) {
    await root.locator('.tl-code .timecode').first().click();
    // Frame 15 of 30 is the middle of the clip, away from its neighbours.
    await page.keyboard.type(`0:${second}:15`);
    await page.keyboard.press('Enter');
    await expect
      .poll(() => page.locator('.vid-bar output').innerText())
      .toBe(`00:00:${String(second).padStart(2, '0')}:15`);
    shown.push(await monitorFrame(page, join(folder, 'frame.png')));
  }
  await root.getByRole('button', { name: /^Build/ }).click();
  await page.getByRole('button', { name: 'Back to the film' }).waitFor({ timeout: 600_000 });
  const built = readdirSync(videos).find((name) => /^[^.].*\.mp4$/.test(name) && name !== 'chart.mp4') ?? '';
  // Takes frames 15, 45, 75 and so on: the same moments as in the monitor, one for each clip.
  const filmed = framesOf(join(videos, built), 'select=eq(mod(n\\,30)\\,15)');

  const apart = COLOURS.map((colour, n) => {
    const fields = Array.from({ length: COLUMNS * ROWS }, (_, at) => {
      // The middle of the field, as a share of width and height: field 20 is at 2.5 / 18 and 1.5 /
      // 12. Edges, where colours run together, are avoided.
      const place = [((at % COLUMNS) + 0.5) / COLUMNS, (Math.floor(at / COLUMNS) + 0.5) / ROWS] as const;
      const film = filmed[n]?.at(...place) ?? [];
      return Math.max(...(shown[n]?.at(...place) ?? []).map((value, i) => Math.abs(value - (film[i] ?? 0))));
    });
    const mean = fields.reduce((sum, by) => sum + by, 0) / fields.length;
    return { colour, mean: Math.round(mean), most: Math.max(...fields) };
  });
  // Differences are in steps of 0 to 255. What fails is listed with its setting and its numbers.
  expect(apart.filter(({ mean, most }) => mean > 6 || most > 24)).toEqual([]);
});
