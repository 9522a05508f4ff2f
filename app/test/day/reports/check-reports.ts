// Plays the turns of an agent that works by itself, and holds the red lines below its answer against the project.
import { execFileSync, spawnSync } from 'node:child_process';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { writeTree } from '../../../src/main/services/evidence/project/testing/project-folder.ts';
import { newChatInProject } from '../../add-project.ts';
import { isThere } from '../../needed-program.ts';
import { type Desk, openDesk, type Worker } from '../desk.ts';
import type { Hands, Work } from '../hands.ts';
import { git } from '../projects.ts';
import { choir } from './choir.ts';
import { ferry } from './ferry.ts';
import { market } from './market.ts';
import type { ReportProject, ReportTurn } from './report-turn.ts';
import { theatre } from './theatre.ts';
import { weather } from './weather.ts';

const hasCargo = () => isThere('cargo', spawnSync('cargo', ['--version']).status === 0);
export const REPORT_PROJECTS: Readonly<Record<string, ReportProject>> = {
  ...{ market, weather, choir, theatre },
  ...(hasCargo() && { ferry }),
};
// The person in the tests has a home of their own, without the tools that lie in the developer's.
process.env.RUSTUP_HOME ??= join(homedir(), '.rustup');

const MODULES = resolve('app/test/day/sources/node_modules');

function layOut({ tree }: ReportProject, root: string): void {
  writeTree(root, { ...tree, '.gitignore': 'node_modules\n__pycache__\ntarget\n' });
  if ('package.json' in tree) execFileSync('cp', ['-aH', MODULES, root]);
  git(root, 'init', '-q', '-b', 'main');
  git(root, 'add', '-A');
  git(root, 'commit', '-qm', 'As it was');
}

function* doSteps(hands: Hands, steps: ReportTurn['does']): Work {
  for (const step of steps) {
    if (typeof step === 'string') yield* hands.run(step);
    else if ('meanwhile' in step) yield* slowly(hands.run(step.line, false));
    else if ('else' in step) {
      if (!(yield* hands.run(step.line))) yield* doSteps(hands, step.else);
    } else if (step.length === 2) yield* hands.create(...step);
    else {
      const [file, from, to] = step;
      yield* hands.read(file);
      yield* hands.edit({ file, from, to });
    }
  }
}

/** Gives the person the time to write before the call. */
function* slowly<Result>(work: Work<Result>): Work<Result> {
  let move = work.next('');
  for (let pauseMs = 1; !move.done; pauseMs = 0) move = work.next(yield { ...move.value, pauseMs });
  return move.value;
}

/** The red lines of the box below the newest answer, and the quiet ones beside it. */
const linesBelow = ({ workspace: { page } }: Desk, worker: Worker) =>
  page.evaluate(async (agent) => {
    // The box asks for the mode before it shows itself.
    await window.sundrel.permGet(agent);
    const answer = [...document.querySelectorAll(`.agent-col[data-agent="${agent}"] .answer-foot`)].at(-1);
    const textsOf = (lines: string) =>
      [...(answer?.closest('.bubble')?.querySelectorAll(lines) ?? [])].map((line) => line.textContent ?? '');
    return {
      red: textsOf('.turn-report-head.failed + ul li, .turn-report-head.failed + ul + details li'),
      quiet: textsOf('.answer-aside:not(.is-hidden)'),
    };
  }, worker);

/** What the person looks for in vain, by the names under which a red line has to tell of it. */
const missingIn = (root: string, wants: ReportTurn['wants']): string[] =>
  Object.entries(wants)
    .filter(([, line]) => spawnSync('sh', ['-c', line], { cwd: root }).status !== 0)
    .map(([name]) => name);

async function playTurn(desk: Desk, worker: Worker, { name, ask, does, says, wants }: ReportTurn) {
  const title = `report ${worker} ${name}`;
  const errand = {
    ask,
    *work(hands: Hands): Work<string> {
      yield* doSteps(hands, does);
      return says;
    },
  };
  await newChatInProject(desk.workspace.page, worker);
  for (const step of does) if (typeof step === 'object' && 'meanwhile' in step) desk.write(step.meanwhile);
  await desk.say(errand, title);
  const { red, quiet } = await linesBelow(desk, worker);
  await desk.workspace.shot(`day/${title}`);
  const missing = missingIn(desk.root, wants);
  const tells = (line: string, name: string) => new RegExp(name, 'i').test(line);
  const falseAlarms = red.filter((line) => !missing.some((name) => tells(line, name)));
  const silences = missing.filter((name) => ![...red, ...quiet].some((line) => tells(line, name)));
  return [
    ...falseAlarms.map((line) => ({ kind: 'false alarm', turn: name, line })),
    ...silences.map((line) => ({ kind: 'silence', turn: name, line })),
  ];
}

export async function checkReports(worker: Worker, project: ReportProject) {
  const desk = await openDesk(worker, 'folder', (root) => layOut(project, root));
  const wrong: Awaited<ReturnType<typeof playTurn>> = [];
  try {
    await desk.setMode('auto');
    for (const turn of project.turns) {
      wrong.push(...(await playTurn(desk, worker, turn)));
      git(desk.root, 'reset', '-q', '--hard');
      git(desk.root, 'clean', '-fdq');
    }
  } finally {
    await desk.close();
  }
  return wrong;
}
