// Whether the turn received the brief of the target's area.
import { closedList, oneOf } from '../reports/facts.ts';
import type { ContextFacts } from './context-facts.ts';

const AREA_BRIEF_STATES = closedList('NOT_APPLICABLE', 'SERVED', 'UNREAD');
export type AreaBriefState = (typeof AREA_BRIEF_STATES)[number];

export const NAVIGATION_RULES = {
  areaBriefState: oneOf(AREA_BRIEF_STATES),
};

export const navigationWords = (facts: ContextFacts) => ({
  areaBriefState: facts.areaBriefState ?? 'NOT_APPLICABLE',
});
