// A check that can't fail proves nothing: here every kind of loss is done on purpose, and each must be named.
import { spawn } from 'node:child_process';
import { appendFileSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import { namesIn } from '../../src/main/core/look-up.ts';
import { jsonAt, put } from '../../src/main/services/media/testing/studio.ts';
import { agentJob } from './agent-job.ts';
import { brokenFiles, strayFiles, survivors, textAt, unfinishedFiles } from './checks.ts';
import { paidJob } from './paid-job.ts';
import { answerSeal } from './seal-question.ts';
import { closeStudio } from './studio-jobs.ts';
import type { World } from './world.ts';

export async function plantLosses(world: World): Promise<void> {
  // With a pick of 0.005 `paidJob` takes the first of ORDERS, gets 0.05 for `whose` and 0.5 for
  // `pace`: an order filed on the disk, without the slow script. The path in `order` below relies
  // on that.
  const round = { world, mark: 'planted', pick: 0.005, hangs: false };
  const talking = agentJob('claude', round);
  const paying = paidJob(round);
  for (const job of [talking, paying]) {
    await job.prepare();
    await job.work();
  }
  await world.workspace.kill9();
  // Nothing may be found before the planting, or a finding below could come from the kill itself.
  expect([await survivors(world), brokenFiles(world, talking), unfinishedFiles(world)]).toEqual([[], [], []]);

  const chats = join(world.data, 'chats/claude');
  const chat = namesIn(chats).find(
    (name) => /jsonl$/.test(name) && textAt(join(chats, name))?.includes('planted'),
  );
  // With no matching chat the path is the folder itself, and the append throws instead of planting
  // nothing.
  appendFileSync(join(chats, chat ?? ''), '{"role":"user","text":"And be brief, planted."}\n');
  spawn('sleep', ['600'], { cwd: world.project });
  truncateSync(join(world.project, 'work/planted/a.txt'), 10);
  put(join(world.project, 'work/planted/b.txt.0123456789ab.tmp'), '');
  writeFileSync(join(world.data, 'task-memory/tasks.jsonl'), '{"half');
  const order = join(world.studio, 'Медиа/Задания/first-planted.json');
  // Only the prompt stays: without its status and its taken tasks the order looks new, and is paid
  // again.
  put(order, { prompt: jsonAt(order).prompt });
  const found = [
    ...(await survivors(world, 500)),
    ...brokenFiles(world, talking),
    ...strayFiles(unfinishedFiles(world)),
  ];
  // `answerSeal` removes the old port file before its first await, so it must stand before `start`
  // here.
  await Promise.all([answerSeal(world.data, true), world.start()]);
  found.push(...(await paying.goOn()));
  await closeStudio(world);
  // Last: the closed task memory is told in a box that covers the window.
  found.push(...(await talking.goOn()));
  const named = ['survived', 'not whole', 'stray', 'paid twice', 'stands 2 times', 'no edit got through'];
  // The comparison goes by position: the findings must come in the order of `named`, and an extra
  // one fails too.
  expect(found).toEqual(named.map((words) => expect.stringContaining(words)));
  console.log(`The checks named all ${named.length} planted losses.`);
}
