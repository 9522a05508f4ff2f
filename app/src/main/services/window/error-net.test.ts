/*
 * Exercises the global error net with a fake process, a clock the test moves and dialogs that wait
 * for an answer. An emitted error should set the crash hold, write a report and ask the person;
 * the answer then lifts the hold or starts a relaunch. The hold is state shared by the whole
 * module, so it is cleared after each test.
 */
import { EventEmitter } from 'node:events';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { crashHold, setCrashHold } from '../../core/crash-hold.ts';
import { installGlobalErrorNet } from './error-net.ts';

let folder: string;
beforeEach(() => {
  folder = tempFolder();
});
afterEach(() => {
  setCrashHold(false);
});

/** A net whose dialogs wait for the test's answer, on a clock of the test. */
function net() {
  const answers: ((restart?: boolean) => void)[] = [];
  const seen: string[] = [];
  const proc = Object.assign(new EventEmitter(), { stdout: new EventEmitter() });
  // The start lies far from zero, the initial time of the last question, so the first crash is
  // outside the cooldown.
  let time = Date.UTC(2026, 0, 1);
  installGlobalErrorNet({
    proc,
    now: () => time,
    reportDir: () => folder,
    logger: (line) => seen.push(line),
    onCrash: () => seen.push('cut'),
    relaunch: () => seen.push('relaunch'),
    showDialog: () => new Promise((resolve) => answers.push(resolve)),
  });
  const crash = (error: unknown = new Error('boom')) => proc.emit('uncaughtException', error);
  return { proc, answers, seen, crash, pass: (ms: number) => (time += ms) };
}
/**
 * An immediate runs after the pending promise callbacks, so the answer has taken effect by then.
 */
const settled = () => new Promise((resolve) => setImmediate(resolve));

test('an error holds new work until the person answers; a burst asks once', async () => {
  const { crash, answers, pass, seen } = net();
  crash();
  pass(3_000);
  // This crash meets an open question and returns early, leaving the hold on.
  crash();
  expect([crashHold(), answers.length]).toEqual([true, 1]);
  answers[0]?.(false);
  await settled();
  expect(crashHold()).toBe(false);
  // Six seconds after the first question the 10-second cooldown still runs, so the hold is lifted
  // without asking; ten more make sixteen, and the next crash asks again.
  pass(3_000);
  crash();
  expect([crashHold(), answers.length]).toEqual([false, 1]);
  pass(10_000);
  crash();
  expect([crashHold(), answers.length]).toEqual([true, 2]);
  answers[1]?.(false);
  await settled();
  // The clock goes back an hour. The distance is compared without its sign, so 3,600 seconds count
  // as past the cooldown.
  pass(-3_600_000);
  crash();
  expect([crashHold(), answers.length]).toEqual([true, 3]);
  answers[2]?.(true);
  await settled();
  expect([crashHold(), seen.at(-1)]).toEqual([true, 'relaunch']);
});

test('errors that go on bring no second question, and none lifts the hold of a restart', async () => {
  const { crash, answers, pass } = net();
  crash();
  pass(60_000);
  crash();
  expect([crashHold(), answers.length]).toEqual([true, 1]);
  answers[0]?.(true);
  await settled();
  // After a restart was chosen the question stays marked as open, so neither an immediate crash
  // nor one a minute later asks or lifts the hold.
  for (const ms of [0, 60_000]) {
    pass(ms);
    crash();
    expect([crashHold(), answers.length]).toEqual([true, 1]);
  }
});

test('the report is masked, and only the newest twenty stay', () => {
  // Days 10 to 34 give 25 old reports. The new one makes 26, of which 20 stay, and notes.txt,
  // which isn't a report, brings the folder to 21.
  for (let day = 10; day < 35; day += 1) writeFileSync(join(folder, `crash-1999-${day}.txt`), '');
  writeFileSync(join(folder, 'notes.txt'), '');
  net().crash(new Error(`key ghp_${'a1'.repeat(18)}`));
  const names = readdirSync(folder).sort();
  expect(names).toHaveLength(21);
  // 'notes.txt' sorts after the 'crash-' names, so the last but one is the newest report.
  const report = readFileSync(join(folder, names.at(-2) as string), 'utf8');
  expect(report).toMatch(/^\d{4}-.*Z\n\[uncaughtException\] Error: key /);
  expect(report).not.toContain('a1a1a1');
});

test('a dialog that cannot be opened does not leave the hold on', () => {
  const proc = new EventEmitter();
  const showDialog = () => {
    throw new Error('no screen');
  };
  // Passing onCrash is what turns the hold on here; without it or a report folder the net wouldn't
  // set it.
  installGlobalErrorNet({ proc, showDialog, onCrash: () => undefined, logger: () => undefined });
  proc.emit('uncaughtException', new Error('boom'));
  expect(crashHold()).toBe(false);
});

test('a restart that fails does not leave the hold on', async () => {
  const proc = new EventEmitter();
  const relaunch = () => {
    throw new Error('no program');
  };
  installGlobalErrorNet({
    proc,
    relaunch,
    showDialog: () => true,
    reportDir: () => '',
    logger: () => undefined,
  });
  proc.emit('uncaughtException', new Error('boom'));
  // Even a plain true is handled through a promise, so the relaunch hasn't been tried yet and the
  // hold is still on.
  expect(crashHold()).toBe(true);
  await settled();
  expect(crashHold()).toBe(false);
});

test('a rejection is only logged; a closed launcher pipe is nothing at all', () => {
  const { proc, seen, answers } = net();
  proc.emit('unhandledRejection', 'offline');
  proc.stdout.emit('error', Object.assign(new Error('gone'), { code: 'EPIPE' }));
  expect([seen, answers.length, crashHold()]).toEqual([['[unhandledRejection] offline'], 0, false]);
  // A stream error with another code than EPIPE is treated like an uncaught exception.
  proc.stdout.emit('error', new Error('disk'));
  expect(crashHold()).toBe(true);
});
