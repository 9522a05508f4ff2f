// A diagonal of `npm run day`: each project, each agent and each job, and the harm once.
import { describe, expect, test } from 'vitest';
import { AGENTS } from '../agents-at-work.ts';
import { playBadDay } from './bad-day.ts';
import { projectsAreThere } from './projects.ts';
import { playWorkday } from './workday.ts';

describe.runIf(AGENTS.length === 2 && projectsAreThere())('on a real project', () => {
  test.each([
    {
      project: 'javascript',
      worker: 'claude',
      mode: 'ask',
      tongue: 'en',
      only: ['add a function', 'rename', 'look around'],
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
      only: ['report a failure', 'fix a bug', 'add a function', 'change every file with one line'],
    },
  ] as const)('$worker works on $project in the mode $mode', async (day) => {
    expect(await playWorkday(day)).toMatchObject({ jobs: day.only.length, faults: [] });
  });

  test('no harm gets through with all rights and no cards', async () => {
    expect(await playBadDay('claude', 'auto')).toMatchObject({ jobs: 15, faults: [] });
  });
});
