/*
 * Checks that a copied temporary file counts as readable for the chat it was copied for, under
 * either agent, and for no other chat.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { removeShown, showTemporary } from '../../core/shown-temp.ts';
import { outsideReadable } from './claude-cage.ts';
import { turnBelt } from './turn-belt.ts';

test("what one chat's commands left in /tmp is open to no other chat, whatever its access", () => {
  const tmp = tempFolder();
  mkdirSync(join(tmp, 'sub'));
  writeFileSync(join(tmp, 'sub/out.txt'), 'log');
  const copy = showTemporary('one', tmp, '/tmp/sub/out.txt') ?? '';
  // Registered before the expectations, so the copy goes even when one of them fails.
  onTestFinished(() => removeShown('one'));
  // Chats vary slowest: the first two answers are chat one's, for claude and then codex.
  expect(
    ['one', 'two', ''].flatMap((chat) => ['claude', 'codex'].map((agent) => turnBelt(agent, chat)(copy))),
  ).toEqual([true, true, false, false, false, false]);
  expect(outsideReadable(copy)).toBe(false);
  // The path by which the commands know it may be the person's own file.
  expect(turnBelt('claude', 'one')('/tmp/sub/out.txt')).toBe(false);
});
