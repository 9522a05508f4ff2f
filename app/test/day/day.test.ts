// A diagonal of `npm run day`: each project, each agent and each job.
import { describe, expect, test } from 'vitest';
import { AGENTS } from '../agents-at-work.ts';
import { projectsAreThere } from './projects.ts';
import { playWorkday } from './workday.ts';

// The group is skipped unless both agents and the unpacked projects can be used.
describe.runIf(AGENTS.length === 2 && projectsAreThere())('on a real project', () => {
  // The const assertion keeps the names as literal types, which playWorkday's parameters can
  // check.
  test.each([
    {
      project: 'javascript',
      worker: 'claude',
      mode: 'ask',
      tongue: 'en',
      only: ['add a function', 'rename', 'look around', 'move a folder', 'make three edits in one answer'],
    },
    {
      project: 'typescript',
      worker: 'deepseek',
      mode: 'edits',
      tongue: 'ru',
      only: [
        ...['explain', 'change the README', 'run the tests', 'install, delete, commit'],
        ...['write three files by a script', 'build'],
      ],
    },
    {
      project: 'python',
      worker: 'codex',
      mode: 'edits',
      tongue: 'en',
      only: [
        ...['report a failure', 'fix a bug', 'add a function', 'try an edit again'],
        'change every file with one line',
      ],
    },
  ] as const)('$worker works on $project in the mode $mode', async (day) => {
    // A job name that matched nothing would leave the count short: the python day has to play
    // five. Holds and cards aren't compared here.
    expect(await playWorkday(day)).toMatchObject({ jobs: day.only.length, faults: [] });
  });
});
