// Temporary code is forbidden unless the confirmed plan declares it, file by file and until a day.
import fileKinds from '../../../../data/control/file-kinds.json' with { type: 'json' };
import { readRegister, registerEntryFor, TARGET_SHAPE } from './file-register.ts';
import {
  described,
  lazyValidator,
  listShape,
  recordShape,
  refusePart,
  schemaDocument,
  wordsShape,
} from './plan-part.ts';

export { readRegister, registerEntryFor };

interface DebtEntry {
  readonly target: string;
  readonly what: string;
  readonly owner: string;
  /**
   * Compared as text in debtState, which works because year, month and day have a fixed width and
   * stand in that order.
   */
  readonly expiry: string;
  /** These three stand in every entry of version 2 and in none of version 1. */
  readonly why?: string;
  readonly consequences?: string;
  readonly removeWhen?: string;
}

export interface QualityDebt {
  readonly version: 1 | 2;
  readonly items: readonly DebtEntry[];
}

/**
 * EXPIRED is kept apart from NOT_DECLARED, so a caller can tell a lapsed agreement from one that
 * never existed.
 */
export type DebtState = 'NOT_DECLARED' | 'DECLARED' | 'EXPIRED';

const sentence = (description: string) => described(wordsShape(4096), description);
const what = sentence('What is left temporary in that file.');
const owner = described(wordsShape(256), 'The one owner who will repay this debt.');
/**
 * The pattern checks only the shape; whether the day exists is checked in readQualityDebt.
 */
const expiry = described(
  { type: 'string', pattern: '^[0-9]{4}-[0-9]{2}-[0-9]{2}$' },
  'The day by which the debt is repaid, as YYYY-MM-DD. After that day the debt is no longer agreed and the guard holds new marks again.',
);
/**
 * Only the current version is offered to the agent. The shape for version 1 further down reuses
 * what, owner and expiry, so a change to those three also changes which stored plans can still be
 * read.
 */
const entry = recordShape({
  target: TARGET_SHAPE,
  what,
  why: sentence('Why a permanent solution is impossible now.'),
  consequences: sentence(
    'What the temporary code costs while it lives: what may break, what is slower or unsafe.',
  ),
  owner,
  expiry,
  removeWhen: sentence('The sign by which the temporary code is removed: what must become true first.'),
});
const MARKS = fileKinds.debtMarks.map((mark) => `${mark}:`).join(', ');

export const schema = schemaDocument(
  'VARNOLT:TASK_QUALITY_DEBT:2',
  'Optional register of agreed temporary debt for this task: which files will carry a debt mark, why it cannot be permanent now, what it costs, who owns it, by when and by which sign it is removed. OMIT debt entirely unless the plan leaves something temporary — a plan without it is accepted, and a new debt mark in code is then held by the guard until the plan declares it and the human confirms.',
  recordShape({
    version: described({ type: 'integer', const: 2 }, 'Format version of this debt register. Always 2.'),
    items: described(
      listShape(entry, 1, 64),
      `One entry per file that will carry a debt mark after this task — a comment line that opens with one of ${MARKS}. A file may appear only once.`,
    ),
  }),
);

const version2 = lazyValidator<QualityDebt>(schema);
// The journal replays stored plans, older ones among them. Such an entry declares no debt any more.
const version1 = lazyValidator<QualityDebt>(
  recordShape({
    version: { const: 1 },
    items: listShape(recordShape({ target: TARGET_SHAPE, what, owner, expiry }), 1, 64),
  }),
);

/**
 * Version 2 is tried first; version 1 is accepted for reading only, since debtState gives its
 * entries no effect.
 */
const isRegister = (value: unknown): value is QualityDebt => version2()(value) || version1()(value);

export const readQualityDebt = (input: unknown): QualityDebt =>
  readRegister(input, isRegister, 'TASK_QUALITY_DEBT', (item) => {
    // A 30th of February passes the pattern but is no real day. The date then either rolls over
    // into March or is invalid, where toJSON gives null; in both cases the text differs from the
    // expiry and the part is refused.
    const day = new Date(`${item.expiry}T00:00:00Z`);
    if (day.toJSON()?.slice(0, 10) !== item.expiry) refusePart('TASK_QUALITY_DEBT_EXPIRY');
  });

/** `today` is the day in UTC as YYYY-MM-DD; a debt stays agreed through its last day. */
export function debtState(
  register: QualityDebt | null | undefined,
  projectRoot: unknown,
  target: unknown,
  today?: string,
): DebtState {
  // A register of version 1 ends here as if it were absent, whatever its entries say.
  const item = register?.version === 2 ? registerEntryFor(register, projectRoot, target) : null;
  if (!item) return 'NOT_DECLARED';
  // On the expiry day itself the two texts are equal, so the debt is still DECLARED; the next day
  // it is EXPIRED. Without today the expiry is not looked at, and any entry found counts as
  // DECLARED.
  return today !== undefined && today > item.expiry ? 'EXPIRED' : 'DECLARED';
}
