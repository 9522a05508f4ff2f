// The board against the detailed plan: every section has its item, every urgent item its section.
import { posix } from 'node:path';
import { DETAIL_DIR_REL } from './detail-plan-files.ts';
import { DETAIL_TASK_FILE_RE } from './docs-law.ts';
import { checkPlanCodes, PLAN_REL } from './plan-board.ts';
import { DETAIL_TASK_ID_RE, planTaskRows } from './task-id-format.ts';

interface DetailPart {
  readonly rel: string;
  readonly text: string;
}

export interface DetailFinding {
  readonly rel: string;
  readonly message: string;
}

const MAP_REL = `${DETAIL_DIR_REL}/00_КАРТА.md`;

export const sectionsOf = (parts: readonly DetailPart[]): { rel: string; line: number; code: string }[] =>
  parts.flatMap(({ rel, text }) =>
    text.split('\n').flatMap((line, index) => {
      const code = DETAIL_TASK_ID_RE.exec(line)?.[1];
      return code ? { rel, line: index + 1, code } : [];
    }),
  );

export function checkDetailLinks(planText: string, parts: readonly DetailPart[]): DetailFinding[] {
  // Only the codes are taken. The messages about repeated numbers are dropped here, because
  // checkPlanText already reports them for the board.
  const onBoard = checkPlanCodes(planText).codes;
  const describedCodes = new Map<string, { rel: string; line: number }>();
  const entries: DetailFinding[] = [];
  for (const { rel, line, code } of sectionsOf(parts)) {
    const note = (what: string) => entries.push({ rel, message: `${rel}:${line}: ${what}` });
    const first = describedCodes.get(code);
    if (first) {
      note(`раздел ${code} описан дважды (первый — ${first.rel}:${first.line}).`);
      // A repeat gets this one finding. Its first section has already been compared with the
      // board, so a code that is absent there is reported once, not once per section.
      continue;
    }
    describedCodes.set(code, { rel, line });
    if (!onBoard.has(code))
      note(
        `${code} есть в детальном плане, но его нет на доске ${PLAN_REL} — добавить пункт или убрать раздел.`,
      );
  }
  return entries;
}

export function checkUrgentDescribed(planText: string, parts: readonly DetailPart[]): { messages: string[] } {
  const described = new Set(sectionsOf(parts).map(({ code }) => code));
  const messages = planTaskRows(planText)
    .filter(({ urgent, id }) => urgent && !described.has(id))
    .map(
      ({ id, lineNumber }) =>
        `${PLAN_REL}:${lineNumber}: ${id} помечен срочным, а раздела в детальном плане у него нет — срочное сначала описать.`,
    );
  return { messages };
}

/** A file that is named by a task's number holds that task's section, and the map links to it by its bare name. */
export function checkTaskFiles(parts: readonly DetailPart[]): DetailFinding[] {
  // Without a map the text is empty, so each task file below gets the link finding.
  const map = parts.find(({ rel }) => rel === MAP_REL)?.text ?? '';
  const findings: DetailFinding[] = [];
  for (const part of parts) {
    const { rel } = part;
    const { base, name: own } = posix.parse(rel);
    if (!DETAIL_TASK_FILE_RE.test(base)) continue;
    // Only this part is searched: a section ОКН-2 in ЯРУС_2.md does not satisfy ОКН-2.md.
    if (!sectionsOf([part]).some(({ code }) => code === own))
      findings.push({ rel, message: `файл ${rel} не содержит раздела своего номера ${own}` });
    // The match is literal: `[окно](ОКН-2.md)` counts, while `[окно](./ОКН-2.md)` does not.
    if (!map.includes(`](${base})`))
      findings.push({
        rel,
        message: `файл ${rel} не назван картой ${MAP_REL} — задача не находится с карты`,
      });
  }
  return findings;
}
