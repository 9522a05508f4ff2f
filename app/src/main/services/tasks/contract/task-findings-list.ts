/*
 * Checks an unknown value as a list of findings, stops at the first bad entry, and returns the
 * same array, not a copy.
 */
import { fail, record, text } from '../../../core/task-values.ts';

/**
 * The rule text in `INVALID` spells this number out, so the two must change together.
 */
export const MAX_FINDINGS = 64;
export const FINDING_SEVERITIES = ['HIGH', 'MEDIUM', 'LOW'] as const;

export interface Finding {
  readonly severity: (typeof FINDING_SEVERITIES)[number];
  readonly text: string;
}

const INVALID = {
  at: 'findings',
  rule: 'Findings are a list of at most 64 records { severity: HIGH | MEDIUM | LOW, text }; an empty list is a clean review.',
};

export function findings(value: unknown): readonly Finding[] {
  if (!Array.isArray(value) || value.length > MAX_FINDINGS) fail('TASK_REVIEW_FINDINGS_INVALID', INVALID);
  const list = value as readonly Finding[];
  for (const finding of list) {
    record(finding, ['severity', 'text'], 'findings');
    if (!FINDING_SEVERITIES.includes(finding.severity)) fail('TASK_REVIEW_FINDINGS_INVALID', INVALID);
    text(finding.text);
  }
  return list;
}
