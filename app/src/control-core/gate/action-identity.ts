// The bounds within which the gate's records name an action.
import { isActionRef, isPositiveInteger } from '../truthfulness/reference-forms.ts';

const ACTION_REF_MAX = 192;
const REVISION_MAX = 2_147_483_647;

export const isGateActionRef = (value: unknown): value is string =>
  isActionRef(value) && value.length <= ACTION_REF_MAX;

export const isGateRevision = (value: unknown): value is number =>
  isPositiveInteger(value) && value <= REVISION_MAX;
