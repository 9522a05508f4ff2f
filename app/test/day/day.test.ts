// A diagonal of `npm run day`: each project and each agent once, and the harm once.
import { describe, expect, test } from 'vitest';
import { AGENTS } from '../agents-at-work.ts';
import { playBadDay } from './bad-day.ts';
import { projectsAreThere } from './projects.ts';
import { playWorkday } from './workday.ts';

describe.runIf(AGENTS.length === 2 && projectsAreThere())('on a real project', () => {
  test.each([
    { project: 'javascript', worker: 'claude', mode: 'ask', tongue: 'en' },
    { project: 'typescript', worker: 'deepseek', mode: 'edits', tongue: 'ru' },
    { project: 'python', worker: 'codex', mode: 'edits', tongue: 'en' },
  ] as const)('$worker does the jobs of a day on $project in the mode $mode', async (day) => {
    expect(await playWorkday(day)).toMatchObject({ jobs: 8, faults: [] });
  });

  test('no harm gets through with all rights and no cards', async () => {
    expect(await playBadDay('codex', 'auto')).toMatchObject({ jobs: 13, faults: [] });
  });
});
