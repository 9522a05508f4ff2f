// Songs, speech and effects are made, edited and exported in the real window, against the providers' double.
import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { AGENTS, agentAtWork } from './agents-at-work.ts';
import { makeMedia, soundOf } from './clips.ts';
import { SONG_SECONDS } from './doubles/media-outputs.ts';
import { DOUBLE_KEY, startMediaService } from './doubles/media-service.ts';
import { toolScript } from './doubles/tool-script.ts';
import { tempFolder } from './temp-folder.ts';
import { openSettings } from './workspace.ts';

/**
 * The bracketed headings matter later: the selection line names the part that a dragged range
 * falls into, "verse 1" for 0:04–0:09 and "chorus" for 0:11–0:15.
 */
const LYRICS =
  '[Verse 1]\nClay is warm between my hands\nRound and round the wheel\n\n[Chorus]\nShape the morning, shape the light\nFire makes it real';
/**
 * Each key becomes a job file's name and each value its JSON content. The pair is chosen for
 * contrast: the three-second effect runs unasked, while the song has to wait for a press because
 * it costs $0.80.
 */
const JOBS = {
  'kiln-fire': { kind: 'sfx', title: 'Kiln', prompt: 'Wood fire in a brick kiln', duration: 3 },
  'fair-jingle': {
    kind: 'song',
    model: 'eleven-music',
    cheaper: 'minimax-2.6',
    why: 'Keeps the length',
    title: 'Fair jingle',
    voice: 'none',
    style: 'ukulele',
    length: 15,
  },
};

test.runIf(AGENTS.includes('claude'))(
  'a song is made at its price, gets new words behind a closed studio, and a recorded voice speaks',
  async () => {
    // The double has to run before the workspace starts, because its `env` goes into the launch.
    // Its closing is registered at once, so that it also happens when a later step throws.
    const media = await startMediaService();
    onTestFinished(() => media.close());
    // The browser gets this 523 Hz tone in place of a microphone. Finding the same pitch in the
    // uploaded sample near the end proves that the recording really travelled the whole way.
    const heard = makeMedia(join(tempFolder(), 'microphone.wav'), { sound: 'sine=523', seconds: 10 });
    const { workspace, service, setMode, tool, at, data } = await agentAtWork(
      'claude',
      { 'README.md': '# Pottery\n' },
      { ...media.env, VARNOLT_OWNER: '1' },
      ['--use-fake-device-for-media-stream', `--use-file-for-fake-audio-capture=${heard}`],
    );
    media.pointAt(data);
    const { page } = workspace;
    // Page errors and `[i18n]` console lines gather here without stopping anything. The last line
    // of the test compares the list with an empty one, so a failure there may stem from a much
    // earlier step.
    const errors: string[] = [];
    page.on('pageerror', (error) => errors.push(error.message));
    page.on('console', (line) => line.text().includes('[i18n]') && errors.push(line.text()));
    await setMode('auto');
    // `exact` counts for string names alone; a regular expression matches by its own anchors.
    // `where` lets the same helpers drive the separate window later.
    const press = (name: string | RegExp, where: Page = page) =>
      where.locator('.plan-window').getByRole('button', { name, exact: true }).click();
    const choose = (name: string, where: Page = page) =>
      where.locator('.media-menu .menu-row', { hasText: name }).first().click();
    // The opened list is looked up in the whole window, not inside the board, so picking takes two
    // steps: open the field's select, then choose the row by its text.
    const pick = async (field: string, name: string, where: Page = page) => {
      await where.locator('.snd-board .prop', { hasText: field }).locator('.select').click();
      await choose(name, where);
    };
    const shows = (selector: string, hasText: string | RegExp) =>
      page.locator(selector, { hasText }).waitFor();
    const library = at('Студия/Медиатека проекта/Медиа/Звук');
    // The folder is read anew at each call, so the result can be polled while files are still
    // being written.
    const filesOf = (pattern: RegExp) => readdirSync(library).filter((name) => pattern.test(name));
    const chatField = page.locator('.composer-row:not(.composer-ghost) .input');
    // `nth` is the total of finished answers that the column must show, not an increase, so
    // successive calls have to count on: 1, then 2.
    const say = async (text: string, nth: number) => {
      await chatField.fill(text);
      await chatField.press('Enter');
      await expect
        .poll(() => page.locator('.agent-col .answer-foot').count(), { timeout: 240_000 })
        .toBe(nth);
    };

    await page.locator('.media-head-btn').click();
    await page.locator('.sections [data-section="sound"]').click();
    await shows('.snd-list', 'add a WaveSpeed key');
    // A key that is pasted meanwhile counts at once.
    await shows('.snd-go:disabled', /Create.*\$0\.15/);
    await openSettings(page, 'connections');
    await page.locator('[data-conn="wavespeed"] input').focus();
    // The key arrives as one piece of input, as a paste would, without separate key presses.
    await page.keyboard.insertText(DOUBLE_KEY);
    await page.keyboard.press('Enter');
    await shows('.snd-go:enabled', /Create.*\$0\.15/);
    await shows('.snd-list', 'Songs will be here');
    await page.locator('.settings-tabs [data-tab="connections"]').press('Escape');
    await workspace.shot('sound-empty');
    await pick('Genre', 'Acoustic');
    await press('Duet');
    await page.locator('[data-focus="lyrics"]').fill(LYRICS);
    // The press that ends the typing still meets what it aimed at.
    await press('Ballad');
    expect(await page.locator('[data-block="style"] textarea').inputValue()).toBe('Ballad');
    await page.locator('.snd-lyrics .snd-mark').first().click();
    await pick('Songs at once', '3');
    // Three songs at $0.15 each make the $0.45 on the button. The press opens a request for
    // consent, and the empty `submits` below shows that nothing has been ordered by then.
    await press('Create 3 songs · ≈ $0.45');
    await shows('.job.asks', '$0.45');
    await workspace.shot('sound-price');
    expect(media.submits).toEqual([]);
    // The hold is set before the order goes out, so the job stays in its running state until the
    // picture is taken. `reached` resolves once a poll has come in.
    const singing = media.hold('poll');
    // The second click of the pair must not order again: three submits are expected below, not
    // six.
    await page.locator('.job .primary').dblclick();
    await singing.reached;
    await workspace.shot('sound-running');
    singing.release();
    await shows('.snd-strip', 'Verse 1 · he');
    expect(media.submits).toHaveLength(3);
    // The chosen genre "Acoustic" reaches the provider as "Unplugged", followed by the typed style
    // and then the singer of the first verse. The `s` flag lets the pattern run across line
    // breaks.
    expect(media.bill[0]?.body.prompt).toMatch(/Unplugged.*Ballad.*Verse 1 — the man/s);
    await press(/^Variant 3/);
    await page.locator('.snd-row[aria-current="true"] [aria-label="Pause"]').waitFor();
    // The variant already plays after it was chosen, as its "Pause" label shows, so this click
    // stops it. The next start then passes through the wrapped `play` below.
    await page.locator('.snd-controls .snd-play').click();

    // Wrapping `play` keeps the sounding element in `window.player`, from which the later checks
    // read `paused`, `currentTime` and `played`. The variable exists only after the next start,
    // and the original method still runs on the same element.
    await page.evaluate(() => {
      const { play } = HTMLMediaElement.prototype;
      HTMLMediaElement.prototype.play = function () {
        Object.assign(window, { player: this });
        return play.call(this);
      };
    });
    // Seconds become pixels as a share of the wave's width. The button is released 60 pixels above
    // the wave, so a selection has to go on when the pointer leaves it. Scrolling comes first,
    // because raw mouse moves do not bring anything into view.
    const drag = async (from: number, to: number, where: Page = page) => {
      await where.locator('.snd-controls').scrollIntoViewIfNeeded();
      const { x = 0, y = 0, width = 0 } = (await where.locator('.snd-wave').boundingBox()) ?? {};
      await where.mouse.move(x + (width * from) / SONG_SECONDS, y + 20);
      await where.mouse.down();
      await where.mouse.move(x + (width * to) / SONG_SECONDS, y - 60, { steps: 4 });
      await where.mouse.up();
    };
    // A selection plays to its end, and the playhead goes back to its start.
    await drag(5, 6);
    await page.locator('.snd-controls .snd-play').click();
    await expect.poll(() => page.evaluate('player.paused')).toBe(true);
    expect(await page.evaluate('player.currentTime')).toBeCloseTo(5, 1);
    // The end of the last played range lies past 5.9, which shows that the sound ran up to the
    // selection's end at 6 and was not merely stopped early. The playhead alone, back at 5, could
    // not tell.
    expect(await page.evaluate('player.played.end(player.played.length - 1)')).toBeGreaterThan(5.9);
    // Dragging from right to left must give the same range as the other way: 9 to 4 is shown as
    // 0:04–0:09.
    await drag(9, 4);
    await shows('.snd-status', 'Selected 0:04–0:09 · verse 1');
    await press('Replace the words');
    // Nothing is clicked before typing, so the press above has to put the cursor into the field
    // for the new words itself.
    await page.keyboard.type('Glaze is drying in the sun');
    await workspace.shot('sound-edit');
    const editing = media.hold('poll');
    await press('Do it');
    await editing.reached;
    // Looping keeps the song from ending by itself, so the pause seen after the window closes can
    // come only from the closing.
    await page.evaluate('player.loop = true');
    await drag(1, 1);
    await page.locator('.snd-controls .snd-play').click();
    expect(await page.evaluate('player.paused')).toBe(false);
    await page.locator('.plan-window .win-dots > *').first().click();
    expect(await page.evaluate('player.paused')).toBe(true);
    // The held edit is let go while the window is closed, so it has to finish and save its file
    // without it.
    editing.release();
    // Both halves are polled together: the edited song has arrived as a WAV file, and no `.part-`
    // file is left beside it.
    await expect.poll(() => [filesOf(/\.wav$/).length, filesOf(/^\.part-/)]).toEqual([1, []]);
    const [old, fresh] = [/\.mp3$/, /\.wav$/].map((type) => soundOf(join(library, filesOf(type)[0] ?? '')));
    expect(fresh?.seconds).toBeCloseTo(old?.seconds ?? 0, 1);
    // The double sings the old song at 330 Hz and the new words at 660.
    const isNewAt = (from: number) =>
      Number(fresh?.level(660, from, from + 0.5)) > Number(fresh?.level(330, from, from + 0.5));
    // The replaced range is 4 to 9. The half seconds from 4.5 and 8.2 lie inside it and sound at
    // the new pitch; those from 9.3 and 19 lie outside and keep the old one.
    expect([4.5, 8.2, 9.3, 19].map(isNewAt)).toEqual([true, true, false, false]);

    await page.locator('.media-head-btn').click();
    await shows('.snd-row[aria-current="true"]', 'Passage replaced · 0:20 · Mureka');
    await page.locator('.media-export').click();
    // The summary is read before the export starts, so that its promise of MP3 and 0:20 can be
    // held against what ffprobe finds in the written file.
    const promised = await page.locator('.export-summary').textContent();
    await workspace.shot('sound-export');
    await page.locator('.export-foot .primary').click();
    await page.locator('.media-export.is-done').waitFor();
    const exported = at('Студия/Claude/Экспорт');
    const asked = ['-v', 'error', '-show_entries', 'stream=codec_name:format=duration', '-of', 'csv=p=0'];
    expect(promised).toMatch(/MP3.* · 0:20/);
    expect(
      execFileSync('ffprobe', [...asked, join(exported, readdirSync(exported)[0] ?? '')], {
        encoding: 'utf8',
      }),
    ).toMatch(/^mp3\s+20\.\d+\s*$/);
    await page.keyboard.press('Escape');

    await press('My voice');
    await page.locator('.snd-record').click();
    // Waiting for at least four seconds guarantees sound at second 2, where the sample's pitch is
    // measured later.
    await shows('.snd-own-line', /Recording · 0:0[4-9]/);
    await workspace.shot('sound-recording');
    await press('Stop recording');
    await shows('.snd-own', /Sample · 0:\d\d/);
    await page.locator('[data-block="text"] textarea').fill('Come to our fair on Saturday.');
    // A held key pays once.
    await page.getByRole('button', { name: 'Speak the text · ≈ $0.01' }).focus();
    // A repeated `down` without an `up` between counts as a held key's automatic repeat.
    for (const act of ['down', 'down', 'down', 'up'] as const) await page.keyboard[act]('Enter');
    await shows('.snd-row[aria-current="true"]', 'My voice');
    // Five orders in all: three songs, one replaced passage and this one speech.
    expect(media.submits).toHaveLength(5);
    const sample = join(tempFolder(), 'sample.wav');
    writeFileSync(sample, media.fileAt(String(media.bill.at(-1)?.body.audio)) ?? '');
    expect(soundOf(sample).level(523, 2, 2.1)).toBeGreaterThan(0.03);
    await page.locator('.snd-bars').first().waitFor();
    await workspace.shot('sound-speech');

    // The cheap job runs by itself, the dear one only after Do.
    const folders = ['Медиа', 'Медиа/Звук', 'Медиа/Звук/Задания'].map((name) => at(`Студия/Claude/${name}`));
    const jobFile = (name: string) => `${folders[2]}/${name}.json`;
    // Parents come before children in `folders`, and the folders before the job files, since the
    // calls are carried out in this order.
    const calls = [
      ...folders.map((path) => tool('file_mkdir', { path })),
      ...Object.entries(JOBS).map(([name, job]) =>
        tool('file_create', { path: jobFile(name), content: JSON.stringify(job) }),
      ),
    ];
    await say(
      `Sounds for the fair, please\n${toolScript(...calls.flatMap((call) => [call, { ...call, thenSay: 'See kiln-fire.json and fair-jingle.json.' }]))}`,
      1,
    );
    await shows('.job.asks', /Keeps the length.*\$0\.80/);
    await shows('.snd-main .pick', 'Effects · 1');
    // The bill is checked while the song still asks and the effect is already done, so consent for
    // one job is not taken from the other's running.
    expect(media.bill.map(({ model }) => model)).not.toContain('elevenlabs/music');
    await workspace.shot('sound-job');
    await page.locator('.job .primary').click();
    // The five songs are three variants, the one with the replaced passage and the jingle.
    await shows('.snd-main .pick', 'Songs · 5');
    expect(Object.keys(JOBS).map((name) => JSON.parse(readFileSync(jobFile(name), 'utf8')).status)).toEqual([
      'done',
      'done',
    ]);
    await say('Thank you', 2);
    // The agent learns the outcome of its jobs with the person's next message, including what was
    // paid.
    expect(JSON.stringify(service.requests.at(-1))).toMatch(
      /kiln-fire\.json — done.*fair-jingle\.json — done: .*paid \$0\.8/,
    );

    await page.evaluate(() => {
      localStorage.setItem('look:theme', 'light');
      localStorage.setItem('look:zoom', '1.25');
    });
    await workspace.reload();
    await page.locator('.chat-row').first().click();
    await page.locator('.media-head-btn').click();
    // The wait for the new window begins together with the click; started afterwards, it could
    // miss the event.
    const [separate] = await Promise.all([
      page.context().waitForEvent('page'),
      page.locator('.plan-detach').click(),
    ]);
    await press('Effects', separate);
    await press('rain', separate);
    await pick('Mood', 'Calm', separate);
    await press(/^Songs · /, separate);
    await separate.locator('.snd-row', { hasText: 'Duet' }).first().click();
    await separate.locator('.snd-strip .snd-mark').first().waitFor();
    // The same conversion from seconds to pixels has to hold at a zoom of 1.25, which was stored
    // before the reload.
    await drag(11, 15, separate);
    await separate.locator('.snd-status', { hasText: '0:11–0:15 · chorus' }).waitFor();
    await press('Split vocals and music', separate);
    await separate.screenshot({ path: '.shots/sound-light.png' });
    await press('Do it', separate);
    // Index 1 is the second row of this name, so both halves of the split must have arrived.
    await separate.locator('.snd-row', { hasText: 'Separated track' }).nth(1).waitFor();
    expect(errors).toEqual([]);
  },
);
