// Pictures as people have them, from the person's disk to what Claude and Codex are shown.
import { copyFileSync, readFileSync, statSync, truncateSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { beforeAll, expect, test, vi } from 'vitest';
import { t } from '../src/main/core/i18n.ts';
import { namesIn } from '../src/main/core/look-up.ts';
import { relayImageBlocks } from '../src/main/services/claude/launch/claude-images.ts';
import { imageInputs } from '../src/main/services/codex/turn/codex-images.ts';
import { attachmentsFromPaths } from '../src/main/services/files/attachments.ts';
import { giveToChat, pictureFileNote, removeUploads } from '../src/main/services/files/chat-uploads.ts';
import { fillDisk } from '../src/main/services/files/testing/full-disk.ts';
import { pictureForModel } from '../src/main/services/media/media-picture.ts';
import type { AttachmentRecord } from '../src/shared/channels/files.ts';
import { framesOf, makeMedia } from './clips.ts';
import { tempFolder } from './temp-folder.ts';

/**
 * Puts pictures made by ffmpeg through attachmentsFromPaths and checks the records, the files
 * behind them and what each agent's converter makes of those. The sources are made once and
 * shared, and so is the uploads folder under data. A test that looks into that folder therefore
 * filters by name or compares with an earlier listing.
 */
const folder = tempFolder();
const at = (name: string) => join(folder, name);
const attach = async (name: string): Promise<AttachmentRecord | undefined> =>
  (await attachmentsFromPaths([at(name)], {} as never, true, pictureForModel, async () => {}))[0];

/** The mark of a camera that was held upright. */
function turn(photo: string, target: string): void {
  // A JPEG opens with a two-byte start marker. The mark goes right behind it as a segment of its
  // own, and the picture data stays as it was.
  const jpeg = readFileSync(photo);
  const mark = Buffer.from(
    'ffe100224578696600004d4d002a000000080001011200030000000100060000000000000',
    'hex',
  );
  writeFileSync(target, Buffer.concat([jpeg.subarray(0, 2), mark, jpeg.subarray(2)]));
}

beforeAll(() => {
  // Has to come before the first attach, because the tests look for the results in data/uploads.
  vi.stubEnv('VARNOLT_USER_DATA', at('data'));
  // Random brightness hardly compresses, and 3600 × 2700 pixels at the best quality give a big
  // file, so the size limit checked below is put to a real test.
  const noise = "nullsrc=s=3600x2700,geq=lum='random(1)*255':cb=128:cr=128";
  makeMedia(at('phone.jpg'), { picture: noise, more: ['-q:v', '1'] });
  // WebP bytes under a .jpg name. The table expects a .png from it, so the content has to decide
  // and not the ending.
  copyFileSync(makeMedia(at('real.webp'), { picture: 'color=red:s=200x100' }), at('renamed.jpg'));
  makeMedia(at('screen.png'), { picture: 'testsrc2=s=640x360' });
  makeMedia(at('anim.gif'), { picture: 'testsrc2=s=64x36' });
  turn(makeMedia(at('lying.jpg'), { picture: 'color=red:s=2400x1600' }), at('upright.jpg'));
  writeFileSync(at('text.png'), 'I am no picture at all');
});

// The longer side is brought down to 2048: 3600 × 2700 times 2048/3600 gives 2048 × 1536. The
// upright photo is stored as 2400 × 1600 and counts as 1600 × 2400, which gives 1365 × 2048.
// Smaller pictures keep their size.
test.each([
  ['phone.jpg', '.jpg', 2048, 1536],
  ['renamed.jpg', '.png', 200, 100],
  ['upright.jpg', '.jpg', 1365, 2048],
  ['screen.png', '.png', 640, 360],
])('%s reaches both agents as a %s of %i × %i', async (name, ending, width, height) => {
  const record = await attach(name);
  expect(record).toMatchObject({ name, kind: 'image', path: expect.stringMatching(`${ending}$`) });
  const path = record && 'path' in record ? record.path : '';
  expect(statSync(path).size).toBeLessThan(3_500_000);
  expect(framesOf(path)[0]).toMatchObject({ width, height });
  expect(relayImageBlocks([path], 0, () => true)).toMatchObject({ blocks: [{ type: 'image' }] });
  expect(imageInputs([path])).toHaveLength(1);
});

test("what is made smaller for the agents lies in its chat's folder in its full size, too", async () => {
  const [photo, screen] = await Promise.all(['phone.jpg', 'screen.png'].map(attach));
  const noteOf = (record?: AttachmentRecord) =>
    pictureFileNote('photo', giveToChat(record && 'path' in record ? record.path : '', 'claude', 'c1'));
  // The path of the full-size file is the last word of the note's last line. Without such a line
  // whole is empty and the folder check fails.
  const [, whole = ''] = /\n.* (\S+)$/.exec(noteOf(photo)) ?? [];
  expect(dirname(whole)).toBe(at('data/uploads/claude/c1'));
  expect(readFileSync(whole).equals(readFileSync(at('phone.jpg')))).toBe(true);
  // At 640 × 360 nothing was made smaller, so there is no second file to tell of and the note has
  // one line.
  expect(noteOf(screen)).not.toContain('\n');
});

test('a huge photo takes no room from the next, and goes for good with a chat whose model never opened it', async () => {
  const small = readFileSync(at('screen.png'));
  writeFileSync(at('huge.png'), small);
  // Lengthens the file with zero bytes, so that it and screen.png together come to exactly 200
  // MiB. The fitting function below hands back small, so nobody has to decode it.
  truncateSync(at('huge.png'), 200 * 1024 * 1024 - small.length);
  const photos = ['huge.png', 'screen.png'].map(at);
  const records = await attachmentsFromPaths(
    photos,
    {} as never,
    true,
    async () => small,
    async () => {},
  );
  expect(records.map(({ kind }) => kind)).toEqual(['image', 'image']);
  const paths = records.map((record) => ('path' in record && record.path) || '');
  const left = () => namesIn(at('data/uploads')).filter((name) => /huge/.test(name));
  expect(left()).toHaveLength(2);
  // The chat was never given these files, and paths holds one path for the huge photo. Its other
  // file has to be found from that one.
  removeUploads('openai', 'c2', paths);
  expect(left()).toEqual([]);
});

test('many photos are made small side by side, and keep their order', async () => {
  const photos = ['upright.jpg', 'phone.jpg', 'lying.jpg'];
  let begun = 0;
  let allBegan = () => {};
  // The executor runs at once, so allBegan is the real resolve before fit is first called.
  const together = new Promise<void>((resolve) => {
    allBegan = resolve;
  });
  const fit = async () => {
    begun += 1;
    if (begun === photos.length) allBegan();
    // Each call waits here until the third has begun. If the photos were taken one after another,
    // the first would wait for ever and the test would time out.
    await together;
    return undefined;
  };
  const records = await attachmentsFromPaths(photos.map(at), {} as never, true, fit, async () => {});
  expect(records.map(({ name }) => name)).toEqual(photos);
});

test('a moving picture stays whole, and a text named like a picture is refused by its name', async () => {
  const moving = await attach('anim.gif');
  expect(readFileSync((moving as { path: string }).path)).toEqual(readFileSync(at('anim.gif')));
  expect(await attach('text.png')).toMatchObject({
    name: 'text.png',
    kind: 'doc-error',
    error: t('main.doc.notPicture'),
  });
});

test('a photo for which the disk has no room is named with that reason, and no half of it stays', async () => {
  fillDisk(at('data/uploads'));
  // Listed after fillDisk, so that whatever it puts there counts in both listings.
  const before = namesIn(at('data/uploads'));
  expect(await attach('phone.jpg')).toMatchObject({ kind: 'doc-error', error: t('main.files.diskFull') });
  expect(namesIn(at('data/uploads'))).toEqual(before);
});
