// Kills the main process in the middle of its work, starts it again, and looks what was lost.
// The seed fixes each round's job and its moment as a share of that job; the machine's pace does the rest.
// In some rounds the disk fills up at that moment, and the kill comes soon after. There is room again before the next
// start or just behind it.
import { createHash } from 'node:crypto';
import { join, relative } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { namesIn } from '../../src/main/core/look-up.ts';
import { messageOf } from '../../src/shared/errors.ts';
import { PROJECTS, type ProjectName } from '../day/projects.ts';
import { agentJob } from './agent-job.ts';
import { brokenFiles, processesOf, strayFiles, survivors, unfinishedFiles } from './checks.ts';
import { dayJob } from './day-job.ts';
import type { Job, Round } from './job.ts';
import { paidJob } from './paid-job.ts';
import { plantLosses } from './planted.ts';
import { isSealBehind } from './seal-question.ts';
import { closeStudio, filmJob, furnishStudio, houseJob, montageJob, planJob } from './studio-jobs.ts';
import { createWorld, until, type World } from './world.ts';

const { KILLS = '20', KILLS_SEED = '1', KILLS_JOBS = '' } = process.env;
/** Then the person moves into a new home with another project. */
const KILLS_OF_A_WORLD = 15;

const JOBS: Record<string, (round: Round) => Job> = {
  claude: (round) => agentJob('claude', round),
  codex: (round) => agentJob('codex', round),
  keyed: (round) => agentJob('deepseek', round),
  'claude-day': (round) => dayJob('claude', round),
  'codex-day': (round) => dayJob('codex', round),
  'keyed-day': (round) => dayJob('deepseek', round),
  house: houseJob,
  montage: montageJob,
  film: filmJob,
  plan: planJob,
  paid: paidJob,
};
const AGENTS = ['claude', 'codex', 'keyed'];
const DAYS = AGENTS.map((agent) => `${agent}-day`);
/** An agent's job has many more moments than an edit by hand. */
const DECK = KILLS_JOBS
  ? KILLS_JOBS.split(',')
  : [...AGENTS, 'paid', 'house', ...DAYS, 'plan', 'paid', 'montage', 'film', ...DAYS];

const chance = (...what: unknown[]) =>
  createHash('sha256')
    .update([KILLS_SEED, ...what].join())
    .digest()
    .readUInt32BE() /
  2 ** 32;

function jobOf(kind: string, round: Round): Job {
  const make = JOBS[kind];
  if (!make) throw new Error(`No job ${kind}: there are ${Object.keys(JOBS).join(', ')}`);
  return make(round);
}

/** How long each job takes when nobody kills it, and how many steps it takes on the disk. */
const sizes = new Map<string, { ms: number; steps: number }>();
const SIZE_OF_A_STEP = { ms: 1500, steps: 40 };
/** Behind a write of the project or of a store the kill comes this soon. */
const AIMED_MS = 30;
const STORE_STEPS = 20;
/** How soon the kill comes on a full disk. Half of them also wait until the person was told what became of the work. */
const FULL_MS = 5000;
/** Paid orders have the most to lose there. */
const isFullIn = (number: number, kind: string) => chance(number, 'disk') < (kind === 'paid' ? 0.7 : 0.5);
type Way = 'command' | 'clock' | 'disk' | 'file' | 'store';
const spread: Record<string, number> = {};
const faults: string[] = [];

function count(what: string): void {
  spread[what] = (spread[what] ?? 0) + 1;
}

async function measure(world: World, kind: string): Promise<void> {
  const job = jobOf(kind, { world, mark: `whole-${kind}`, pick: 0.005, hangs: false });
  await job.prepare();
  await world.arm(0);
  const began = Date.now();
  await job.work();
  sizes.set(kind, { ms: Date.now() - began, steps: await world.arm(0) });
  console.log(`${kind}, not killed:`, sizes.get(kind));
  await closeStudio(world);
}

/** Answers how the kill came, or nothing when the job ended first. */
async function killIn(world: World, job: Job, way: Way, share: number, kind: string, disk: World['disk']) {
  const { project, data } = world;
  const { ms, steps } = sizes.get(kind) ?? SIZE_OF_A_STEP;
  const working = job.work().then(
    () => 'ended',
    (error) => pause(1000).then(() => (world.isAlive() && !disk ? Promise.reject(error) : 'dead')),
  );
  const isTestRunning = () => processesOf(world).some(({ line }) => /^\S*node \S*slow\.test/.test(line));
  const behind = async (count: number, place = '', later = 0) => {
    await world.arm(1 + Math.floor(share * count), place, later, disk?.toFill);
    await until(() => !world.isAlive() || world.isBlown());
  };
  const soon = Math.floor(share * 1e4) % AIMED_MS;
  const moments = {
    clock: () => pause(share * ms),
    command: () => until(isTestRunning).then(() => pause(share * 500)),
    disk: () => behind(steps),
    file: () => behind(job.writes, `^(${project}/|${data}/media-).*(?<!\\.tmp)$`, soon),
    store: () => behind(STORE_STEPS, `^${data}/(chats|outbox|task-memory|edit-backups)/`, soon),
  };
  // A file may be written by any step of the work, the first one as well.
  if (way !== 'file') await Promise.race([working, job.reached]);
  const moment = moments[way]();
  if ((await Promise.race([working, moment])) === 'ended' && world.isAlive()) await world.arm(0);
  const isInside = (await Promise.race([working, pause(0)])) !== 'ended' || !world.isAlive();
  if (disk) {
    disk.fill();
    const isTold = async () => job.isTold?.(await world.saying()) ?? true;
    const soon = (share * 100) % 1;
    await pause(soon * FULL_MS);
    await (soon < 0.5 ? isTold() : until(isTold));
  }
  await world.workspace.kill9();
  const [, step, path] = /^fuse blown (\S+) (.*)$/m.exec(world.workspace.output()) ?? [];
  return isInside && (path ? `after ${step} ${relative(world.folder, path)}` : way);
}

/** Answers whether the kill fell inside the work. One that didn't is checked as well, but not counted. */
async function playRound(world: World, number: number): Promise<boolean> {
  const kind = DECK[number % DECK.length] ?? '';
  const dice = chance(number, 'way');
  const hangs = dice < 0.1 && AGENTS.includes(kind);
  const round = { world, mark: `round-${number}-x`, pick: chance(number, 'pick'), hangs };
  const job = jobOf(kind, round);
  const hasStores = [...AGENTS, ...DAYS].includes(kind);
  const aimed = hasStores && (dice > 0.9 || job.writes === 0) ? 'store' : 'file';
  const way = hangs ? 'command' : dice < 0.3 ? 'clock' : dice < 0.6 ? 'disk' : aimed;
  if (!job.reached && !sizes.has(kind)) await measure(world, kind);
  await job.prepare();
  const disk = !hangs && isFullIn(number, kind) ? world.disk : undefined;
  const how = await killIn(world, job, way, chance(number, 'moment'), kind, disk);
  const phase = job.phase();
  const found = [...(await survivors(world)), ...brokenFiles(world, job)];
  const unfinished = unfinishedFiles(world);
  if (unfinished.length > 0) count('a temporary file lay in the project');
  // It must put that right by itself: no window opens while it asks.
  if (isSealBehind(world.data)) count('the seal was behind the task journal');
  const isRoomLate = chance(number, 'room') < 0.5;
  if (!isRoomLate) disk?.makeRoom();
  await world.start();
  if (isRoomLate) disk?.makeRoom();
  const journals = () => namesIn(join(world.data, 'task-memory')).length;
  const before = journals();
  found.push(...brokenFiles(world, job), ...(await job.goOn()));
  if (journals() > before) count('the task memory began anew');
  // What ffmpeg left unfinished goes when its folder is next used, which need not be part of the job.
  if (unfinished.length > 0)
    await world.page.evaluate((studio) => window.sundrel.videoList(studio), world.studio);
  found.push(...strayFiles(unfinished));
  await closeStudio(world);

  const name = how ? `${kind}: ${phase}` : 'after the work (not counted)';
  const where = disk ? `, on a full disk with room ${isRoomLate ? 'after' : 'before'} the start` : '';
  for (const key of how ? [name, `by ${way}${where}`] : [name]) count(key);
  console.log(
    `${new Date().toISOString().slice(11, 19)} #${number} ${name}, ${how}${where}`,
    ...found.map((fault) => `\n  FAULT ${fault}`),
  );
  faults.push(...found.map((fault) => `#${number} ${fault}`));
  return Boolean(how);
}

async function proveChecks(): Promise<void> {
  const world = await createWorld('javascript');
  await plantLosses(world).catch((error) => {
    faults.push(`the planted losses: ${messageOf(error)}`);
    console.log('FAULT', error);
  });
  await world.close();
}

test(`${KILLS} kills lose nothing`, async () => {
  let next = 0;
  let left = Number(KILLS);
  let worlds = 0;
  const names = Object.keys(PROJECTS) as ProjectName[];
  async function lane(): Promise<void> {
    while (left > 0) {
      const world = await createWorld(names[worlds++ % names.length] ?? 'javascript');
      furnishStudio(world);
      let number = 0;
      try {
        for (let played = 0; played < KILLS_OF_A_WORLD && left > 0; played++) {
          left -= 1;
          number = next++;
          if (!(await playRound(world, number))) left += 1;
        }
      } catch (error) {
        faults.push(`#${number} the work could not go on: ${messageOf(error)}`);
        console.log(`#${number} FAULT`, error, world.workspace.output().split(/^devtools .*/m)[1]);
        await world.workspace.shot(`kills-${number}`).catch(() => undefined);
      }
      await world.close();
    }
  }
  // Two workspaces at a time.
  await Promise.all([lane(), proveChecks().then(lane)]);
  console.table(Object.fromEntries(Object.entries(spread).sort()));
  expect(faults).toEqual([]);
});
