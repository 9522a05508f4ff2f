// Names the guards, rules, checks and sinks that judge a route. `selection-verifier.ts` derives them again from
// other inputs; the two share no code on purpose, so that one can catch the other.
import { refuseAdmission } from '../records/control-core-error.ts';
import { frozenNullRecordOf } from '../records/inert-record.ts';
import { isSealedRecord } from '../records/sealed-values.ts';
import type { CompiledBundleState } from './compiled-rule-bundle.ts';

const MUTATION_ACTION_TYPES = ['CREATE', 'MODIFY'];

/** What is read of a route binding. */
export interface SelectedRoute {
  readonly routeBindingId: string;
  readonly actionType: string;
  readonly targetRef: string;
  readonly engineId: string | null;
}

/** The rule set travels beside this record: the pinned protocol has no field for it. */
export interface RouteSelection extends SelectedRoute {
  readonly guardRefs: readonly string[];
  readonly checkRefs: readonly string[];
  readonly sinkRefs: readonly string[];
  readonly selectionPolicy: string;
  readonly applicability: 'G11_TEXT_ACTION' | 'MUTATION_NOT_G11_TEXT' | 'MEDIA_BOUNDARY_NOT_G11_TEXT';
  readonly authorityPolicy: string;
}

function isTextAction(bundle: CompiledBundleState, route: SelectedRoute): boolean {
  if (!isSealedRecord(bundle) || !isSealedRecord(route))
    refuseAdmission(
      'CONTROL_SELECTOR_INPUT_INVALID',
      'Selector requires one admitted bundle and static route.',
    );
  return route.actionType === 'ANSWER_USER';
}

export function selectRoute(bundle: CompiledBundleState, route: SelectedRoute): RouteSelection {
  const isText = isTextAction(bundle, route);
  const { guardRef, blockingCheckRefs, styleCheckRef } = bundle.g11Links;
  const otherwise = MUTATION_ACTION_TYPES.includes(route.actionType)
    ? 'MUTATION_NOT_G11_TEXT'
    : 'MEDIA_BOUNDARY_NOT_G11_TEXT';
  return frozenNullRecordOf({
    routeBindingId: route.routeBindingId,
    actionType: route.actionType,
    targetRef: route.targetRef,
    engineId: route.engineId,
    guardRefs: Object.freeze(isText ? [guardRef] : []),
    checkRefs: Object.freeze(isText ? [...blockingCheckRefs, styleCheckRef].sort() : []),
    sinkRefs: Object.freeze([route.targetRef]),
    selectionPolicy: 'ACTION_ROUTED_ENGINE_INVARIANT',
    applicability: isText ? 'G11_TEXT_ACTION' : otherwise,
    authorityPolicy: 'NO_ACTION_AUTHORITY',
  });
}

export const selectRuleRefs = (bundle: CompiledBundleState, route: SelectedRoute): readonly string[] =>
  Object.freeze(isTextAction(bundle, route) ? [...bundle.g11Links.ruleRefs] : []);
