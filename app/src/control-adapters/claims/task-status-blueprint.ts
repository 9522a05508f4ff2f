// The line beside an engine's answer that counts the requirements of its task.
import { TASK_STATUS_ROUTE_ID } from '../../control-core/routes/service-routes.ts';
import type { UiLang } from '../../shared/ui-lang.ts';
import { type TemplatedAnswer, templatedAnswer } from './templated-answer.ts';

export const OPERATION = 'OPERATION-REPORT-TASK-EVIDENCE-V1';
export const ROUTE = TASK_STATUS_ROUTE_ID;
export const TEMPLATE = 'TEMPLATE-TASK-EVIDENCE-STATUS-V1';

/** Both the parameters of the template and the fields of the receipt that confirms it. */
export type TaskStatusFields = Readonly<{
  taskRevision: number;
  requirementCount: number;
  evidencedCount: number;
  blockedCount: number;
  state: 'EVIDENCED' | 'OPEN' | 'NO_PLAN' | 'UNKNOWN';
}>;

/** The words for a listed value are Russian, so in the other languages each state has a text of its own. */
function templateOf(lang: UiLang, { state, ...counts }: TaskStatusFields) {
  if (lang === 'ru') return { templateRef: TEMPLATE, parameters: { ...counts, state } };
  return {
    templateRef: `TEMPLATE-TASK-EVIDENCE-STATUS-${lang.toUpperCase()}-${state}-V1`,
    parameters: counts,
  };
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
