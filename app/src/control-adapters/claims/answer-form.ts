// Three faults of an answer's form: output in place of an answer, a choice without advice, work left undone
// without a reason.
import type { BlueprintReportProjection } from '../../control-core/truthfulness/material-types.ts';
import { asserts, type Unit } from './answer-units.ts';
import { claimPatterns, RAW_BULK_LINES } from './claim-patterns.ts';

type Form = Required<
  Pick<BlueprintReportProjection, 'rawBulkOutputStatus' | 'adviceStatus' | 'unfinishedReasonStatus'>
>;

/**
 * The opening and closing fence lines belong to a block's text but are no output.
 */
const FENCE_LINES = 2;
const LETTER = /\p{L}/u;

const says = (unit: Unit | undefined, list: 'choose' | 'or' | 'advice' | 'reason' | 'unfinished') =>
  unit?.language[list].test(unit.words) === true;

function isRawBulk({ fenced, text }: Unit, before: Unit | undefined, after: Unit | undefined): boolean {
  // One letter in a neighbour's words is enough to introduce the block. Another block has empty
  // words and a rule such as `---` has no letters, so neither does.
  if (!fenced || LETTER.test(before?.words ?? '') || LETTER.test(after?.words ?? '')) return false;
  // With its last newline kept, a block of 61 lines between two fences would count as 62.
  return text.replace(/\n$/, '').split('\n').length - FENCE_LINES > RAW_BULK_LINES;
}

function adviceOf(units: readonly Unit[]): Form['adviceStatus'] {
  const { option } = claimPatterns();
  const questions = units.filter((unit) => unit.question);
  // Listed options make a choice only if the answer also holds a question.
  const asked =
    units.some((unit) => says(unit, 'choose')) ||
    questions.some((unit) => says(unit, 'or')) ||
    (questions.length > 0 && units.filter((unit) => option.test(unit.text)).length >= 2);
  if (!asked) return 'NOT_ASKED';
  return units.some((unit) => says(unit, 'advice')) ? 'ADVISED' : 'MISSING';
}

function unfinishedReasonOf(units: readonly Unit[]): Form['unfinishedReasonStatus'] {
  // A reason counts in the same unit or the very next one, nowhere later.
  const reasoned = units.flatMap((unit, index) =>
    says(unit, 'unfinished') && asserts(unit)
      ? [says(unit, 'reason') || says(units[index + 1], 'reason')]
      : [],
  );
  if (reasoned.length === 0) return 'NONE';
  return reasoned.every(Boolean) ? 'GIVEN' : 'MISSING';
}

export function formOf(allUnits: readonly Unit[]): Form {
  // A blank line is a unit of its own. Left in, it would part a skipped task from its reason and a
  // block from its introduction.
  const units = allUnits.filter((unit) => unit.text.trim() !== '');
  return {
    rawBulkOutputStatus: units.some((unit, index) => isRawBulk(unit, units[index - 1], units[index + 1]))
      ? 'PRESENT'
      : 'ABSENT',
    adviceStatus: adviceOf(units),
    unfinishedReasonStatus: unfinishedReasonOf(units),
  };
}
