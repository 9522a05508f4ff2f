/** The twelve guards, in the order of the guard registry. */
export const GUARD_IDS = Object.freeze([
  'G01_INTENT_TASK_STATE',
  'G02_REQUIREMENTS',
  'G03_ARCHITECTURE_IMPACT',
  'G04_REPOSITORY_DUPLICATE',
  'G05_STRUCTURE_DOCUMENTATION',
  'G06_IMPLEMENTATION_QUALITY',
  'G07_SECURITY_PROTECTED',
  'G08_VERIFICATION_COMPLETION',
  'G09_LOOP_ROOT_CAUSE',
  'G10_CONTEXT_NAVIGATION',
  'G11_COMMUNICATION',
  'G12_VALUE_SCOPE',
] as const);

/**
 * The union follows from the literal list, so an id added there widens this type by itself.
 */
export type GuardId = (typeof GUARD_IDS)[number];

/**
 * Compares strictly, so a number, null or another letter case gives false.
 */
export const isGuardId = (value: unknown): value is GuardId => GUARD_IDS.some((id) => id === value);
