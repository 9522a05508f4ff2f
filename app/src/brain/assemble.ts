// From the brain and one agent's selections to its system prompt.
import type { BrainState } from '../shared/brain-state.ts';
import type { AgentText, Brain, Skill } from './brain-types.ts';
import { normalizeDisabled } from './core-identity.ts';
import { doctrineCore } from './loader.ts';

export const CORE_SECTION_TITLE = '# Ядро: обязательные правила';

type State = Partial<BrainState>;

/** A skill that ends with a last check leans on the shared block, which says what to do with one. */
const isDoctrineBody = (body: string) => /^Last check:/m.test(body);

function selectSkillItems(agent: string, brain: Brain, state: State): Skill[] {
  return brain.skills.items.filter(
    ({ id, metadata }) =>
      state.enabledProfiles?.includes(metadata.profileId) &&
      !state.disabledSkills?.includes(id) &&
      metadata.targetAgents.includes(agent),
  );
}

export const activeSkillIds = (agent: string, brain: Brain, state: State): string[] =>
  selectSkillItems(agent, brain, state).map(({ id }) => id);

function buildLayers(agent: string, brain: Brain, state: State) {
  const off = normalizeDisabled(brain.core.items, state.coreDisabled);
  const rules = brain.core.items.filter(
    ({ id, metadata }) => metadata?.type === 'protected' || !off.includes(id),
  );
  // The person's own text holds even when it is blank: that is how a shipped text is taken away.
  const textFor = (own: State['personal'], shipped: readonly AgentText[]) =>
    (own?.[agent] ?? shipped.find((item) => item.agent === agent)?.body ?? '').trim();
  return {
    core: rules.map(({ id, body }) => `- [${id}] ${body}`).join('\n'),
    agentBase: textFor(state.baseRules, brain['agent-base'].items),
    skills: selectSkillItems(agent, brain, state).map(({ title, body }) => ({ title, body: body.trim() })),
    personal: textFor(state.personal, brain.personal.items),
  };
}

export function assemblePrompt(agent: string, brain: Brain, state: State): string {
  const { core, agentBase, skills, personal } = buildLayers(agent, brain, state);
  return [
    core && `${CORE_SECTION_TITLE}\n${core}`,
    agentBase && `# Базовые правила агента\n${agentBase}`,
    skills.some(({ body }) => isDoctrineBody(body)) &&
      `# Правила специалиста (общие)\n${doctrineCore(brain)}`,
    ...skills.map(({ title, body }) => `# Навык: ${title}\n${body}`),
    personal && `# Личное правило\n${personal}`,
  ]
    .filter(Boolean)
    .join('\n\n');
}
