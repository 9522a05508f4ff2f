/*
 * Runs shell lines through `leavesProjects` in a made-up home with one enabled project, `cart`,
 * and checks which would put something among the person's own files.
 */
import { mkdirSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { configurePlaces } from '../files/index.ts';
import { leavesProjects } from './outside-writes.ts';

// For `cp`, `mv` and `tee` only the last word counts, so `cp ~/Documents/letter.txt .` passes: its
// person's file is merely read.
test.each([
  ['cp july.html ~/Documents/board/tides.html', true],
  ['npm run build && cp -r dist "$HOME/My site/"', true],
  ['echo hello > ~/hello.txt', true],
  ['mv ~/cart/a.txt /media/stick', true],
  ['ls | tee ~/list.txt', true],
  ['cp ~/Documents/letter.txt .', false],
  ['cp a.txt ~/cart/b.txt', false],
  ['cp a.txt /tmp/b.txt 2>/dev/null', false],
  ['echo registry=x > ~/.npmrc', false],
  ['cat ~/Documents/letter.txt', false],
  ['npm test 2>&1 | tee test.log', false],
  ['cp a.txt b.txt', false],
])('`%s` would write to the person’s files outside the projects: %s', (line, leaves) => {
  // On some systems /home is a link.
  const home = join(tempFolder(), 'home');
  // The project is enabled under the link's name, so `~/cart/b.txt` counts as inside only because
  // both sides are compared as real paths.
  symlinkSync(tempFolder(), home);
  const root = join(home, 'cart');
  mkdirSync(root);
  vi.stubEnv('HOME', home);
  // As when the workspace is started from the desktop's menu.
  const started = vi.spyOn(process, 'cwd').mockReturnValue(home);
  configurePlaces({ getEnabledRoots: () => [root] });
  expect(leavesProjects(line)).toBe(leaves);
  configurePlaces({ getEnabledRoots: () => [] });
  started.mockRestore();
  vi.unstubAllEnvs();
});
