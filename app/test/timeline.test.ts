// A film is cut by hand and by the agent in the real window, and comes out as the timeline shows it.
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { TimelineSnapshot } from '../src/shared/montage/snapshot.ts';
import { newChatInProject } from './add-project.ts';
import { AGENTS, agentAtWork } from './agents-at-work.ts';
import { framesOf, makeMedia, soundOf } from './clips.ts';
import { toolScript } from './doubles/tool-script.ts';
import { timelineHands } from './timeline-hands.ts';
import { hearToast } from './toasts.ts';

/**
 * The source clips are written under this folder, and the film built at the end is looked for in
 * its Видео folder as well.
 */
const LIBRARY = 'Студия/Медиатека проекта/Медиа';
const OWN = 'Студия/Film/Медиа/Видео';
const VIDEOS = ['a', 'b', 'c'];

/** Red tells the file, green the source second; so does the tone. The third file has a pause from 2 to 4 s. */
const red = (file: number) => 40 + 80 * file;
/**
 * Seconds 0 to 5 give 20 to 220 in steps of 40, and the files lie 80 apart in red, so the
 * tolerance of 12 in expectFilm cannot take one second or file for another.
 */
const green = (second: number) => 20 + 40 * Math.floor(second);
/**
 * The bands of the files do not meet: over six seconds the first runs from 400 to 1400 Hz, the
 * second from 1600 to 2600, the third from 2800 to 3800.
 */
const hertz = (file: number, second: number) => 400 + 1200 * file + 200 * Math.floor(second);

function makeLibrary(folder: string): void {
  for (const [file, name] of VIDEOS.entries())
    makeMedia(join(folder, 'Видео', `${name}.mp4`), {
      picture: `color=s=64x36:r=30,format=gbrp,geq=r=${red(file)}:g='20+40*floor(T)':b=128`,
      sound: `aevalsrc='0.4*sin(2*PI*t*(${hertz(file, 0)}+200*floor(t)))*${file === 2 ? 'not(between(t,2,4))' : 1}':s=48000`,
      seconds: 6,
    });
  // At 150 Hz the song lies below the lowest clip tone of 400 Hz, so it can play under the clips
  // without passing for one of them.
  makeMedia(join(folder, 'Звук', 'song.wav'), {
    sound: "aevalsrc='0.2*sin(2*PI*t*150)*abs(sin(t))'",
    seconds: 12,
  });
}

/** The film shows and sounds, on both sides of every cut, the source second that the timeline names. */
function expectFilm(path: string, { clips, total }: TimelineSnapshot): void {
  // Every source picture is one flat colour at a given moment, so a small patch of the frame is
  // enough to read the file and the second.
  const frames = framesOf(path, 'crop=32:18:100:100');
  const sound = soundOf(path);
  // One frame of rounding is allowed at 30 frames a second: a total of 12 s may give 359 to 361
  // frames.
  expect(Math.abs(frames.length - total * 30)).toBeLessThanOrEqual(1);
  for (const clip of clips) {
    // The first letter of the name gives the file's number. A name outside the list gives -1,
    // whose red would be -40, and the colour check fails.
    const file = VIDEOS.indexOf(clip.name.charAt(0));
    // Where two clips overlap, the picture and the sound are a mix of both, so that side of the
    // clip is left out.
    const sides = [
      ...(clip.overlapWithPrev ? [] : [[clip.start, 1]]),
      ...(clip.transitionToNext ? [] : [[clip.end, -1]]),
    ];
    for (const [edge = 0, inwards = 0] of sides) {
      // One and a half frames, 0.05 s, inside the edge is the middle of the second frame. A clip
      // from 0 to 1.5 is looked at near 0.05 and 1.45.
      const T = edge + (inwards * 1.5) / 30;
      const second = clip.from + T - clip.start;
      // A frame that is missing reads as black, which is at least 40 away from any expected red,
      // so a film that is too short fails here.
      const [r = 0, g = 0] = frames[Math.floor(T * 30)]?.at(0.1, 0.1) ?? [];
      const what = `${clip.name} at ${T.toFixed(2)}`;
      expect(Math.hypot(r - red(file), g - green(second)), what).toBeLessThan(12);
      // The 0.08 s of sound reach into the clip, so at an end they run backwards and must be put
      // in order: 1.45 with -1 gives 1.37 to 1.45.
      const [from = 0, to = 0] = [T, T + inwards * 0.08].sort((one, other) => one - other);
      const inPause = file === 2 && second > 2 && second < 4;
      expect(sound.level(hertz(file, second), from, to) > 0.2, what).toBe(!inPause);
    }
  }
}

test.runIf(AGENTS.includes('claude'))(
  'every action on the timeline is one undo step, and the film matches it',
  async () => {
    // Chromium's switch puts a made-up microphone in place of a real one, so the voice can be
    // recorded later on any machine.
    const { workspace, service, at, setMode, tool, read } = await agentAtWork(
      'claude',
      { 'README.md': '# Film\n' },
      {},
      ['--use-fake-device-for-media-stream'],
    );
    const { page } = workspace;
    const errors: string[] = [];
    page.on('pageerror', (error) => errors.push(error.stack ?? ''));
    makeLibrary(at(LIBRARY));
    await setMode('auto');
    await page.evaluate(() => localStorage.setItem('look:zoom', '1.25'));
    await workspace.reload();
    const col = page.locator('.agent-col[data-instance-id="claude-1"]');
    const enter = async (text: string) => {
      await col.locator('.composer-row:not(.composer-ghost) .input').fill(text);
      await page.keyboard.press('Enter');
    };
    // The count covers the whole column since the start of the chat, so it is 1 after the first
    // answer and 2 after the second.
    const answers = (count: number) =>
      expect.poll(() => col.locator('.answer-foot').count(), { timeout: 240_000 }).toBe(count);
    await newChatInProject(page, 'Claude');
    await enter('Film');
    await answers(1);
    await enter('/студия');
    await page.locator('[data-section="video"]').click();

    // It is set anew when the timeline moves to another window. The helpers below read the
    // variable at each call, so they follow it, while `keyboard` stays with the first page.
    let hands = timelineHands(page);
    const { keyboard } = page;
    const shows = (key: string, spans: string) => expect.poll(() => hands.lane(key)).toBe(spans);
    // Exact values, not the tenths that `shows` compares, so an undo must bring back the very same
    // numbers. The lanes v3 and a3 are not among them and are checked apart.
    const everything = async () =>
      JSON.stringify(await Promise.all(['t', 'v2', 'v', 'a1', 'a2'].map(hands.spans)));
    // What the lanes were before each undo step, oldest first. Its length is also the number of
    // presses that must take everything back.
    const history: string[] = [];
    /** One action, after which a lane looks so. */
    const step = async (action: () => Promise<unknown>, key: string, spans: string) => {
      // The state is noted before the action. An action that makes no undo step must not go
      // through here, or the count of presses would be one too many.
      history.push(await everything());
      await action();
      await shows(key, spans);
    };
    const bin = (name: string) => page.locator(`.media-lib [draggable="true"][data-name="${name}"]`);

    await bin('song.wav').waitFor();
    // A new video is listed once it has rested for some seconds, and moves the others from under the hand.
    for (const name of VIDEOS) await bin(`${name}.mp4`).waitFor();
    await hands.root.locator('.slider').fill('30');
    // The aim is just left of second 0, and the clip still has to start at 0.
    await step(() => hands.drop(bin('a.mp4'), 'v', -0.1), 'v', '0-6');
    // The first clip gives the film its shape, and the panes their sizes.
    await page.locator('.media-main').getByText('16:9').waitFor();
    // Second 4 is inside the first clip, which keeps its place; the new one goes behind it.
    // Dropped on `auto`, the third goes to the end of `v` in the same way.
    await step(() => hands.drop(bin('b.mp4'), 'v', 4), 'v', '0-6 6-12');
    await step(() => hands.drop(bin('c.mp4'), 'auto', 1), 'v', '0-6 6-12 12-18');
    await step(() => hands.drop(bin('song.wav'), 'a2', -0.1), 'a2', '0-12');

    // A click brings the playhead under the pointer, and still the clip is what is dragged from there.
    await hands.click('v', 15);
    await step(() => hands.drag('v', 15, 17), 'v', '0-6 6-12 14-20');
    // A trimmed edge leaves a gap: the first clip now ends at 5, and its neighbour stays at 6.
    await step(() => hands.dragEdge('v', 0, 'right', -1), 'v', '0-5 6-12 14-20');
    // The magnet takes a clip that is let go near its neighbour.
    await step(() => hands.drag('v', 9, 8.1), 'v', '0-5 5-11 14-20');
    // The clip moves by -2.9, from 14 to 11.1, and is drawn on to 11, where its neighbour ends.
    await step(() => hands.drag('v', 17, 14.1), 'v', '0-5 5-11 11-17');
    await hands.pressAs('T', 'е');
    // The half second moves the cut that both clips share, from 5 to 5.5. Their outer ends, 0 and
    // 11, stay.
    await step(() => hands.drag('v', 4.9, 5.4, 'Alt'), 'v', '0-5.5 5.5-11 11-17');
    await hands.pressAs('B', 'и');
    await step(() => hands.click('v', 8.3), 'v', '0-5.5 5.5-8.3 8.3-11 11-17');
    // After a single cut the tool is the pointer again, which the clicks and drags below rely on.
    expect(await hands.button('select').getAttribute('aria-pressed')).toBe('true');

    // What is taken back, or changes nothing, makes no step.
    await hands.drag('a2', 3, 6, undefined, () => keyboard.press('Escape'));
    await hands.click('v', 2);
    // The pointer lands on whole pixels, so the playhead may stand one frame before second 2.
    expect(await hands.timecode()).toMatch(/^00:00:0(1:29|2:00)$/);
    await hands.click('t', 9, { clickCount: 2 });
    await page.locator('.vtl-text-edit').press('Escape');
    await step(() => hands.click('t', 1, { clickCount: 2 }), 't', '1-4');
    // The words go into the field that the double click has just opened, and the line break is
    // typed as Enter. Making the title and wording it are two undo steps.
    await step(() => keyboard.type('Vases, bowls\n'), 't', '1-4');
    expect(await hands.laneOf('t').textContent()).toBe('Vases, bowls');
    await step(() => keyboard.press('Control+d'), 't', '1-4 4-7');
    // Opening a title for editing is no undo step, so it stands outside `step`; the new words are
    // one.
    await hands.click('t', 2.5, { clickCount: 2 });
    await step(
      () =>
        page
          .locator('.vtl-text-edit')
          .fill('Vases')
          .then(() => keyboard.press('Enter')),
      't',
      '1-4 4-7',
    );
    await hands.root.locator('.tl-joint').first().click();
    // The dissolve needs half a second of both clips, so all that follows moves left by 0.5:
    // 5.5-8.3 becomes 5-7.8, and 11-17 becomes 10.5-16.5.
    await step(
      () => page.locator('.bin-card', { hasText: 'Dissolve' }).click(),
      'v',
      '0-5.5 5-7.8 7.8-10.5 10.5-16.5',
    );
    await hands.click('v', 15);
    await page.locator('.props', { hasText: 'Cut out pauses' }).locator('summary').click();
    // The state is noted by hand, since `step` compares with one exact text and the new cut may
    // round to either of two tenths.
    history.push(await everything());
    await page.getByRole('button', { name: 'Cut out pauses' }).click();
    // The last clip was 6 s long and now fills 10.5 to 14.8, which is 4.3 s: of its pause of 2 s,
    // 1.7 s are gone.
    await expect.poll(() => hands.lane('v')).toMatch(/^0-5.5 5-7.8 7.8-10.5 10.5-12.[67] 12.[67]-14.8$/);
    // The recording is laid at the playhead, and must start at 0.
    await keyboard.press('Home');
    history.push(await everything());
    await hands.button('rec').click();
    await hands.choose('Voice');
    // The button that started the recording now stops it. Waiting for a time from 0:01 on makes
    // sure that there is something recorded.
    await hands
      .button('rec')
      .getByText(/Stop · 0:0[1-9]/)
      .click();
    await expect.poll(() => hands.lane('a1')).toMatch(/^0-[\d.]+$/);
    await hands.laneOf('a1').locator('.waveform').waitFor();
    await workspace.shot('timeline-dark-xl');

    const finished = await everything();
    // The newest state comes first, and each single press must give exactly the one before it.
    for (const earlier of history.toReversed()) {
      await keyboard.press('Control+z');
      expect(await everything()).toBe(earlier);
    }
    // Nothing is left to undo, so the drag and the title given up with Escape have made no steps
    // of their own.
    expect(await hands.button('undo').isDisabled()).toBe(true);
    for (const _ of history) await keyboard.press('Control+Shift+z');
    expect(await everything()).toBe(finished);

    // Tracks, locks, overlays, fades and markers; all taken back afterwards.
    history.length = 0;
    await hands.click('v', 2, { button: 'right' });
    await step(() => hands.choose('Unlink sound'), 'a3', '0-5.5');
    // A lock moves nothing, so the lane is compared with what it shows already; the step is there
    // for the undo count.
    await step(() => hands.headButton('a2', 'lock').click(), 'a2', await hands.lane('a2'));
    await hands.drag('a2', 3, 6);
    await hearToast(page, 'The lane is locked');
    await hands.button('track').click();
    await step(() => hands.choose('V3'), 'v3', '');
    await page.locator('.media-lib .rail button').first().click();
    await step(() => hands.drop(bin('b.mp4'), 'v3', 3), 'v3', '3-9');
    // `drag` keeps to one lane, so the two points are given here. The clip changes lanes and moves
    // by one second, from 3-9 to 4-10.
    await step(
      async () => hands.dragPoints(await hands.point('v3', 6), await hands.point('v2', 7)),
      'v2',
      '4-10',
    );
    await hands.click('a3', 3);
    const fade = await hands.middleOf(hands.laneOf('a3').locator('[data-part="fi"]'));
    // The pointer goes far beyond the clip, but the fade stops at half of its 5.5 s, and 2.75
    // reads as 2.8. The tip is read while the button is still held.
    const tipSays = async () => expect(await page.locator('.tl-tip').textContent()).toBe('Fade in · 2.8 s');
    await step(
      async () => hands.dragPoints(fade, await hands.point('a3', 9), undefined, tipSays),
      'a3',
      '0-5.5',
    );
    await step(() => keyboard.press('m'), 'v3', '');
    await page.evaluate(() => document.documentElement.setAttribute('data-theme', 'light'));
    await hands.drag('ruler', 12, 14, 'Shift');
    await workspace.shot('timeline-light-xl');
    await keyboard.press('Escape');
    await hands.root.locator('.tl-code button').click();
    await keyboard.type('0:07\n');
    await keyboard.press('ArrowRight');
    expect(await hands.timecode()).toBe('00:00:07:01');
    // Two presses lead back from 7:01 to about second 3, where the click on `a3` had left the
    // playhead when the marker was set.
    await keyboard.press('ArrowUp');
    await keyboard.press('ArrowUp');
    expect(await hands.timecode()).toMatch(/^00:00:0(2:29|3:00)$/);
    for (const _ of history) await hands.button('undo').click();
    // Markers and the lane a3 are not part of `everything`, so their absence is counted
    // separately.
    expect([await everything(), await hands.root.locator('.tl-marker, [data-lane="a3"]').count()]).toEqual([
      finished,
      0,
    ]);

    // The same hands in a window of its own.
    const [separate] = await Promise.all([
      page.context().waitForEvent('page'),
      page.locator('.plan-detach').click(),
    ]);
    hands = timelineHands(separate);
    await hands.root.waitFor();
    await hands.drag('t', 5.5, 8.5, undefined, () => separate.locator('.tl-tip').waitFor());
    await shows('t', '1-4 7-10');
    await separate.keyboard.press('Control+d');
    await shows('t', '1-4 7-10 10-13');
    await separate.screenshot({ path: '.shots/timeline-separate.png' });
    // Two letters stand for two presses: one for the copy, one for the drag.
    for (const _ of 'ab') await separate.keyboard.press('Control+z');
    expect(await everything()).toBe(finished);
    // The page goes with the click, which the driver may take for a failure.
    await separate
      .locator('.plan-detach')
      .click()
      .catch(() => undefined);
    hands = timelineHands(page);

    await hands.drag('ruler', 1.5, 3.5, 'Shift');
    await hands.button('range.ask').click();
    const stored = (name: string) => JSON.parse(readFileSync(at(`${OWN}/Шкала/${name}.json`), 'utf8'));
    await expect.poll(() => stored('timeline').range?.to).toBeCloseTo(3.5, 0);
    // The version is read after the range has reached the file, so that the job names the state it
    // was made for.
    const { range, version } = stored('timeline');
    const job = {
      kind: 'timeline',
      version,
      ops: [
        { op: 'delete', from: 1.5, to: 3.5 },
        { op: 'format', res: '720p' },
      ],
    };
    // The same job under another version must be refused, and the agent told to read the timeline
    // again; the good one follows it in the script.
    const late = JSON.stringify({ ...job, version: 'before the last edit' });
    const script = toolScript(
      read(`${OWN}/Шкала/timeline.json`),
      tool('file_mkdir', { path: at(`${OWN}/Задания`) }),
      tool('file_create', { path: at(`${OWN}/Задания/too-late.json`), content: late }),
      tool('file_create', { path: at(`${OWN}/Задания/shorter-start.json`), content: JSON.stringify(job) }),
    );
    await page.locator('.tl-ask textarea').fill(`Cut this out\n${script}`);
    await keyboard.press('Enter');
    await answers(2);
    await page.locator('.media-head').getByText('Properties').click();
    // Two seconds are cut out of the first clip, which leaves 0-1.5 and 1.5-3.5, and the next clip
    // moves from 5 to 3.
    await expect.poll(() => hands.lane('v')).toMatch(/^0-1.5 1.5-3.5 3-5.8 /);
    const told = JSON.stringify(service.requests);
    expect(told).toContain('Read timeline.json again');
    // Both numbers come from what the model was sent. There the JSON lies inside JSON, so \W+
    // skips the quotes with their backslashes.
    const from = [
      /clip 1, the file a.mp4, its seconds ([\d.]+)/.exec(told)?.[1],
      /range\W+ \{.{0,20}from\W+ ([\d.]+)/.exec(told)?.[1],
    ];
    const beginning = told.match(/<\/workspace>.{400}/g)?.at(-1);
    expect(from.map(Number), beginning).toEqual([
      expect.closeTo(range.from, 1),
      expect.closeTo(range.from, 1),
    ]);
    const shorter = await everything();
    // One press takes back the whole job of the agent, as it does an action by hand.
    await hands.button('undo').click();
    expect(await everything()).toBe(finished);
    await hands.button('redo').click();

    // Three files, each in two pieces, make six clips. Both files must hold them before the
    // reload, which reads the timeline back.
    await expect.poll(() => ['montage', 'timeline'].map((name) => stored(name).clips.length)).toEqual([6, 6]);
    await workspace.reload();
    await col.locator('.media-head-btn').click();
    await expect.poll(everything).toBe(shorter);
    // The pattern wants at least two characters before the ending, so a.mp4, b.mp4 and c.mp4 in
    // the same folder do not count, and neither do names that begin with a dot.
    const videos = () => readdirSync(at(`${LIBRARY}/Видео`)).filter((name) => /^[^.].+\.mp4$/.test(name));
    await hands.button('build').click();
    await expect.poll(videos, { timeout: 240_000 }).toHaveLength(1);
    const snapshot: TimelineSnapshot = stored('timeline');
    expect(snapshot.clips.map(({ start }) => start)).toEqual(
      (await hands.spans('v')).map(([start]) => expect.closeTo(start)),
    );
    expectFilm(at(`${LIBRARY}/Видео/${videos()[0]}`), snapshot);
    expect(errors).toEqual([]);
  },
);
