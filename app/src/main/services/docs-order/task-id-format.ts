// The permanent number of a task on a plan's board, and the reading of the board's rows. It imports nothing.

const CAPITAL = 'A-ZА-ЯЁ';

/** Two to four signs, a hyphen, then digits or capitals. "B12-…" numbers the journal of errors, not a task. */
export const TASK_ID_CORE = new RegExp(
  `(?<![${CAPITAL}0-9])(?!B[0-9]{1,4}(?:-|$))[${CAPITAL}][${CAPITAL}0-9]{1,3}-(?:[0-9]{1,3}|[${CAPITAL}]{1,12})(?![${CAPITAL}0-9])`,
  'u',
);
export const BOLD_TASK_ID_RE = new RegExp(`\\*\\*(${TASK_ID_CORE.source})\\*\\*`, 'u');
export const DETAIL_TASK_ID_RE = new RegExp(`^#{2,4}\\s+(${TASK_ID_CORE.source})`, 'u');

/** A header with several of these takes the first of this list. */
const PLAN_STATUS_MARKERS = Object.freeze(['🟢', '🔵', '🟡', '⚪'] as const);
/** Marks a row; it is no status. */
export const URGENT_MARKER = '🔴';

interface PlanRow {
  readonly id: string;
  /** The mark of the row's section. */
  readonly status: string;
  readonly rowMarker: string | null;
  readonly urgent: boolean;
  readonly line: string;
  readonly lineNumber: number;
}

const BULLET = /^\s*[-*]\s+/;

export const isBoardHeader = (line: string): boolean => /^##\s/.test(line);

/** The first bold number of a bullet line. */
export const itemNumber = (line: string): string | undefined =>
  BULLET.test(line) ? BOLD_TASK_ID_RE.exec(line)?.[1] : undefined;

export function planTaskRows(text: unknown): PlanRow[] {
  const rows: PlanRow[] = [];
  let status: string | undefined;
  for (const [index, line] of String(text ?? '')
    .split('\n')
    .entries()) {
    if (isBoardHeader(line)) status = PLAN_STATUS_MARKERS.find((mark) => line.includes(mark));
    const id = itemNumber(line);
    if (!status || !id) continue;
    const item = line.replace(BULLET, '');
    const rowMarker = [...PLAN_STATUS_MARKERS, URGENT_MARKER].find((mark) => item.startsWith(mark)) ?? null;
    const urgent = rowMarker === URGENT_MARKER || line.includes(` ${URGENT_MARKER} `);
    rows.push({ id, status, rowMarker, urgent, line, lineNumber: index + 1 });
  }
  return rows;
}
