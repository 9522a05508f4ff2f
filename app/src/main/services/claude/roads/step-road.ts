// A read, a shell line or an outside tool: the door first, then the mode, then the person.
import { isAbsolute } from 'node:path';
import { cmdParse } from '../../../../shared/cmd-parse.ts';
import { textOf } from '../../../../shared/values.ts';
import { agent } from '../../../core/i18n.ts';
import { isSecretFile, resolveSafe, toAbsolute } from '../../../core/safe/index.ts';
import { alwaysAsk, toolPathOperands } from '../../access/access-levels.ts';
import { commandBulkSafe, commandPlaces, commandTargetTaken } from '../../access/bulk-safe.ts';
import { getPolicy } from '../../access/perm-policy.ts';
import { secretsNamed, secretTestAt } from '../../access/secret-patterns.ts';
import { watchRun } from '../../doors/after-run/watch-run.ts';
import {
  holdWordForStep,
  prepareStepPermission,
  type StepFields,
  stepOnlyReads,
} from '../../doors/control-action-throat.ts';
import {
  computeGrantDir,
  grantChatRoot,
  outsideGrantPath,
  outsideReadable,
} from '../../engines/claude-cage.ts';
import { keptCopiesWord } from '../../engines/kept-copies.ts';
import { closedToShells, secretsIn } from '../../engines/project-secrets.ts';
import { toolLabel } from '../../engines/tool-labels.ts';
import { isHiddenInTurn, turnBelt } from '../../engines/turn-belt.ts';
import { taskReaders } from '../../engines/turn-task.ts';
import { callInputOf } from '../../evidence/turn/call-fingerprint.ts';
import { isWritablePath } from '../../files/index.ts';
import type { PermissionAnswer } from '../../permissions/permissions.ts';
import type { ToolQuestion, ToolVerdict } from '../claude-core.ts';
import { claudeWorkDir } from '../launch/claude-run-env.ts';
import { ALLOW, askPerson, type Card, hold } from './road-card.ts';

const READ_TOOLS = ['Read', 'Glob', 'Grep'];
/** `find /` shows the names of all that the person has. */
const LOOKS_EVERYWHERE = /\s["']?\/+\**["']?(?=[\s;|&)]|$)/;

/** What every door is told of a question. */
export function doorFields(
  { requestId, tool, input, callArgs, steps, readMap, userText, task }: ToolQuestion,
  kind: 'COMMAND' | 'FILE_CHANGE' | 'TOOL',
) {
  const readers = taskReaders(task, kind, { name: tool, input: callInputOf(tool, input) ?? null });
  return { providerId: 'claude', requestId, callName: tool, callArgs, steps, readMap, userText, ...readers };
}

function stepFieldsOf(question: ToolQuestion): StepFields {
  const { tool, input, level, chatId, cwd } = question;
  const isShell = tool === 'Bash';
  return {
    ...doorFields(question, isShell ? 'COMMAND' : 'TOOL'),
    stepId: question.toolUseId,
    command: isShell ? textOf(input.command) : JSON.stringify({ tool, input }),
    stepTargets: targetsOf(question),
    shellFolder: cwd,
    readOnlyTool: READ_TOOLS.includes(tool),
    inBoundary: turnBelt('claude', chatId),
    readAnywhere: level === 'full' && getPolicy('claude') === 'auto' ? outsideReadable : undefined,
  };
}

function targetsOf({ tool, input, cwd }: ToolQuestion): string[] {
  if (tool === 'Bash') return commandPlaces(textOf(input.command), cwd);
  if (!READ_TOOLS.includes(tool)) return toolPathOperands(input).filter((path) => isAbsolute(path));
  const named = textOf(input.file_path) || textOf(input.path);
  // A pattern may bring a folder of its own.
  const ofPattern =
    tool === 'Glob' ? outsideGrantPath(tool, { pattern: input.pattern }, { inBelt: () => false }) : '';
  const place = named && toAbsolute(named, claudeWorkDir());
  // A link may lead into `.git`.
  return [...new Set([place, place && resolveSafe(place), ofPattern])].filter(Boolean);
}

/** The classes that reach the person in the autonomous mode too. */
function isAlwaysAsked(
  { tool, input, cwd }: ToolQuestion,
  { command, stepTargets, inBoundary, readAnywhere }: StepFields,
): boolean {
  const tests = {
    isSafePath: isWritablePath,
    isSecretPath: isSecretFile,
    readAnywhere: (path: string) => inBoundary?.(path) === true || readAnywhere?.(path) === true,
  };
  if (tool !== 'Bash') return alwaysAsk('tool', { outsideTool: true, paths: toolPathOperands(input) }, tests);
  const folders = [cwd, ...(stepTargets ?? [])].map(textOf);
  return alwaysAsk(
    'command',
    { command },
    {
      ...tests,
      isSecretPath: secretTestAt(cwd),
      parseCmd: cmdParse,
      targetTaken: commandTargetTaken(command, { cwd }),
      secretsNamed: (words) => secretsNamed(words, folders),
    },
  );
}

function cardOf(
  { tool, input, callArgs, cwd }: ToolQuestion,
  { command, readOnlyTool, stepTargets }: StepFields,
): Card {
  const label = toolLabel(tool, input);
  if (tool !== 'Bash')
    return { kind: 'tool', label, detail: (readOnlyTool && stepTargets?.join('\n')) || callArgs };
  const bulkSafe = commandBulkSafe(command, { cwd, isSafePath: isWritablePath });
  const dstTaken = commandTargetTaken(command, { cwd });
  return {
    kind: 'command',
    label,
    detail: command,
    cwd,
    bulkSafe,
    dstTaken,
    closedFiles: secretsIn(command, closedToShells),
  };
}

export async function judgeStep(question: ToolQuestion): Promise<ToolVerdict> {
  const fields = stepFieldsOf(question);
  const verdict = await decideStep(question, fields);
  if (verdict.behavior !== 'allow') return verdict;
  const { toolUseId: stepId, input, readMap, handToAgent, instanceId, wc } = question;
  const card = { agent: 'claude', instanceId, wc };
  // The look at the project's files has to come before the program hears the yes.
  await watchRun(fields, {
    stepId,
    background: input.run_in_background === true,
    readMap,
    handToAgent,
    card,
  });
  return verdict;
}

async function decideStep(question: ToolQuestion, fields: StepFields): Promise<ToolVerdict> {
  if (!stepOnlyReads(fields)) await question.task?.ensureMessageTask();
  const kept = keptCopiesWord(targetsOf(question), turnBelt('claude', question.chatId));
  if (kept) return hold(question, kept);
  const check = prepareStepPermission(fields);
  const needsNoCard = () =>
    (check.readOnly && !LOOKS_EVERYWHERE.test(fields.command)) || getPolicy('claude') === 'auto';
  const isFree =
    !check.requiresPermission && (fields.readOnlyTool || (needsNoCard() && !isAlwaysAsked(question, fields)));
  const isHidden = (path: string) => !fields.readAnywhere && isHiddenInTurn(question.chatId, path);
  const word = isFree ? holdWordForStep(fields) : check.holdBeforeCard?.();
  if (word) return hold(question, word);
  if (isFree && fields.readOnlyTool && targetsOf(question).some(isHidden))
    return hold(question, agent('main.perm.opensNext'));
  if (isFree) return ALLOW;

  const grantPath = outsideGrantPath(question.tool, question.input, {
    inBelt: turnBelt('claude', question.chatId),
    parseCmd: cmdParse,
  });
  const outsideGrantDir = computeGrantDir(grantPath);
  const card = {
    ...cardOf(question, fields),
    ...(outsideGrantDir && { outsideGrant: true, outsideGrantDir }),
  };
  function allow({ remote, byClass }: PermissionAnswer): ToolVerdict {
    // Only the window's own button shows which folder a yes opens.
    const opens = Boolean(outsideGrantDir) && !remote && !byClass;
    if (opens) grantChatRoot(question.chatId, outsideGrantDir);
    if (!grantPath || !isHidden(grantPath)) return ALLOW;
    return hold(question, agent(opens ? 'main.perm.opensNext' : 'main.perm.opensAtDesk'));
  }
  return askPerson(question, { card, check, stepFields: fields, allow });
}
