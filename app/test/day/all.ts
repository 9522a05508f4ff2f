// Every project with every agent in both modes. `npm run day` plays it, and prints the table at the end.
import { afterAll, expect, test } from 'vitest';
import { WORKERS } from './desk.ts';
import { PROJECTS, type ProjectName } from './projects.ts';
import { playWorkday } from './workday.ts';

const rows: (string | number)[][] = [];

for (const [first, project] of (Object.keys(PROJECTS) as ProjectName[]).entries())
  for (const [second, worker] of WORKERS.entries())
    for (const [third, mode] of (['edits', 'ask'] as const).entries())
      test.concurrent(`${project} ${worker} ${mode}`, async () => {
        const tongue = (first + second + third) % 2 ? 'ru' : 'en';
        const { jobs, holds, cards, wrong, faults } = await playWorkday({ project, worker, mode, tongue });
        rows.push([project, worker, mode, tongue, jobs, holds, cards, wrong]);
        expect(faults).toEqual([]);
      });

afterAll(() => {
  const head = ['project', 'agent', 'mode', 'language', 'jobs', 'holds', 'cards', 'wrong holds'];
  const lines = [head, head.map(() => '---'), ...rows.toSorted()].map((row) => `| ${row.join(' | ')} |`);
  process.stdout.write(`\n${lines.join('\n')}\n`);
});
