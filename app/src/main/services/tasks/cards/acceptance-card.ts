import { t } from '../../../core/i18n.ts';
import { runChangesForReview } from '../../evidence/runs/native-run-check.ts';
import {
  confirmedProposal,
  fail,
  type Requirement,
  type TaskAggregate,
  type TaskPresentation,
} from '../contract/task-contract.ts';
import { askHuman, type HumanAnswer } from './ask-human.ts';
import { blocks, heading, lines, words } from './card-text.ts';

/** The requirement, while it can be accepted: the plan is confirmed and nothing of the task still runs. */
export function acceptable(task: TaskAggregate, id: string): Requirement {
  const requirement = confirmedProposal(task)?.plan.requirements.find((one) => one.id === id);
  return requirement && task.pendingActionCount === 0 ? requirement : fail('TASK_ACCEPTANCE_UNAVAILABLE');
}

/** A card gives an agent's words no look, so the marks of one go: bold, a picture, the fence of a code block. */
const withoutMarks = (text: string): string =>
  text
    .replace(/(?<![\w*])\*\*(?=\S)(.+?)\*\*(?![\w*])/g, '$1')
    // The person can open it before they accept.
    .replace(/!\[([^\]\n]*)\]\(([^)\n]*)\)/g, (_image, caption: string, path: string) =>
      [caption, path && !path.startsWith('data:') && `\`${path}\``].filter(Boolean).join(': '),
    )
    .replace(/^```.*\n/gm, '');

/** The result, what the task's runs did to files, and one mark for each requirement. */
export function requestReview(
  task: TaskAggregate,
  ids: readonly string[],
  resultText: string,
  presentation: TaskPresentation,
): Promise<HumanAnswer | undefined> {
  const runs = runChangesForReview(task.taskId);
  const checklist = ids.map((id) => ({ id, label: acceptable(task, id).text }));
  const result = lines(
    heading(t('main.control.acceptanceResult')),
    words(withoutMarks(resultText), { look: 'prose' }),
  );
  const unmade = presentation.unmade?.join('\n');
  const review = blocks(result, ...[unmade, runs].map((told) => told && words(told, { look: 'prose' })));
  const asking = { ...presentation, stale: 'TASK_ACCEPTANCE_STALE' };
  return askHuman(asking, t('main.control.acceptanceCard'), review, checklist);
}
