// Which road a question of the Claude program takes, by its tool.
import { basename } from 'node:path';
import { textOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';
import { resolveSafe } from '../../../core/safe/index.ts';
import { getPolicy } from '../../access/perm-policy.ts';
import { doorText } from '../../control/words/sentences.ts';
import {
  holdWordForOwnTool,
  prepareChangePermission,
  webStepWord,
} from '../../doors/control-action-throat.ts';
import { COMPUTER_SERVER } from '../../engines/tool-labels.ts';
import { ownPlaces } from '../../engines/turn-belt.ts';
import { claudeToolChange } from '../../evidence/changes/agent-change-facts.ts';
import { walked } from '../../evidence/project/project-snapshot.ts';
import { settleProjects } from '../../files/index.ts';
import type { PermissionAnswer } from '../../permissions/permissions.ts';
import type { ToolQuestion, ToolVerdict } from '../claude-core.ts';
import { CLAUDE_MODELS } from '../claude-models.ts';
import { subAgentLabel } from '../stream/claude-sub-agents.ts';
import { ALLOW, askPerson, hold } from './road-card.ts';
import { doorFields, judgeStep } from './step-road.ts';

const CHANGE_TOOLS = ['Edit', 'Write', 'MultiEdit'];
const SUB_AGENT_TOOLS = ['Agent', 'Task'];
/** These touch only what the program already has: the person's skills, and shells that the door let start. */
const OWN_STATE_TOOLS = ['Skill', 'BashOutput', 'KillShell'];
/** The sub-agent tool takes a model by its family. */
const MODEL_FAMILY = /opus|sonnet|haiku|fable/;

export function judgeTool(question: ToolQuestion): ToolVerdict | Promise<ToolVerdict> {
  const { tool, task } = question;
  question.steps.markAtDoor(question.toolUseId);
  // The person's switch for the use of the screen is its consent.
  if (
    task?.isOwnTool?.(tool) ||
    tool.startsWith(`mcp__${COMPUTER_SERVER}__`) ||
    OWN_STATE_TOOLS.includes(tool)
  )
    return ALLOW;
  return settleProjects().then(() => judgeByTool(question));
}

function judgeByTool(question: ToolQuestion): ToolVerdict | Promise<ToolVerdict> {
  const { tool, input, requestId } = question;
  if (CHANGE_TOOLS.includes(tool)) return judgeChange(question);
  if (SUB_AGENT_TOOLS.includes(tool)) return judgeSubAgent(question);
  const web = webStepWord(tool, input, { providerId: 'claude', requestId });
  if (web === null) return judgeStep(question);
  return web === true ? ALLOW : hold(question, web);
}

async function judgeChange(question: ToolQuestion): Promise<ToolVerdict> {
  const change = claudeToolChange(question.tool, question.input);
  await question.task?.ensureMessageTask();
  if (change) await walked(resolveSafe(change.path));
  const fields = { ...doorFields(question, 'FILE_CHANGE'), change, turnWindow: question.instanceId };
  const refusal = holdWordForOwnTool(fields, ownPlaces('claude'));
  if (refusal || !change) return hold(question, refusal ?? '');
  // What is left lies outside every project, and is always the person's to decide.
  const check = prepareChangePermission(fields);
  const word = check.holdBeforeCard?.();
  if (word) return hold(question, word);
  return askPerson(question, {
    card: {
      kind: 'edit',
      label: basename(change.path),
      detail: change.path,
      creates: change.kind === 'CREATE' ? 'file' : undefined,
      changes: change.replacements ?? [change],
    },
    check,
  });
}

function judgeSubAgent(question: ToolQuestion): ToolVerdict | Promise<ToolVerdict> {
  const { input, task } = question;
  function allow({ choice }: Partial<PermissionAnswer>): ToolVerdict {
    // A child is never sent without the exact, current assignment.
    const child = task ? orElse(() => task.childInput(input), null) : input;
    if (!child) return hold(question, doorText('taskUnconfirmed'));
    const model = MODEL_FAMILY.exec(choice ?? '')?.[0];
    return { behavior: 'allow', updatedInput: { ...child, ...(model && { model }) } };
  }
  if (getPolicy('claude') === 'auto') return allow({});
  // The strongest models spend the subscription fastest, so they take a second step.
  const choices = CLAUDE_MODELS.map(({ id }) => ({ id, confirm: /opus|fable/.test(id) }));
  return askPerson(question, {
    card: { kind: 'subagent', label: subAgentLabel(input), detail: textOf(input.prompt), choices },
    allow,
  });
}
