// The films of the studio's intro cards.
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { MEDIA_FOLDERS } from '../../src/shared/media/names.ts';
import { ffmpeg, makeMedia } from '../clips.ts';
import { SAMPLE_HOUSE } from '../doubles/sample-house.ts';
import { houseSheet } from '../house-sheet.ts';
import { timelineHands } from '../timeline-hands.ts';
import { drawStillLife, FAIR_PLAN } from './pottery.ts';
import { film } from './stage.ts';

// The plan is written straight into the studio's folder, as if the agent had made it, and the film
// begins when its tile appears.
film('intro/docs', async ({ page, at, camera, talk, openStudio, tell }) => {
  await talk(
    'Plan our stall at the spring fair',
    'The plan is in the studio: what to do before Saturday, and what to bring.',
  );
  writeFileSync(join(await openStudio('docs'), `${tell('Spring fair')}.md`), tell(FAIR_PLAN));
  await at('.doc-tile').waitFor();
  await camera.hold(1.2);
  await camera.click(at('.doc-tile'), 1.5, at('.studio-md'));
  // These texts must stay the same as in `FAIR_PLAN`, where both tasks are still open.
  for (const item of ['Fire the last vases', 'Print the price tags'])
    await camera.click(at('.studio-md .md-task', item).locator('.md-task-box'), 0.6);
  await camera.click(at('.studio-add input'), 0.2);
  await camera.type('Pack the wheel');
  await page.keyboard.press('Enter');
  await camera.hold(1);
  await camera.click(at('.studio-edit-btn'), 1.4);
  // The last still is long for a reason outside this film: `onboarding/varnolt` cuts two seconds
  // starting 2.5 before the end. With 2.6 seconds here, that piece shows the finished view and no
  // pointer on its way.
  await camera.click(at('.studio-edit-btn'), 2.6);
});

film('intro/design', async ({ page, at, button, camera, talk, openStudio, label }) => {
  await talk(
    'We need a look for our site',
    'Start a design system from your brand colour, and I will make every page by it.',
  );
  await openStudio('design');
  await button('New system').waitFor();
  await camera.hold(0.8);
  await camera.click(button('New system'), 0.4);
  // Empties the name first, so that the typed word stands there alone.
  await at('.ds-new input').fill('');
  await camera.type('Glina');
  await camera.click(button('#f76b15'), 0.4);
  await camera.click(button('Create'), 1.8, at('.ds-row'));
  await camera.click(button('Check'), 1.2, at('.ds-check'));
  await camera.click(
    at('.ds-row[data-name="brand"]').getByRole('button', { name: label('From a colour', true) }),
    0.8,
  );
  // Typed directly and not with `camera.type`: the colour isn't text to translate, and it appears
  // in one still.
  await page.keyboard.type('#12a594');
  await page.keyboard.press('Enter');
  await camera.hold(1.6);
  // Scrolls between two stills, so the film jumps to the row. Centring keeps its neighbours in
  // view.
  await at('.ds-row[data-name="accent"]').evaluate((row) => row.scrollIntoView({ block: 'center' }));
  await camera.hold(1.6);
  await at('.ds-row[data-name="brand"]').evaluate((row) => row.scrollIntoView({ block: 'center' }));
  await camera.hold(2.6);
});

// The house is written as a file, opened and fitted to the window before the first still, so the
// film starts with the whole plan.
film('intro/arch', async ({ page, at, camera, talk, openStudio, tell, label }) => {
  await talk(
    'Draw a house with a workshop',
    'Here are two floors by the orchard. Move any wall, and the estimate follows.',
  );
  const path = join(await openStudio('arch'), 'orchard.arch.json');
  // Translated as one JSON text, so a translation must not break the quoting.
  writeFileSync(path, tell(JSON.stringify(SAMPLE_HOUSE)));
  const house = houseSheet(page, path);
  const tab = (name: string) => house.sheet.getByRole('tab', { name: label(name, true) });
  await at('.doc-tile').click();
  await at('.studio-wide-btn').click();
  await house.sheet.getByRole('button', { name: label('Whole house', true) }).click();
  await camera.hold(1.6);
  // `onPlan` turns a place on the plan into a point in the window, so the click doesn't depend on
  // the scale of the drawing.
  await camera.click(await house.onPlan([7000, 9000]), 1.4);
  await camera.click(tab('Elevations'), 1.8);
  await camera.click(tab('Estimate'), 1.8);
  // Not a `camera.click`, which would take its still at once. The model has to be drawn before it
  // is shown.
  await camera.glide(tab('3D'));
  await tab('3D').click();
  await house.drawn();
  await camera.hold(1.4);
  // 140 pixels to the right in six steps of about 23, with a still after each one, so the model is
  // seen turning. The second wait for the drawing comes before the long last still.
  await camera.drag([560, 420], [700, 420], 0.2);
  await house.drawn();
  await camera.hold(2.6);
});

film('intro/photo', async ({ page, at, button, camera, media, talk, openStudio }) => {
  await talk(
    'We need a picture for the poster',
    'Describe it in the studio. You see the price before anything is made.',
  );
  // The pictures that the media double is to give out, laid in its folder before anything is
  // ordered. Scenes 0, 1 and 2 pair with 70, 150 and 240. 720 by 1280 has the same proportions as
  // the 432x768 in the name.
  for (const [scene, hue] of [70, 150, 240].entries())
    await drawStillLife(page, join(media.folder, `432x768-${hue}.jpg`), scene, 720, 1280);
  await openStudio('photo');
  // Puts the cursor in the field before the first still; the typing below relies on it.
  await at('.photo-start textarea').click();
  await camera.hold(0.8);
  await camera.type('A glazed vase with a branch, morning sun');
  await camera.click(at('button', 'Variants'), 0.4);
  await camera.click(at('.media-menu .menu-row', '3'), 0.8);
  // Holds back the answer to the poll before the order is made, so the run is filmed while still
  // at work. Without it the pictures could be there before the still is taken.
  const drawing = media.hold('poll');
  await camera.click(button('Create'), 1.5, at('.photo-run'));
  drawing.release();
  // Counted from zero: the third picture, as three variants were chosen.
  await page.locator('.photo-tile img').nth(2).waitFor();
  await camera.hold(1.2);
  for (const nth of [1, 2]) await camera.click(page.locator('.photo-tile').nth(nth), 1.4);
});

// Clips, music and montage are made first and the video section is opened last, so it finds
// everything in place.
film('intro/video', async ({ page, at, camera, project, talk, openStudio, tell }) => {
  await talk(
    'Let us cut a film for the fair',
    'Your three clips are on the timeline, with a title and music.',
  );
  const { studio, shared, media, video, sound, timeline } = MEDIA_FOLDERS;
  const library = join(project, studio, shared, media);
  // Opens the studio at its documents just to learn its folder, since the video section should not
  // be shown before its files exist.
  const own = join(await openStudio('docs'), media, video, timeline);
  for (const folder of [own, join(library, video)]) mkdirSync(folder, { recursive: true });
  const names = ['Green vase', 'Red vase', 'Blue vase'].map((name) => `${tell(name)}.mp4`);
  for (const [scene, name] of names.entries()) {
    // The same still.jpg is overwritten for each clip, which is fine because ffmpeg has finished
    // with it by then.
    const still = await drawStillLife(page, join(project, 'still.jpg'), scene);
    // A slow zoom towards the middle. 125 frames at the filter's usual 25 a second give 5 seconds,
    // the `to: 5` of each clip in the montage.
    ffmpeg(
      '-i',
      still,
      '-vf',
      "zoompan=z='1+on/400':x='(iw-iw/zoom)/2':y='(ih-ih/zoom)/2':d=125:s=640x360,format=yuv420p",
      '-preset',
      'ultrafast',
      join(library, video, name),
    );
  }
  makeMedia(join(library, sound, `${tell('Morning')}.wav`), {
    sound: 'sine=330,volume=5,tremolo=f=1.3:d=0.8',
    seconds: 14,
  });
  // Three clips of 5 seconds make 15. The title stands from 0.5 to 4, and 12 of the music's 14
  // seconds are used. The names must match the files written above.
  const montage = {
    ...{ ratio: '16:9', ratioSet: true, res: '720p' },
    clips: names.map((name) => ({ name, to: 5 })),
    texts: [{ text: tell('Spring fair'), at: 0.5, dur: 3.5, plate: true }],
    music: [{ name: `${tell('Morning')}.wav`, to: 12 }],
  };
  writeFileSync(join(own, 'montage.json'), JSON.stringify(montage));
  await at('[data-section="video"]').click();
  const hands = timelineHands(page);
  // Asks for the position at each call, so a point follows the timeline as the cuts change it.
  const on = async (lane: string, second: number) => {
    const { x, y } = await hands.point(lane, second);
    return [x, y] as const;
  };
  // Waits for the third thumbnail, with a long limit because the pictures are made from the clips.
  await page.locator('.thumb-pic img').nth(2).waitFor({ timeout: 90_000 });
  await camera.hold(1.2, 3000);
  await camera.click(await on('ruler', 2), 1.2);
  // The clips begin at 0, 5 and 10, so the pointer stops at 8, inside the second one. The click at
  // 9 then falls between that place and the clip's end at 10, and picks the piece to delete.
  await camera.drag(await on('ruler', 2), await on('ruler', 8), 0.8);
  await page.keyboard.press('s');
  await camera.hold(0.8);
  await camera.click(await on('v', 9), 0.8);
  await page.keyboard.press('Delete');
  await camera.hold(0.2);
  await camera.click(await on('ruler', 6), 0.6);
  await camera.drag(await on('v', 12), await on('v', 10), 1.2);
  await camera.click(await on('ruler', 2), 2.6);
});

film('intro/sound', async ({ page, at, button, camera, talk, openStudio, tell }) => {
  await talk(
    'Can we have a song for the fair?',
    'Yes. Choose a style and write the words; any line can be sung again later.',
  );
  await openStudio('sound');
  const lyrics = at('[data-focus="lyrics"]');
  await lyrics.waitFor();
  await camera.hold(1.2);
  await camera.click(button('Ballad'), 0.6);
  await camera.click(lyrics, 0.2);
  // The heading is put in off camera and one line is typed on film. The rest is inserted at once
  // to keep the film short, and goes through `tell` here because `insertText` doesn't translate.
  await lyrics.fill('[Verse 1]\n');
  await camera.type('Clay is warm between my hands');
  await page.keyboard.insertText(
    tell('\nRound and round the wheel\n\n[Chorus]\nShape the morning, shape the light\nFire makes it real'),
  );
  await camera.hold(0.8);
  // Either a question or the finished wave may come first, so the wait accepts both. The check on
  // the next line looks just once and doesn't wait, so it depends on this one.
  await camera.click(at('button', 'Create'), 1, at('.job.asks, .snd-wave'));
  if (await at('.job.asks').isVisible()) await camera.click(at('.job .primary'), 1.2, at('.snd-wave'));
  // Scrolled before the wave is measured, as its window coordinates would change afterwards.
  await at('.snd-controls').scrollIntoViewIfNeeded();
  await camera.hold(1);
  const { x = 0, y = 0, width = 0 } = (await at('.snd-wave').boundingBox()) ?? {};
  // Selects from 20 to 45 percent of the wave: with its left edge at 100 and a width of 1000, from
  // 300 to 550. The height stays 20 pixels below its top.
  await camera.drag([x + width * 0.2, y + 20], [x + width * 0.45, y + 20]);
  await camera.click(button('Replace the words'), 2.6);
});
