// The line beside an engine's answer that counts the requirements of its task.
import { TASK_STATUS_ROUTE_ID } from '../../control-core/routes/service-routes.ts';
import { getClaimTemplate } from '../../control-core/truthfulness/claim-template-catalog.ts';
import type { UiLang } from '../../shared/ui-lang.ts';
import { type TemplatedAnswer, templatedAnswer } from './templated-answer.ts';

export const OPERATION = 'OPERATION-REPORT-TASK-EVIDENCE-V1';
export const ROUTE = TASK_STATUS_ROUTE_ID;
/** The fields of the receipt that confirms the line. */
type TaskStatusFields = Readonly<{
  requirementCount: number;
  evidencedCount: number;
  blockedCount: number;
  state: 'EVIDENCED' | 'OPEN' | 'NO_PLAN' | 'UNKNOWN';
}>;

/** Each case has a sentence of its own, so that it names no number that says nothing. */
function caseOf({ state, requirementCount, evidencedCount, blockedCount }: TaskStatusFields): string {
  if (state !== 'OPEN') return state;
  if (blockedCount > 0) return 'POSTPONED';
  return evidencedCount < requirementCount ? 'OPEN' : 'PENDING';
}

function templateOf(lang: UiLang, fields: TaskStatusFields) {
  const templateRef = `TEMPLATE-TASK-EVIDENCE-STATUS-${lang.toUpperCase()}-${caseOf(fields)}-V1`;
  const { rendered } = getClaimTemplate(templateRef);
  const shown = Object.entries(fields).filter(([field]) => rendered.includes(field));
  return { templateRef, parameters: Object.fromEntries(shown) };
}

export const buildTaskStatus = (
  fields: TaskStatusFields,
  materialRef: string,
  materialRevision: number,
  lang: UiLang = 'ru',
): TemplatedAnswer =>
  templatedAnswer(
    {
      'CLAIM-TASK-STATUS': {
        ...templateOf(lang, fields),
        reportRoles: ['NEXT_STEP', 'REMAINING_WORK', 'RESULT'],
      },
    },
    materialRef,
    materialRevision,
  );
