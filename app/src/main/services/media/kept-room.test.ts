/*
 * Runs the kept room on a disk of 200 MB that the test fills itself. Filling, writing and giving
 * up alternate, so the room has to pay for one picture and still leave something for the end.
 */
import { readFileSync, statfsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { canKillDisks } from '../../../../test/dead-disk.ts';
import { ownDisk } from '../../../../test/own-disk.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { giveUpRoom, keepRoom, writeKept } from './kept-room.ts';
import { MIB } from './media-net.ts';

test.runIf(canKillDisks())(
  'a paid picture on a full disk, and an end on one, leave room for what is unsaved at the next end',
  async () => {
    const folder = tempFolder();
    const disk = ownDisk(folder, '200M');
    onTestFinished(() => disk?.remove());
    vi.stubEnv('VARNOLT_USER_DATA', folder);
    onTestFinished(() => void vi.unstubAllEnvs());
    const free = () => statfsSync(folder).bavail * statfsSync(folder).bsize;
    const picture = Buffer.alloc(2 * MIB, 'p');

    await keepRoom();
    disk?.fill();
    expect(readFileSync(writeKept('picture.paid', picture)).equals(picture)).toBe(true);
    disk?.fill();
    giveUpRoom();
    // The picture took 2 MiB and 64 KiB out of the 32 MiB, so about 29.9 MiB come free here.
    expect(free()).toBeGreaterThan(29 * MIB);

    await keepRoom();
    disk?.fill();
    giveUpRoom();
    writeFileSync(join(folder, 'words'), picture);
  },
);
