import type { BrainAgent, BrainCatalog } from '../../shared/channels/brain.ts';
import type { Sundrel } from '../../shared/channels/index.ts';
import { messageOf } from '../../shared/errors.ts';
import { sundrel } from '../base/sundrel.ts';
import { buildBrainState } from './brain-selections.ts';

const bridge = (): Partial<Sundrel> => sundrel();
let catalog: Promise<BrainCatalog> | undefined;
let agents: BrainAgent[] | undefined;

/** The shipped brain as the settings show it. One request serves all; a failed one is asked again. */
export function ensureBrainCatalog(): Promise<BrainCatalog> {
  catalog ??= readCatalog().catch((error: unknown) => {
    catalog = undefined;
    throw error;
  });
  return catalog;
}

async function readCatalog(): Promise<BrainCatalog> {
  const { brainCatalog } = bridge();
  if (!brainCatalog) throw new Error('brainCatalog bridge unavailable');
  const answer = await brainCatalog();
  if (answer?.ok !== true) throw new Error('brain catalog validation failed');
  return answer;
}

export async function ensureAgents(): Promise<BrainAgent[]> {
  if (agents) return agents;
  try {
    const listed = (await ensureBrainCatalog()).agents;
    if (Array.isArray(listed)) agents = listed.map(({ id, name }) => ({ id, name }));
  } catch (error) {
    // biome-ignore lint/suspicious/noConsole: seen in the developer tools
    console.warn('[brain] agent catalog unavailable:', messageOf(error));
  }
  return agents ?? [];
}

/** Whether the agent's system prompt comes from the brain; that of media agents doesn't. */
export const isBrainAgent = (agent: string): boolean =>
  (bridge().brainAgents?.() ?? []).some(({ id }) => id === agent);

async function assemble(agent: string, extraProfiles?: readonly string[]): Promise<string> {
  const { brainAssemble } = bridge();
  if (!brainAssemble) throw new Error('мост brainAssemble недоступен');
  const prompt = await brainAssemble(agent, buildBrainState(agent, extraProfiles));
  if (typeof prompt !== 'string') throw new Error('assembler вернул не строку');
  return prompt;
}

/** The system prompt for a real send. Without its mandatory rules nothing is sent. */
export async function effectiveSkills(agent: string, extraProfiles?: readonly string[]): Promise<string> {
  if (!isBrainAgent(agent)) return '';
  try {
    return await assemble(agent, extraProfiles);
  } catch (error) {
    const reason = messageOf(error);
    // biome-ignore lint/suspicious/noConsole: seen in the developer tools
    console.error('[brain] обязательные правила недоступны; отправка остановлена:', reason);
    throw new Error(`Обязательные правила мозга недоступны. Запрос не отправлен. Причина: ${reason}`);
  }
}

/** The same prompt for showing its weight; null leaves the number that stands there. */
export async function effectiveSkillsForDisplay(
  agent: string,
  extraProfiles?: readonly string[],
): Promise<string | null> {
  if (!isBrainAgent(agent)) return null;
  try {
    return await assemble(agent, extraProfiles);
  } catch (error) {
    // biome-ignore lint/suspicious/noConsole: seen in the developer tools
    console.warn(`[brain] счётчик: ${messageOf(error)}`);
    return null;
  }
}

export async function brainWeightTokens(agent: string): Promise<{ chars: number; tokens: number } | null> {
  const prompt = await effectiveSkillsForDisplay(agent);
  return prompt === null ? null : { chars: prompt.length, tokens: Math.ceil(prompt.length / 4) };
}
