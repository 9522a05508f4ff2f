// Whether the target lies inside the confirmed plan, and whether the turn received the brief of its area.
import { closedList, oneOf } from '../reports/facts.ts';
import type { ContextFacts } from './context-facts.ts';

export const PLAN_SCOPE_STATES = closedList('NOT_APPLICABLE', 'IN_SCOPE', 'NOT_IN_SCOPE');
export const AREA_BRIEF_STATES = closedList('NOT_APPLICABLE', 'SERVED', 'UNREAD');
export type PlanScopeState = (typeof PLAN_SCOPE_STATES)[number];
export type AreaBriefState = (typeof AREA_BRIEF_STATES)[number];

export const NAVIGATION_RULES = {
  planScopeState: oneOf(PLAN_SCOPE_STATES),
  areaBriefState: oneOf(AREA_BRIEF_STATES),
};

export const navigationWords = (facts: ContextFacts) => ({
  planScopeState: facts.planScopeState ?? 'NOT_APPLICABLE',
  areaBriefState: facts.areaBriefState ?? 'NOT_APPLICABLE',
});
