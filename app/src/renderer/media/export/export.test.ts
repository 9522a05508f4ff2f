// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { ExportInfo } from '../../../shared/video/video-library.ts';
import { closePlanWindow, planStages } from '../../plan/plan-stage.ts';
import type { StudioState } from '../../studio/studio-state.ts';
import { openStudio } from '../../studio/studio-window.ts';
import { one, openStudioPage, press, textsOf } from '../../studio/testing/studio-page.ts';
import { mediaShow } from '../media-view.ts';
import { addMediaSection, type ExportFilm } from '../section-table.ts';
import {
  customSide,
  type ExportPlan,
  exportBytes,
  exportMb,
  exportPrefs,
  exportSize,
  PLATFORMS,
} from './export-choices.ts';
import { exportPlatforms } from './export-fields.ts';
import type { ExportRecord } from './export-record.ts';
import { mediaExportOpen } from './export-window.ts';

const INFO = {
  width: 1920,
  height: 1080,
  duration: 10,
  video: true,
  audio: true,
  lead: 0,
  srt: false,
  srtFile: false,
  dest: '/out',
} as ExportInfo;
/**
 * Starts from the stored choices, so what an earlier test left in `localStorage` shows in these
 * plans unless `change` overrides it.
 */
const planOf = (change: Partial<ExportPlan>): ExportPlan => ({
  ...exportPrefs(),
  tab: 'video',
  info: INFO,
  ...change,
});

// The sides come out even and the shape is kept: 8192×2048 is halved to 4096×1024, and the custom
// sides 1081 and 15 become 1082 and 16.
test.each<[Partial<ExportPlan>, number[]]>([
  [{ preset: 'post', res: '720p' }, [720, 900]],
  [{ preset: 'telegram', res: '4k' }, [3840, 2160]],
  [{ preset: 'wide', res: '4k' }, [4096, 1756]],
  [{ preset: 'source', info: { ...INFO, width: 8192, height: 2048 } }, [4096, 1024]],
  [{ preset: 'custom', cw: customSide(1081), ch: customSide(15) }, [1082, 16]],
])('the promised frame is one that the exporter makes: %j', (change, size) => {
  expect(exportSize(planOf(change))).toEqual(size);
});

// Each click changes the same plan through the callback, so every platform starts from what the
// one before has left, the first from 4K.
test('a platform gives the frame that its button names, whatever was chosen before', () => {
  const plan = planOf({ res: '4k' }) as ExportRecord;
  const list = exportPlatforms(plan, (change) => Object.assign(plan, change));
  const found = Object.keys(PLATFORMS).map((name) => {
    const row = list.querySelector<HTMLElement>(`[data-focus="${name}"]`);
    row?.click();
    return row?.textContent?.endsWith(` · ${exportSize(plan).join('×')}`);
  });
  // A missing button gives undefined instead of true and fails the comparison as well.
  expect(found).toEqual(Object.keys(PLATFORMS).map(() => true));
});

test('stored choices outside the lists fall back, and the estimate follows from them', () => {
  localStorage.setItem('ui:lang', 'en');
  localStorage.setItem(
    'vnt.exportPrefs',
    JSON.stringify({ preset: 'x', res: 8, fps: 25, format: { video: 'avi' }, cw: 'wide' }),
  );
  expect(exportPrefs()).toMatchObject({
    preset: 'source',
    res: '1080p',
    fps: 30,
    format: { video: 'mp4' },
    cw: 1080,
  });
  // One byte still reads as 0.1 MB, not as zero. Below ten there is a decimal, 25 MB has none, and
  // from 1.26e9 the unit is GB.
  expect([exportBytes(planOf({})), 1, 25e6, 1.26e9].map(exportMb)).toEqual([
    '4.2 MB',
    '0.1 MB',
    '25 MB',
    '1.3 GB',
  ]);
});

test('of a film that is only copied the size is known', () => {
  const plan = planOf({});
  const built = { fps: plan.fps, bytes: 310e6 };
  const info = { ...plan.info, built };
  const bytes = (more: Partial<ExportPlan>) => exportBytes({ ...plan, info, ...more });
  expect(bytes({})).toBe(310e6);
  // Better quality, another frame rate or no sound each mean encoding anew, so the known 310 MB
  // must not be given for any of them.
  expect([{ quality: 'max' as const }, { fps: 24 }, { audio: false }].map(bytes)).not.toContain(310e6);
});

/** A studio's page whose exports a test plays. */
function openExports() {
  // Both are placeholders until the code under test registers its listener or starts an export. A
  // test must therefore wait for the call before it plays the end.
  const played = { progress: (_event: object) => {}, finish: (_answer: object) => {} };
  // Each call stays pending, and `finish` belongs to the latest one.
  const exportRun = vi.fn((..._args: unknown[]) => new Promise((resolve) => (played.finish = resolve)));
  const onVideoProgress = (listen: typeof played.progress) => {
    played.progress = listen;
    return () => {};
  };
  // `flyToHead` ignores what `animate` returns and removes its dot by a timer, so an empty object
  // will do.
  HTMLElement.prototype.animate = () => ({}) as Animation;
  const { col } = openStudioPage({
    exportRun,
    onVideoProgress,
    exportInfo: async () => ({ ok: true, ...INFO }),
  });
  return { col, exportRun, played };
}

test('a film goes in one pass as MP4; for another type it is assembled once, and a failure brings the window back', async () => {
  const { col, exportRun, played } = openExports();
  const done = { ok: true, path: '/out/Film.mp4', size: 2e6 } as const;
  // Answers in the two ways that `write` expects: with a request the saved export, without one the
  // assembled file.
  const render = vi.fn<ExportFilm['render']>(async (_id, exp) =>
    exp ? done : { ok: true, file: '/lib/film.mp4' },
  );
  // `exportSource` and `key` read these at each call, so assigning to them is the same as opening
  // another file or cutting the film.
  let [montage, open] = ['montage', 'clip'];
  const film = { dur: 10, width: 1080, height: 1920, key: () => montage, render };
  let isClip = false;
  function exportSource() {
    const ofFilm = { path: `/lib/${open}.mp4`, at: 0, name: 'Film', captions: true, film };
    const clip = { path: '/lib/built.mp4', at: 0, name: 'Built' };
    return isClip ? { ...clip, alt: ofFilm } : { ...ofFilm, alt: clip };
  }
  addMediaSection('video', async () => ({ reload: async () => {}, paint() {}, exportSource }));
  const studio = (await openStudio(col)) as StudioState;
  await mediaShow(studio, 'video');
  await vi.waitUntil(() => one('.media-export'));
  await mediaExportOpen(studio);
  const warned = () => textsOf('.export-foot > p');
  expect(warned()).toEqual([]);
  // Another frame than the film's own cuts what is written in its picture.
  one('[data-focus="square"]').click();
  // The film is 1080×1920; a square frame cuts it, while the source's own frame leaves it whole.
  expect(warned()).toEqual([expect.stringContaining('captions are cut')]);
  one('[data-focus="source"]').click();
  press('Save');
  await expect.poll(() => one('.media-export').title).toBe('Saved: Film.mp4, 2.0 MB');
  await mediaExportOpen(studio);
  const mayAgain = () => !one<HTMLButtonElement>('.export-foot .primary').disabled;
  // What is open still equals `openThen`, so the ended record is shown again with Save disabled.
  expect(mayAgain()).toBe(false);
  // Something else is open by now, or the film was cut meanwhile: it isn't saved yet.
  for (const change of [() => (open = 'other'), () => (montage = 'cut')]) {
    change();
    await mediaExportOpen(studio);
    expect(mayAgain()).toBe(true);
    press('Save');
    // A running export would be shown whatever is open, so the next step has to wait for its end.
    await vi.waitUntil(() => !studio.media?.expRun?.busy);
    await mediaExportOpen(studio);
    expect(mayAgain()).toBe(false);
  }
  // The monitor shows a clip now, and that isn't saved, though the film beside it is.
  isClip = true;
  await mediaExportOpen(studio);
  expect(mayAgain()).toBe(true);
  isClip = false;
  // Opening the clip dropped the ended record, so this makes a new one for the film, which the
  // following steps use.
  await mediaExportOpen(studio);

  press('MP4');
  press('WebM');
  press('Save');
  // The MP4 exports went through `render` alone, so the first call of `exportRun` is the
  // conversion to WebM.
  await vi.waitUntil(() => exportRun.mock.lastCall);
  played.progress({ id: exportRun.mock.lastCall?.[0], type: 'pct', pct: 0.5 });
  // The conversion is at half: 0.6 + 0.5 × 0.4 = 0.8. The window was closed when the export began,
  // and only the button tells of it.
  expect([one('.export-layer'), one('.media-export').title]).toEqual([null, 'Saving… 80 %']);
  played.finish({ ok: false, error: 'Disk full' });
  await expect.poll(() => textsOf('.export-summary')).toEqual(['Disk full']);
  press('Save');
  // The film is assembled already, so `write` goes to the conversion without waiting for `render`,
  // and `finish` belongs to the second try.
  played.finish({ ok: false, stopped: true });
  await expect.poll(() => studio.media?.expRun).toBeNull();
  // Four calls: three exports as MP4 and one assembling for WebM. The try after the full disk used
  // the file that the record had kept.
  expect([render.mock.calls.length, exportRun.mock.lastCall?.[2]]).toMatchObject([
    4,
    { src: '/lib/film.mp4', format: 'webm' },
  ]);

  // One frame needs no film.
  await mediaExportOpen(studio);
  press('Photo');
  press('Save');
  await vi.waitUntil(() => studio.media?.expRun?.done);
  // The request as second argument shows that the picture came from the film in one pass. The
  // photo tab has its own type, so the WebM chosen before doesn't matter.
  expect(render.mock.lastCall?.[1]).toMatchObject({ tab: 'photo', format: 'jpg' });
});

test('a studio closed during an export and opened again shows it, and whoever left it closed hears of the end', async () => {
  const { col, exportRun, played } = openExports();
  const exportSource = () => ({ path: '/lib/face.png', at: 0, name: 'Face', isCutOut: true });
  addMediaSection('photo', async () => ({ reload: async () => {}, paint() {}, exportSource }));
  const open = async () => {
    const studio = (await openStudio(col)) as StudioState;
    await mediaShow(studio, 'photo');
    await vi.waitUntil(() => one('.media-export'));
    return studio;
  };
  const first = await open();
  await mediaExportOpen(first);
  // Read before the click, to show that choosing a platform for a cut-out stores the platform but
  // leaves the usual type of photos alone.
  const usual = exportPrefs().format.photo;
  one('[data-focus="square"]').click();
  expect([usual, exportPrefs()]).toMatchObject(['jpg', { preset: 'square', format: { photo: usual } }]);
  press('Save');
  await vi.waitUntil(() => exportRun.mock.lastCall);
  // A JPG would give it its background back, in white.
  expect(exportRun.mock.lastCall?.[2]).toMatchObject({ format: 'png' });
  // The export is still pending, and its record stays in `exportsAtWork` under the closed studio,
  // from where the next one of the same folder takes it over.
  closePlanWindow(first.stage);

  const second = await open();
  played.progress({ id: exportRun.mock.lastCall?.[0], type: 'pct', pct: 0.5 });
  // The listener was registered by the first studio, yet the second one's button shows the
  // progress. Without a film there are no shares, so half is 50 %.
  expect(one('.media-export').title).toBe('Saving… 50 %');
  await mediaExportOpen(second);
  expect(textsOf('.export-foot button')).toContain('Stop');

  // As a separate window does when it is closed.
  document.implementation.createHTMLDocument().body.append(second.stage);
  closePlanWindow(second.stage);
  played.finish({ ok: true, path: '/out/Face.png', size: 2e6 });
  // Neither studio is live now, so the end is told by a toast.
  await expect.poll(() => textsOf('.toast')).toEqual([expect.stringContaining('Saved: Face.png, 2.0 MB')]);

  await mediaExportOpen(await open());
  press('Save');
  // `lastCall` is still set from the first export, so the number of calls is what tells that the
  // second has begun.
  await vi.waitUntil(() => exportRun.mock.calls.length === 2);
  closePlanWindow(planStages()[0]);
  await mediaExportOpen(await open());
  played.finish({ ok: false, error: 'Disk full' });
  await expect.poll(() => textsOf('.toast')).toContainEqual(expect.stringContaining('Disk full'));
  // The failure arrives in a studio that didn't start the export. Its open window is closed
  // instead of showing the error, and the button no longer runs.
  expect([one('.export-layer'), one('.media-export.is-running')]).toEqual([null, null]);
});
