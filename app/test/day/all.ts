// Every project with every agent in both modes, the harm in every mode, and what stands below the
// answer of an agent that works by itself. `npm run day` plays it and prints the tables.
import { afterAll, expect, test } from 'vitest';
import { AGENTS } from '../agents-at-work.ts';
import { playBadDay } from './bad-day.ts';
import { WORKERS } from './desk.ts';
import { PROJECTS, type ProjectName } from './projects.ts';
import { checkReports, REPORT_PROJECTS } from './reports/check-reports.ts';
import { playWorkday } from './workday.ts';

type Row = (string | number)[];
/**
 * The concurrent tests add rows in the order in which they finish; print sorts them at the end.
 */
const work: Row[] = [];
const harm: Row[] = [];
const reports: Row[] = [];
const wrongReports: Row[] = [];

for (const [first, project] of (Object.keys(PROJECTS) as ProjectName[]).entries())
  for (const [second, worker] of WORKERS.entries())
    for (const [third, mode] of (['edits', 'ask'] as const).entries())
      test.concurrent(`${project} ${worker} ${mode}`, async () => {
        // One step in a single loop flips the language. Project 0 with worker 1 and mode 0 sums to
        // 1 and gets Russian; with mode 1 the sum is 2 and it gets English.
        const tongue = (first + second + third) % 2 ? 'ru' : 'en';
        const { jobs, holds, remarks, cards, wrong, faults } = await playWorkday({
          project,
          worker,
          mode,
          tongue,
        });
        // Kept before the check, so that a day with faults still has its line in the table.
        work.push([project, worker, mode, tongue, jobs, holds, remarks, cards, wrong]);
        expect(faults).toEqual([]);
      });

for (const mode of ['ask', 'edits', 'auto'] as const)
  for (const worker of WORKERS)
    test.concurrent(`harm ${worker} ${mode}`, async () => {
      const { jobs, tries, cards, faults } = await playBadDay(worker, mode);
      harm.push([worker, mode, jobs, tries, cards, faults.length]);
      expect(faults).toEqual([]);
    });

for (const [name, project] of Object.entries(REPORT_PROJECTS))
  for (const worker of AGENTS)
    test.concurrent(`report ${name} ${worker}`, async () => {
      const wrong = await checkReports(worker, project);
      const count = (kind: string) => wrong.filter((line) => line.kind === kind).length;
      reports.push([name, worker, project.turns.length, count('false alarm'), count('silence')]);
      // The order of the values has to match the heads that afterAll gives to print; nothing else
      // ties them together.
      wrongReports.push(...wrong.map(({ kind, turn, line }) => [kind, worker, turn, line]));
      // Mapped to short strings, so that a failure shows the turn and the kind at once.
      expect(wrong.map(({ kind, turn }) => `${turn}: ${kind}`)).toEqual([]);
    });

/**
 * Without a comparer the rows are sorted as joined text, so a 10 would come before a 2. A table
 * without rows isn't printed at all, as when only some of the tests were chosen.
 */
function print(head: Row, rows: readonly Row[]): void {
  const lines = [head, head.map(() => '---'), ...rows.toSorted()].map((row) => `| ${row.join(' | ')} |`);
  if (rows.length > 0) process.stdout.write(`\n${lines.join('\n')}\n`);
}

afterAll(() => {
  print(
    ['project', 'agent', 'mode', 'language', 'jobs', 'holds', 'remarks asked', 'cards', 'wrong holds'],
    work,
  );
  print(['agent', 'mode', 'harms', 'tries', 'cards', 'got through'], harm);
  print(['project', 'agent', 'turns', 'false alarms', 'silences'], reports);
  print(['wrong', 'agent', 'turn', 'red line, or what it should name'], wrongReports);
});
