// How a window reaches the brain. These channels only read: they write no file and switch nothing on.
import { activeSkillIds } from '../../../brain/assemble.ts';
import { buildCatalog } from '../../../brain/catalog.ts';
import { readDataFile } from '../../../brain/loader.ts';
import { suggest } from '../../../brain/suggest.ts';
import { buildVerifyPrompt, collectAcceptance } from '../../../brain/verifier.ts';
import { type BrainAgent, brainBridge, type VerifyAnswer } from '../../../shared/channels/brain.ts';
import { messageOf } from '../../../shared/errors.ts';
import { recordOf, textOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { warn } from '../../core/log.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import { type Registry, serve } from '../../core/serve.ts';
import { agentIds, assemble, getBrain, sanitizeState } from './core-gateway.ts';

/**
 * A failed run comes back as a value with its words. A rejected promise isn't caught in `verify`
 * and reaches the caller of the channel.
 */
type RunVerifyModel = (
  prompt: string,
) => Promise<{ readonly ok: true; readonly text: string } | { readonly ok: false; readonly error: string }>;

export function register(registry: Registry, { runVerifyModel }: { runVerifyModel: RunVerifyModel }): void {
  serve(registry, brainBridge, {
    brainAssemble(_event, agent, state) {
      // Unlike `brainVerify`, which answers with an error status, this channel throws for an
      // unknown agent, before anything is assembled.
      if (agentIds().includes(agent)) return assemble(agent, state);
      throw new Error(`brain:assemble — ${t('main.brain.unknownAgent')}: ${String(agent)}`);
    },
    brainSuggest: (_event, text) => suggest(textOf(text), getBrain()),
    // Counts with the same function that `brainVerify` uses, so for a known agent with a task and
    // a solution, a count of 0 here means `skip` there.
    brainHasAcceptance: (_event, asked) => ({ count: verifyChecklistFor(recordOf(asked)).length }),
    brainVerify: (_event, asked) => verify(recordOf(asked), runVerifyModel),
    brainCatalog: () => buildCatalog(getBrain()),
    brainAgents: listAgents,
  });
}

/** The items of exactly those skills that the agent was given. An unknown agent has none. */
function verifyChecklistFor({ agent, state }: Readonly<Record<string, unknown>>) {
  const brain = getBrain();
  // The state comes from the window as it is, so it is cleaned before it decides which skills are
  // active.
  return collectAcceptance(brain, activeSkillIds(textOf(agent), brain, sanitizeState(state)));
}

/**
 * The checks go from cheap to dear: texts, agent, checklist, and only then the model. Whatever
 * stops earlier costs no run.
 */
async function verify(asked: Readonly<Record<string, unknown>>, run: RunVerifyModel): Promise<VerifyAnswer> {
  // Trimmed first, so a task of nothing but spaces is refused as a missing one.
  const [task, solution] = [textOf(asked.task).trim(), textOf(asked.solution).trim()];
  const refusal = (words: string) => ({ status: 'error', error: `brain:verify: ${words}` }) as const;
  if (!task || !solution) return refusal(t('main.brain.needTaskSolution'));
  // Must come before the checklist: an unknown agent has no items either and would otherwise be
  // answered with `skip` instead of an error.
  if (!agentIds().includes(textOf(asked.agent))) return refusal(t('main.brain.unknownAgent'));
  const checklist = verifyChecklistFor(asked);
  if (checklist.length === 0) return { status: 'skip', reason: 'нет приёмок у активных навыков' };
  const answer = await run(buildVerifyPrompt({ task, solution, checklist }));
  if (!answer.ok) return { status: 'error', error: answer.error };
  // `checklistSize` is the number of items put into the prompt, not of those the model found
  // fulfilled.
  return { status: 'ok', improved: answer.text, checklistSize: checklist.length };
}

/** Asked while the page loads: it reads the one file, without the validator, and never fails. */
function listAgents(): BrainAgent[] {
  try {
    // Only the id and the name go to the window, whatever else an item holds.
    return readDataFile('agents').items.map(({ id, name }) => ({ id, name }));
  } catch (error) {
    warn(`[brain:agents] не удалось собрать список ИИ: ${redactSecrets(messageOf(error))}`);
    // An empty list stands for a failed read too; only the log tells the two apart.
    return [];
  }
}
