import { refuseAdmission } from '../records/control-core-error.ts';

/** Every reader of a step's command refuses its input under this one code. */
export function refuseStepInput(message: string): never {
  return refuseAdmission('STEP_EFFECT_REPORT_INPUT_INVALID', message);
}

export const isWordList = (value: unknown): value is readonly string[] =>
  Array.isArray(value) && Array.from(value).every((word) => typeof word === 'string');
