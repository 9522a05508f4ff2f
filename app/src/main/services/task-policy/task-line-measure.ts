// The plan's own measures of length for files of code: the only way to raise a file's measure.
import fileKinds from '../../../../data/control/file-kinds.json' with { type: 'json' };
import { readRegister, registerEntryFor, TARGET_SHAPE } from './file-register.ts';
import { described, lazyValidator, listShape, recordShape, schemaDocument, wordsShape } from './plan-part.ts';

export interface LineMeasures {
  readonly version: 1;
  readonly items: readonly { readonly target: string; readonly lines: number; readonly why: string }[];
}

/**
 * Becomes part of the schema's description below, so the figures that the agent reads follow the
 * data file and cannot drift from it.
 */
const KIND_MEASURES = Object.entries(fileKinds.measureLinesByKind)
  .map(([kind, lines]) => `${kind} — ${lines}`)
  .join(', ');

const entry = recordShape({
  target: TARGET_SHAPE,
  lines: described(
    { type: 'integer', minimum: 1, maximum: 100_000_000 },
    'The number of lines the file may not exceed. A change that leaves it longer than this and longer than it was is held.',
  ),
  why: described(
    wordsShape(4096),
    'Why this file needs this measure rather than a new module — the user decides on the card.',
  ),
});

/**
 * The description is what the agent goes by when it fills in the plan. The list takes 1 to 64
 * entries, so a plan without measures leaves the register out instead of sending an empty one.
 */
export const schema = schemaDocument(
  'VARNOLT:TASK_LINE_MEASURE:1',
  `Optional measures of length for files of code of this task. Without an entry a file of code keeps the measure of the project's own record of ceilings (${fileKinds.projectMeasureRecord.path}) when the project keeps one for it, otherwise ${fileKinds.measureLines} lines (${KIND_MEASURES}): new code goes into a new module, named and connected, proposed to the user first. An entry here is the only way to raise a measure, and only by the user's word on the card of the plan. OMIT lineMeasures unless the user has agreed to a different measure for a named file.`,
  recordShape({
    version: described({ type: 'integer', const: 1 }, 'Format version of this register. Always 1.'),
    items: described(
      listShape(entry, 1, 64),
      'One entry per file of code whose measure of length this plan sets. A file may appear only once.',
    ),
  }),
);

const validator = lazyValidator<LineMeasures>(schema);

/**
 * Takes unknown input and checks it against the same schema that the agent is given. The validator
 * is asked for at each read, not when the module loads.
 */
export const readLineMeasures = (input: unknown): LineMeasures =>
  readRegister<LineMeasures>(input, validator(), 'TASK_LINE_MEASURE');

/**
 * Null covers both a plan without this register and a file without an entry. It does not mean that
 * there is no limit: by the schema's text the project's own record or the general measure then
 * applies.
 */
export const lineMeasureFor = (
  register: LineMeasures | null | undefined,
  projectRoot: unknown,
  target: unknown,
): number | null => registerEntryFor(register, projectRoot, target)?.lines ?? null;
