// The open studio runs an order that costs money: an agent orders by a file, the person in the window.
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { namesIn } from '../../src/main/core/look-up.ts';
import { LIBRARY, put } from '../../src/main/services/media/testing/studio.ts';
import type { MediaJobCard } from '../../src/shared/media/runs.ts';
import { listOf, parseRecord } from '../../src/shared/values.ts';
import { textAt } from './checks.ts';
import type { Job, Round } from './job.ts';
import { openSection } from './studio-jobs.ts';
import { until } from './world.ts';

const ORDERS = [
  { api: 'media', section: 'photo', folder: '', order: (words: string) => ({ prompt: words }) },
  {
    api: 'sound',
    section: 'sound',
    folder: 'Звук',
    order: (words: string) => ({ kind: 'sfx', prompt: words }),
  },
  { api: 'video', section: 'video', folder: 'Видео', order: (words: string) => ({ prompt: words }) },
] as const;
type Outcome = { readonly ok: boolean; readonly error?: string };
type Cards = { readonly jobs: readonly MediaJobCard<object>[] };

export function paidJob({ world, mark, pick }: Round): Job {
  const { api, section, folder, order } = ORDERS[Math.floor(pick * ORDERS.length)] ?? ORDERS[0];
  const [whose = 0, pace = 0] = [10, 100].map((by) => (pick * by) % 1);
  const isOwn = whose > 0.5;
  const { media } = world.doubles;
  const library = join(world.project, LIBRARY, folder);
  const pathOf = (name: string) => join(world.studio, 'Медиа', folder, 'Задания', `${name}.json`);
  const orderOf = (name: string) => order(`Rain on a roof, ${name}.`);
  const folders = [join(world.studio, 'Медиа', folder, 'Задания'), join(library, 'Задания')];
  /** Whether a job file says which task the service has taken. A temporary one doesn't count: the next start removes it. */
  const isNoted = () =>
    folders
      .flatMap((place) => namesIn(place).map((name) => join(place, name)))
      .filter((path) => path.endsWith('.json'))
      .map((path) => textAt(path) ?? '')
      .some((text) => text.includes(first) && listOf(parseRecord(text)?.taken).length > 0);
  const charged = (name: string) =>
    media.bill.filter(({ body }) => JSON.stringify(body).includes(name)).length;
  const filed = (name: string) => parseRecord(textAt(pathOf(name)) ?? '') ?? {};
  const [first, second] = [`first-${mark}`, `second-${mark}`];
  let told: Outcome | undefined;
  let isRefused = false;
  let chargedBefore = 0;
  let wasNoted = false;

  const send = (job: object, options = {}) =>
    world.page.evaluate(
      ([api, ...order]): Promise<Outcome> => window.sundrel[`${api}Run`](crypto.randomUUID(), ...order),
      [api, world.studio, job, options] as const,
    );
  /** What the studio offers to do again. */
  async function cards() {
    const { jobs = [] } = await world.page.evaluate(
      ([api, dir]) => window.sundrel[`${api}List`](dir) as Promise<Partial<Cards>>,
      [api, world.studio] as const,
    );
    return jobs.filter(({ job }) => JSON.stringify(job).includes(first));
  }
  const isHere = () => textAt(join(library, `.${api}.json`))?.includes(first);

  async function run(name: string): Promise<void> {
    put(pathOf(name), orderOf(name));
    await until(() => !world.isAlive() || /done|failed/.test(String(filed(name).status)));
    if (filed(name).status !== 'done') throw new Error(`the job ended as ${textAt(pathOf(name))}`);
  }

  return {
    files: new Map(),
    // The job's two marks, the result, its caption and the money.
    writes: 5,
    prepare: () => openSection(world, section),
    async work() {
      media.script('wavespeed', pace < 0.3 ? 'slow' : 'ok');
      if (!isOwn) return run(first);
      told = await send(orderOf(first));
      if (!told.ok) throw new Error(`the order ended as ${told.error}`);
    },
    isTold(window) {
      isRefused = told?.ok === false || window.includes('Nothing was sent or charged');
      // The window shows no progress of an order that came without its button.
      const isWaiting = isOwn || window.includes('the disk takes no file');
      return isRefused || isWaiting || told !== undefined || /done|failed/.test(String(filed(first).status));
    },
    phase() {
      chargedBefore = charged(first);
      wasNoted = isNoted();
      const status = isOwn ? `own, ${told?.ok ?? 'running'}` : (filed(first).status ?? 'filed');
      return `${status}, ${isRefused ? 'refused' : chargedBefore ? 'charged' : 'not charged'}`;
    },
    async goOn() {
      await openSection(world, section);
      // When a later job is done, the studio has seen the earlier one, and has run it if it was going to.
      await run(second);
      const faults: string[] = [];
      if (charged(first) > chargedBefore && (isOwn || isRefused))
        faults.push(`${first} was paid without a question`);
      // What is ready and only waited for room on the disk comes by itself; its card says so as an error.
      if (charged(first)) await until(async () => isHere() || (await cards()).some(({ error }) => !error));
      for (const { isTaken, path, retry } of charged(first) ? await cards() : []) {
        // Killed before the service's answer was on the disk: nobody can fetch that any more, and the person is told.
        if (!wasNoted && retry && !isTaken) continue;
        const again = isTaken ? await send({}, { jobPath: path }) : undefined;
        if (!again?.ok) faults.push(`the paid ${first} was not fetched: ${again?.error} ${textAt(path)}`);
      }
      const gone = listOf(filed(first).files).filter((name) => !readdirSync(library).includes(String(name)));
      return [
        ...faults,
        ...[first, second].flatMap((name) => (charged(name) > 1 ? `${name} was paid twice` : [])),
        ...gone.map((name) => `the paid ${name} is gone`),
      ];
    },
  };
}
