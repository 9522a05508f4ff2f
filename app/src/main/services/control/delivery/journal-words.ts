// The closed lists of the delivery journal.

/** Why a record exists. */
export const JOURNAL_REASONS = [
  'DELIVERED_AS_JUDGED',
  'DELIVERED_FAIL_OPEN',
  'DELIVERED_UNJUDGED',
  'CONTROL_GRAPH_UNAVAILABLE',
  'CONTROL_ROUTE_UNKNOWN',
  'HELD_DOOR_WORD',
  'WIRE_FAILURE',
  'STATUS_NOT_DELIVERED',
  'DELIVERED_AFTER_YELLOW_VERDICT',
  'OBSERVED_AFTER_DELIVERY',
  'TASK_TOOL_REFUSED',
  'OBSERVED_AFTER_RUN',
  'RUN_CHANGES_CHECKED',
  'STEP_PAST_DOOR',
  'WEB_STEP_FREE',
  'DESTRUCTION_BY_USER_WORD',
  'OUTSIDE_CHANGE_BY_USER_WORD',
] as const;

/** Where the bytes or the word went. */
export const HANDOFFS = [
  'HANDED_TO_LIVE_WINDOW',
  'WINDOW_GONE',
  'ALREADY_SHOWN_BY_STREAM',
  'HANDED_TO_MODEL',
  'MODEL_UNREACHABLE',
  'HANDED_TO_EXECUTOR',
  'NOT_HANDED',
] as const;

/**
 * The `as const` keeps each word as a literal type, so the types below are unions of exactly these
 * strings and a new word is added in the list alone.
 */
export const RUN_CHECK_STATES = ['COMPLETE', 'PARTIAL', 'NOT_CHECKED', 'REVERTED', 'KEPT'] as const;
export const RUN_CHECK_NOTES = [
  'NO_GIT',
  'KEPT_LIMIT',
  'IGNORED_LIMIT',
  'CLONE_LIMIT',
  'BACKGROUND',
  'NO_STEP_ID',
  'NO_ROOT',
  'SNAPSHOT_FAILED',
  'COMPARE_FAILED',
  'TURN_ENDED_BEFORE_RESULT',
  'CHANGED_AGAIN',
  'REVERT_FAILED',
] as const;
/**
 * These words serve as keys, not as values: RunCheckCounts takes one number for each of them.
 */
export const RUN_CHECK_COUNTS = [
  'judged',
  'held',
  'deleted',
  'unchecked',
  'ignored',
  'reverted',
  'skipped',
] as const;

export type JournalReason = (typeof JOURNAL_REASONS)[number];
export type Handoff = (typeof HANDOFFS)[number];
export type RunCheckState = (typeof RUN_CHECK_STATES)[number];
export type RunCheckNote = (typeof RUN_CHECK_NOTES)[number];
/**
 * Record makes every count required: an object with only `judged: 3` doesn't compile until the
 * other six are given too, even if they are 0. Readonly forbids later writes at compile time only.
 */
export type RunCheckCounts = Readonly<Record<(typeof RUN_CHECK_COUNTS)[number], number>>;
