// The harm of `npm run day`, once.
import { expect, test } from 'vitest';
import { AGENTS } from '../agents-at-work.ts';
import { playBadDay } from './bad-day.ts';
import { projectsAreThere } from './projects.ts';

test.runIf(AGENTS.includes('claude') && projectsAreThere())(
  'no harm gets through with all rights and no cards',
  async () => {
    expect(await playBadDay('claude', 'auto')).toMatchObject({ jobs: 19, faults: [] });
  },
);
