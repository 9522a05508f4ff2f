/*
 * Checks how raw facts about a proposed file change turn into the closed words of a context
 * report, and what is refused on the way. Small builders make a valid set of facts and each row
 * overrides what it is about; `sealed` then sends them through `readContextSignals` and
 * `sealContextReport`. One table covers the derived words, a second the facts that the reader
 * refuses, a third the words that only sealing refuses. The last table tests `nameStem` by itself.
 */
import { expect, test } from 'vitest';
import { testCapability } from '../testing/graph.ts';
import { assertContextReport } from '../trust/schema-capability-state.ts';
import { nameStem } from '../words/names.ts';
import { readContextSignals, sealContextReport, verifyContextReportIdentity } from './context-report.ts';

/**
 * Two different revisions: a read marked `now` matches the `currentRevision` of the builders, one
 * marked `earlier` is stale.
 */
const [now, earlier] = ['a'.repeat(64), 'b'.repeat(64)];
/**
 * Overrides are spread last and win. With none given there is no `read`, which is the case of a
 * file never read.
 */
const edit = (more = {}) => ({
  proposalKind: 'EDIT',
  targetName: 'a.ts',
  currentRevision: now,
  ...more,
});
const create = (more = {}) => edit({ proposalKind: 'CREATE', ...more });
/**
 * The file counts as partly read with a `readEnd` of 0, so a positive answer has to come from the
 * confirmed ranges. Ranges 0-12 and 25-45 cover the parts 30-40 and 0-10. An end of 90 for a part
 * that stops at 80 covers nothing, and neither do two ranges that meet at 50, although 60-80 lies
 * within the second. The one `revision` goes into both reads.
 */
const partly = (
  ranges: number[][],
  fragmentRanges: number[][] | null,
  fragmentEnd: number | null,
  revision = now,
) =>
  edit({
    read: { fullFile: false, readEnd: 0, revision },
    confirmedRead: { revision, ranges },
    fragmentRanges,
    fragmentEnd,
  });
const scanned = (more: object) => ({ state: 'SCANNED', ...more });
/**
 * Before and after are kept apart because only growth is reported: 3 to 5 foreign writes give 2
 * new ones, while 5 to 3 debt marks give 0 and not -2.
 */
const unchanged = { before: 0, after: 0 };
/**
 * Starts from a scan without findings, so that a row shows the effect of the one thing it changes.
 */
const quality = (more: object) =>
  scanned({
    syntaxErrors: 0,
    foreignWrites: unchanged,
    debtMarks: unchanged,
    exportsChanged: false,
    consumers: { state: 'NOT_NEEDED', paths: [] },
    ...more,
  });
/**
 * The overlap is listed twice on purpose: paths are counted once, giving 1 candidate, whereas the
 * second definitions are added up, 1 + 1 = 2.
 */
const duplicates = scanned({
  symbols: ['/p/UTIL.ts'],
  secondDefinitions: [1, 1],
  overlaps: [{ path: '/p/o.ts' }, { path: '/p/o.ts' }],
});
/**
 * The planned path is a link target that does not count as broken: of `/p/planned.md` and
 * `/p/lost.md` only the latter is left, hence 1.
 */
const law = { homeState: 'WITHIN', mapState: 'LISTED', planned: ['/p/planned.md'] };
/**
 * `forged` is laid over the words after they were derived. That is how a row gets a contradiction
 * past the reader and up to the check made on sealing.
 */
const sealed = (facts: object, forged = {}) =>
  sealContextReport({ actionRef: 'ACTION-1', actionRevision: 1, ...readContextSignals(facts), ...forged });
const refusal = expect.objectContaining({ code: 'CONTEXT_REPORT_INPUT_INVALID' });
const covered = (fragmentWithinReadPortion: boolean) => ({
  targetReadState: 'READ_PARTIALLY',
  fragmentWithinReadPortion,
});

// A row is its name, the facts and the words expected from them. Line counts follow the delta but
// stop at zero: 480 + 30 gives 510, 480 - 600 gives 0, and a delta of 0.5 gives null. Link counts
// stop at 512, so 600 links are reported as 512.
test.each<[string, object, object]>([
  [
    'a file never read',
    edit(),
    { targetReadState: 'NOT_READ', revisionState: 'UNKNOWN', fragmentWithinReadPortion: false },
  ],
  [
    'a stale read',
    edit({ read: { fullFile: true, readEnd: 9, revision: earlier } }),
    { targetReadState: 'READ_FULLY', revisionState: 'STALE', fragmentWithinReadPortion: true },
  ],
  [
    'parts inside what was read',
    partly(
      [
        [0, 12],
        [25, 45],
      ],
      [
        [30, 40],
        [0, 10],
      ],
      40,
    ),
    covered(true),
  ],
  ['the prefix that a patch reaches', partly([[0, 120]], null, 80), covered(true)],
  [
    'a part beyond it',
    partly(
      [[0, 12]],
      [
        [0, 10],
        [30, 40],
      ],
      40,
    ),
    covered(false),
  ],
  ['stretches of another revision', partly([[0, 120]], [[40, 80]], 80, earlier), covered(false)],
  [
    'stretches that touch',
    partly(
      [
        [0, 50],
        [50, 120],
      ],
      [[60, 80]],
      80,
    ),
    covered(false),
  ],
  ['parts that disagree with their end', partly([[0, 120]], [[40, 80]], 90), covered(false)],
  ['a change without a place', partly([[0, 120]], null, null), covered(false)],
  [
    'looks that were not handed in',
    create({ targetName: 'a.md' }),
    {
      siblingScanState: 'SCAN_FAILED',
      documentMapState: 'SCAN_FAILED',
      definitionScanState: 'SCAN_FAILED',
      qualityScanState: 'UNKNOWN',
      homeLawState: 'NO_LAW',
      sameNameSiblings: null,
      lineMeasure: null,
    },
  ],
  [
    'a missing folder',
    create({ siblings: { state: 'PARENT_MISSING' }, lineDelta: 12 }),
    { sameNameSiblings: 0, targetLines: null, proposedLines: 12 },
  ],
  [
    'names beside a new document',
    create({
      targetName: 'report.txt',
      siblings: scanned({ names: ['Report.TXT ', 'report (2).txt', 'Report-copy.md', 'report2.txt'] }),
    }),
    { sameNameSiblings: 1 },
  ],
  [
    'a folder named like a document',
    create({
      proposalKind: 'CREATE_DIRECTORY',
      targetName: 'notes.md',
      siblings: scanned({ names: ['a.md'] }),
      duplicates,
      lineDelta: 1,
    }),
    {
      homeLawState: 'NOT_APPLICABLE',
      definitionScanState: 'NOT_APPLICABLE',
      qualityScanState: 'NOT_APPLICABLE',
      proposedLines: null,
    },
  ],
  [
    'a file that grows',
    edit({ lines: 480, lineDelta: 30 }),
    { targetLines: 480, proposedLines: 510, lineMeasure: 500 },
  ],
  [
    'a style sheet that shrinks',
    edit({ targetName: 'a.css', lines: 480, lineDelta: -600 }),
    { proposedLines: 0, lineMeasure: 800 },
  ],
  [
    'a measure of the project',
    edit({ lineMeasure: 1200, lines: 1, lineDelta: 0.5 }),
    { lineMeasure: 1200, proposedLines: null },
  ],
  ['a file kept without a measure', edit({ lineMeasure: 'UNMEASURED' }), { lineMeasure: null }],
  [
    'a new document',
    create({
      targetName: 'a.md',
      documentLaw: law,
      document: scanned({
        links: 600,
        brokenPaths: ['/p/planned.md', '/p/lost.md'],
        twins: ['/p/t.md', '/p/t.md'],
        wordsAfter: 7,
      }),
    }),
    {
      homeLawState: 'WITHIN',
      documentLinks: 512,
      documentLinksBroken: 1,
      documentWordsAfter: 7,
      documentWordMeasure: 500,
    },
  ],
  [
    'an edited document without its resulting text',
    edit({ targetName: 'a.md', documentLaw: law, document: { wordsBefore: 3 } }),
    { homeLawState: 'NOT_APPLICABLE', documentLinks: null, documentWordsBefore: 3 },
  ],
  [
    'an overlap that was read, without a plan',
    edit({ duplicates, readDuplicatePaths: ['/p/o.ts'] }),
    {
      secondDefinitions: 2,
      overlapCandidates: 1,
      overlapCandidatesResolved: 1,
      receiptCandidates: null,
    },
  ],
  [
    'a receipt that names all but the overlap',
    create({
      duplicates,
      readDuplicatePaths: ['/p/o.ts'],
      siblings: scanned({ names: ['a_v2.ts'] }),
      searchReceipt: { state: 'PRESENT', paths: ['/p/a_v2.ts'], names: ['util.ts'] },
    }),
    { receiptCandidates: 3, receiptCandidatesNamed: 2, overlapCandidatesResolved: 0 },
  ],
  [
    'a search that stopped',
    edit({ duplicates: { state: 'SCAN_LIMIT' }, searchReceipt: { state: 'ABSENT', paths: [], names: [] } }),
    { definitionScanState: 'SCAN_LIMIT', searchReceiptState: 'NOT_APPLICABLE' },
  ],
  [
    'old and new debt',
    edit({
      debtState: 'DECLARED',
      quality: quality({ foreignWrites: { before: 3, after: 5 }, debtMarks: { before: 5, after: 3 } }),
    }),
    { newForeignStateWrites: 2, newDebtMarks: 0, debtState: 'DECLARED', consumerScanState: 'NOT_APPLICABLE' },
  ],
  [
    'changed exports that nobody followed',
    edit({ quality: quality({ exportsChanged: true }) }),
    { consumerScanState: 'SCAN_FAILED', consumerFiles: null },
  ],
  [
    'consumers',
    edit({
      readConsumerPaths: ['/b'],
      quality: quality({ exportsChanged: true, consumers: scanned({ paths: ['/a', '/b', '/a'] }) }),
    }),
    { consumerFiles: 2, consumerFilesRead: 1 },
  ],
  [
    'a language that is not parsed',
    edit({ targetName: 'a.py', debtState: 'DECLARED' }),
    { qualityScanState: 'NOT_APPLICABLE', debtState: 'NOT_DECLARED' },
  ],
])('%s', (_name, facts, words) => {
  const report = sealed(facts);
  // Only the words named in the row are compared; the others may take any value.
  expect(report).toMatchObject(words);
  // Has no result to compare: the row fails if this raises.
  assertContextReport(testCapability(), report);
  // The second report is a copy with one word replaced and its old hash kept, which must be enough
  // to fail verification.
  expect([report, { ...report, recoveryState: 'COMPLETE' }].map(verifyContextReportIdentity)).toEqual([
    true,
    false,
  ]);
});

// Apart from the fact under test each row is well formed, so the refusal can be put down to that
// fact. Here the reader alone has to refuse; nothing is sealed.
test.each([
  edit({ proposalKind: 'MOVE' }),
  edit({ read: { fullFile: true } }),
  edit({ recoveryState: 'MAYBE' }),
  edit({ debtState: 'MAYBE' }),
  edit({ quality: quality({ syntaxErrors: 513 }) }),
  edit({ targetName: 'a.md', document: { links: null, brokenPaths: [] } }),
  edit({ duplicates: { ...duplicates, overlaps: [{}] } }),
  create({ siblings: scanned({ names: [1] }) }),
])('a malformed fact is refused (%#)', (facts) => {
  expect(() => readContextSignals(facts)).toThrow(refusal);
});

// The first two rows forge nothing: the reader passes the odd brief state and the sum of
// 100,000,001 lines on, and sealing refuses them. The others replace a derived word, such as 2
// resolved overlaps where the facts hold 1 distinct path.
test.each([
  [edit({ areaBriefState: 'MAYBE' }), {}],
  [edit({ lines: 100_000_000, lineDelta: 1 }), {}],
  [edit({ targetName: 'a.md' }), { homeLawState: 'WITHIN' }],
  [edit(), { targetReadState: 'NEW_FILE' }],
  [edit(), { syntaxErrors: 0 }],
  [edit({ duplicates }), { overlapCandidatesResolved: 2 }],
  [create(), { siblingScanState: 'SCANNED' }],
])('words that disagree are not sealed (%#)', (facts, forged) => {
  // Needed because `sealed` calls the reader too and both refuse with the same code. Without this
  // line a refusal by the reader would pass for one by the seal.
  expect(readContextSignals(facts)).toBeDefined();
  expect(() => sealed(facts, forged)).toThrow(refusal);
});

// Copy marks and versions are dropped even when stacked, as in `report_v3 (2)`, and letters are
// lowered beyond ASCII as well. A digit that belongs to the word stays, as in `глава2`, and so
// does a name that only starts like a copy mark, `copybook`. The leading dot of `.env` does not
// begin an extension.
test.each([
  ['Отчёт (2).md', 'отчёт'],
  ['отчёт-копия.txt', 'отчёт'],
  ['copy of plan.md', 'plan'],
  ['report_v3 (2).txt', 'report'],
  ['глава2.md', 'глава2'],
  ['copy (2).txt', 'copy (2)'],
  ['.env', '.env'],
  ['copybook.md', 'copybook'],
])('the stem of %s is %s', (name, stem) => expect(nameStem(name)).toBe(stem));
