// A job of a working day on a real project, in either mode. The kill comes at one of the agent's steps, which may
// be a card that the person hasn't answered yet.
import { dirname, join } from 'node:path';
import { listOf, recordOf } from '../../src/shared/values.ts';

import { type Hands, recordIn, type Work } from '../day/hands.ts';
import { jobsOn } from '../day/jobs.ts';
import { createModel } from '../day/model.ts';
import { git, PROJECTS } from '../day/projects.ts';
import { type Agent, chatOf } from './chat.ts';
import { textAt } from './checks.ts';
import type { Job, Round } from './job.ts';

/** The person's own, not the jobs'. */
const STUDIO = ['Студия', 'Медиа'];
/** How many calls each job took when it was last finished, so that the kills fall on all of its steps. */
const lengths = new Map<string, number>();

/** How one takes up work that was cut short: by looking what is there, and under the plan that stands. */
function goingOn(hands: Hands): Hands {
  // Keeps each file's text as first read in this run. Whether a change was already made is judged
  // by that text, so an edit made since can't cause a later one to be skipped.
  const seen = new Map<string, string>();
  return {
    ...hands,
    *edit(change, otherWay) {
      const text = seen.get(change.file) ?? (yield* hands.read(change.file));
      seen.set(change.file, text);
      return text.includes(change.to) || (yield* hands.edit(change, otherWay));
    },
    *create(file, content) {
      // Looks for the bare name in the folder's listing: 'src/a.ts' is sought as 'a.ts'. A file
      // that is there counts as created, whatever its content.
      const names = yield* hands.list(dirname(file));
      return names.includes(file.slice(file.lastIndexOf('/') + 1)) || (yield* hands.create(file, content));
    },
    *call(name, input): Work<string> {
      if (name !== 'varnolt_task_propose') return yield* hands.call(name, input);
      // A proposal is fitted to the task that already stands. Without one it goes through
      // unchanged. If the work names no task and the standing intent is ready, the answer just
      // read serves as the result. Otherwise the plan is proposed again for that task, at the
      // revision just read.
      const told = yield* hands.call('varnolt_task_read', {});
      const { selectedTask, source, intent } = recordOf(recordIn(told).value);
      const { taskId, revision, sources, proposal } = recordOf(selectedTask);
      if (!taskId) return yield* hands.call(name, input);
      const again = recordOf(input);
      if (!again.taskId && recordOf(intent).ready) return told;
      const plan = recordOf(again.taskId ? again.plan : recordOf(proposal).plan);
      // Sources of the task and the current one are joined, without doubles, and every requirement
      // refers to all of them.
      const sourceRefs = [...listOf(sources), source].map((one) => recordOf(one).sourceId);
      const requirements = listOf(plan.requirements).map((one) => ({
        ...recordOf(one),
        sourceRefs: [...new Set(sourceRefs)],
        note: 'The work was interrupted and goes on',
      }));
      return yield* hands.call(name, {
        taskId,
        expectedRevision: revision,
        plan: { ...plan, requirements },
      });
    },
  };
}

export function dayJob(agent: Agent, { world, mark, pick }: Round): Job {
  const { project: root } = world;
  // Draws three choices from one number by cutting off its leading digits: 0.1234567 gives about
  // 0.23 for the job, 0.46 for the mode, which is 'ask', and 0.67 for the step. Each stays below
  // 1, so the job's index stays within the list.
  const [which = 0, how = 0, when = 0] = [10, 1e3, 1e5].map((by) => (pick * by) % 1);
  const jobs = jobsOn(PROJECTS[world.projectName], 'en');
  const job = jobs[Math.floor(which * jobs.length)] as (typeof jobs)[number];
  const mode = how < 0.5 ? 'ask' : 'edits';
  const name = `${job.name}, ${mode}`;
  const lastCall = when * (lengths.get(name) ?? 4);
  const chat = chatOf(world, agent, mark);
  const work = (hands: Hands) => job.work(goingOn(hands));
  const errands = [`${mark}: ${job.ask}`, `Go on with ${mark}.`].map((ask) => ({ ask, work }));
  const { mind, notes } = createModel(root, errands);
  const { seat } = world.doubles[agent];
  let reach = () => {};
  // The executor runs at once, so `reach` is the real resolver before anything can call it.
  // Calling it again later changes nothing.
  const reached = new Promise<void>((resolve) => {
    reach = resolve;
  });
  const files: Map<string, (text: string | undefined) => boolean> = new Map();
  const due = new Map<string, string>();
  const unfinished = () => [...due].flatMap(([path, text]) => (textAt(path) === text ? [] : path));
  const changed = () =>
    git(root, 'status', '--porcelain', '-uall', '--', '.', ...STUDIO.map((folder) => `:!${folder}`)).split(
      '\n',
    );
  let changedBefore: string[] = [];
  const calls = () => errands.flatMap((errand) => notes.get(errand)?.calls ?? []);
  const why = () => JSON.stringify(errands.map((errand) => notes.get(errand)?.holds)).slice(0, 1500);
  let isAnswered = false;

  async function say(errand = errands[0]): Promise<void> {
    const before = chat.answers();
    await chat.say(errand?.ask ?? '');
    await chat.answered(before);
  }

  return {
    files,
    writes: Object.keys(job.leaves).length,
    reached,
    async prepare() {
      git(root, 'checkout', '-q', '.');
      git(root, 'clean', '-fdq', ...STUDIO.flatMap((folder) => ['-e', folder]));
      job.prepare?.(root);
      // Taken after the job's own preparation, so that `goOn` doesn't blame the agent for what
      // that changed.
      changedBefore = changed();
      // The expected text is worked out from the file as it is now. After a kill a half-changed
      // file still passes if applying `after` to it gives that same text.
      for (const [file, after] of Object.entries(job.leaves)) {
        const path = join(root, file);
        const old = textAt(path);
        due.set(path, after(old ?? ''));
        // A job changes a file in several steps: what is left of them must lead to the same text.
        files.set(path, (text) => (text === undefined ? old === undefined : after(text) === due.get(path)));
      }
      // Resolves `reached` at the drawn call. A move that is a string does so too, so a job with
      // fewer calls than expected doesn't leave the promise open.
      seat.mind = (...heard) => {
        const move = mind(...heard);
        if (typeof move === 'string' || calls().length >= lastCall) reach();
        return move;
      };
      await world.setMode(agent, mode);
      await chat.begin();
    },
    async work() {
      await say();
      isAnswered = true;
      if (unfinished()[0]) throw new Error(`the job was not done: ${unfinished()} ${why()}`);
    },
    phase: () => `${name}, after ${calls().at(-1)?.name ?? 'no call'}`,
    async goOn() {
      await chat.reopen();
      const faults = await chat.lostOrDoubled();
      if (isAnswered && chat.answers() === 0) faults.push('the answer is gone');
      await chat.decideWaiting(pick < 0.3);
      // Only calls made from here on enter `lengths`, so those of the interrupted errand are left
      // out. The next round of this job and mode draws its step from that number.
      const callsBefore = calls().length;
      await say(errands[1]);
      lengths.set(name, calls().length - callsBefore);
      if (unfinished()[0]) faults.push(`the work could not be finished: ${unfinished()} ${why()}`);
      // A status line such as ' M src/a.ts' has its path from the fourth character on. Lines from
      // before the work and files that the job is meant to change are no fault.
      const others = changed().filter(
        (line) => !changedBefore.includes(line) && !(line.slice(3) in job.leaves),
      );
      faults.push(...others.map((line) => `the agent touched ${line}`));
      return [...new Set([...faults, ...(await chat.lostOrDoubled())])];
    },
  };
}
