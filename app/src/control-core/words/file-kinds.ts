// What the workspace takes a file for, by its extension: lower case, with the dot.
import data from '../../../data/control/file-kinds.json' with { type: 'json' };

export const DOCUMENT_KINDS: ReadonlySet<string> = new Set(data.documentKinds);
/** The kinds that the quality look can parse. */
export const QUALITY_KINDS: ReadonlySet<string> = new Set(data.qualityKinds);
/** The kinds that carry a measure of length. */
export const MEASURED_KINDS: ReadonlySet<string> = new Set(data.measuredKinds);

export const MEASURE_LINES = data.measureLines;
export const MEASURE_LINES_BY_KIND: Readonly<Record<string, number>> = data.measureLinesByKind;
export const DOCUMENT_MEASURE_WORDS = data.documentMeasureWords;

/** Words that, before a colon at the start of a comment line, mark code as temporary. */
export const DEBT_MARKS: readonly string[] = data.debtMarks;

/** Where a project may keep its own ceilings of length. */
export const PROJECT_MEASURE_RECORD: {
  readonly path: string;
  readonly field: string;
  readonly unmeasured: readonly string[];
} = data.projectMeasureRecord;
