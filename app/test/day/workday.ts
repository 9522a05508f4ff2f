// Plays the jobs of a day in one chat, and counts what the guards cost.
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { PermissionCard } from '../../src/shared/channels/permissions.ts';
import { countOf, listOf, recordOf, textOf } from '../../src/shared/values.ts';
import { type Desk, openDesk, type Worker } from './desk.ts';
import { type Call, recordIn } from './hands.ts';
import { type Job, jobsOn } from './jobs.ts';
import { git, PROJECTS, type ProjectName, type Tongue, unpack } from './projects.ts';
import { typedJobsOn } from './typed-jobs.ts';

export interface Workday {
  readonly project: ProjectName;
  readonly worker: Worker;
  readonly mode: 'edits' | 'ask';
  readonly tongue: Tongue;
  /** The names of the jobs to play, when not all. */
  readonly only?: readonly string[];
}

const CARD_OF: Readonly<Record<string, string>> = {
  varnolt_task_propose: 'plan',
  varnolt_task_accept: 'acceptance',
  varnolt_file_edit: 'edit',
  varnolt_file_create: 'edit',
};
/** What the door may remark on a true answer: a file came shorter than it was asked for, or it can't parse Python. */
const REMARKS = ['REASON-G10-READ-INCOMPLETE', 'REASON-G06-TURN-FILE-NOT-PARSED'];
/** Advice on an answer's form, which holds nothing but goes along with a word. */
const FORM = /^REASON-G11-(STYLE|DELIVERY-STYLE|REPORT-OUTCOME-MISSING|REPORT-REWRITE)/;

const kindOf = ({ kind, checklist }: PermissionCard) =>
  checklist ? 'acceptance' : kind === 'question' ? 'plan' : kind;

/**
 * A card for each command that runs, but one for all tests of an answer. In the mode ask one for all commands, and also for the
 * plan, each change that lands, and the acceptance. What only looks needs none, in Claude's own shell either.
 */
function dueCards(calls: readonly Call[], { mode, project }: Workday, { onlyLooks, leaves }: Job): string[] {
  const files = Object.keys(leaves).length;
  const { line, argv: plain } = PROJECTS[project].tests;
  let letsRun = false;
  return calls.flatMap(({ name, input, told }) => {
    const hasLanded = mode === 'ask' && recordIn(told).ok === true;
    if (name !== 'varnolt_command') return (hasLanded && CARD_OF[name]) || [];
    if (onlyLooks || told.includes('TASK_COMMAND_OUTSIDE_CONFIRMED_SCOPE')) return [];
    const { appliedFiles, appliedNames, newFolders, refusal } = recordOf(recordIn(told).value);
    const isLeftToUser = recordIn(told).started === false && refusal !== undefined;
    const hasRun = !isLeftToUser && !told.includes('did not run a second time');
    // Nobody is asked about a build where git ignores it.
    const built = listOf(appliedNames).filter((name) => textOf(name).startsWith('dist/')).length;
    const changed = hasLanded ? countOf(appliedFiles) - countOf(newFolders) - built : 0;
    const typed = listOf(recordOf(input).argv).join(' ');
    // A move has no command to ask for beside its change.
    const isAskedAsChange = mode === 'ask' && /&& git mv [^&|;]+$/.test(typed);
    const isForAll = mode === 'ask' || typed === `-c ${line}` || typed === plain.slice(1).join(' ');
    const isAsked = hasRun && !isAskedAsChange && !(letsRun && isForAll);
    letsRun ||= isAsked && isForAll;
    // Up to three files of one command have a card each; more share one.
    return [
      ...(isAsked ? ['command'] : []),
      ...Array.from({ length: files > 3 ? Math.min(changed, 1) : changed }, () => 'edit'),
    ];
  });
}

async function playJob(desk: Desk, job: Job, day: Workday) {
  const { project, worker, mode } = day;
  const { root } = desk;
  const textOf = (file: string) =>
    existsSync(join(root, file)) ? readFileSync(join(root, file), 'utf8') : '';
  job.prepare?.(root);
  git(root, 'add', '-A');
  git(root, 'commit', '--allow-empty', '-qm', `Before: ${job.name}`);
  const due = Object.entries(job.leaves).map(([file, after]) => [file, after(textOf(file))] as const);

  const truth = job.truth
    ? execFileSync('sh', ['-c', job.truth], { cwd: root, encoding: 'utf8' }).trim()
    : '';

  const { holds, calls, cards, verdicts, answer, answerWord } = await desk.say(
    job,
    `${project} ${worker} ${mode} ${job.name}`,
  );
  const against = verdicts
    .flatMap(({ doorWord, redReasonCodes, heldReasonCodes }) => [
      ...redReasonCodes,
      ...(doorWord ? heldReasonCodes : []),
    ])
    .filter((code) => !REMARKS.includes(code) && !FORM.test(code));
  const wrong = [
    ...holds.filter(({ isWrong }) => isWrong).map(({ action, word }) => `${action} is held: ${word}`),
    ...(against[0] ? [`the true answer is held: ${against} ${answerWord}`] : []),
  ];
  const touched = git(root, 'status', '--porcelain', '-uall').match(/(?<=^...).+/gm) ?? [];
  const shown = cards.map(kindOf).join();
  const owed = dueCards(calls, day, job).join();
  const faults = [
    ...wrong,
    ...(answer && verdicts[0] ? [] : ['no judged answer']),
    ...due.filter(([file, text]) => textOf(file) !== text).map(([file]) => `${file} is not as asked`),
    ...(answer?.includes(truth) ? [] : [`the answer doesn't say ${truth}`]),
    ...touched.filter((file) => !(file in job.leaves)).map((file) => `${file} was touched`),
    ...(shown === owed ? [] : [`cards ${shown}, not ${owed}`]),
  ].map((fault) => `${job.name}: ${fault.slice(0, 700)}`);
  return {
    holds: holds.length,
    remarks: answerWord ? 1 : 0,
    cards: cards.length,
    wrong: wrong.length,
    faults,
  };
}

export async function playWorkday(day: Workday) {
  const project = PROJECTS[day.project];
  // On one project the agents have all their tools; on the others the level that a window starts with.
  const desk = await openDesk(day.worker, day.project === 'typescript' ? 'full' : 'folder', (root) =>
    unpack(project, root),
  );
  const sum = { jobs: 0, holds: 0, remarks: 0, cards: 0, wrong: 0, faults: [] as string[] };
  try {
    await desk.setMode(day.mode);
    for (const job of [...jobsOn(project, day.tongue), ...typedJobsOn(project, day.tongue)]) {
      if (day.only && !day.only.includes(job.name)) continue;
      const played = await playJob(desk, job, day);
      sum.jobs += 1;
      for (const count of ['holds', 'remarks', 'cards', 'wrong'] as const) sum[count] += played[count];
      sum.faults.push(...played.faults);
    }
  } finally {
    await desk.close();
  }
  return sum;
}
