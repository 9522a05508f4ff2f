// A domain's team with its skills and the frame of its work. A proposal only: it switches nothing on.
import type { Brain, Skill } from './brain-types.ts';
import { atFirstUse, loadCombos } from './loader.ts';

class OrchestratorError extends Error {
  override readonly name = 'OrchestratorError';
}

/**
 * Used where a combo says nothing itself, by its kind. The lists are shared by all plans, so
 * planFor hands out copies.
 */
const DEFAULT_LIMITS = {
  team: { maxSteps: 10, checkpoints: ['план', 'черновик', 'проверка'] },
  single: { maxSteps: 6, checkpoints: ['черновик', 'проверка'] },
  system: { maxSteps: 1, checkpoints: [] },
} as const;

/**
 * Goes into the task of each team and single plan; a system plan has no task and so doesn't carry
 * it.
 */
const SAFETY_BOUNDARIES = [
  'Не выходить за пределы текущего проекта.',
  'Спросить подтверждение перед изменением файлов.',
  'Не делать commit/push без разрешения.',
  'Не читать и не показывать секреты (ключи, пароли, токены, .env).',
] as const;

interface PlanRole {
  readonly id: string;
  readonly title: string;
  readonly skills: readonly string[];
}

const combos = atFirstUse(() => new Map(loadCombos().map((combo) => [combo.id, combo])));

/**
 * `filter` makes a new array, so sorting it doesn't disturb the brain. A missing order counts as 0
 * and equal ones keep the file's order: skills with 2, none and 1 come out as none, 1, 2.
 */
const skillIdsForProfile = (profileId: string, skills: readonly Skill[]) =>
  skills
    .filter(({ metadata }) => metadata.profileId === profileId)
    .sort((a, b) => (a.metadata.order ?? 0) - (b.metadata.order ?? 0))
    .map(({ id }) => id);

/**
 * Takes a partial brain: without profiles a role shows its id as the title, and without skills its
 * list is empty. The combos come from their own file, read at the first call.
 */
export function planFor(domain: string, request: string, brain: Partial<Brain>) {
  const combo = combos().get(domain);
  if (!combo)
    throw new OrchestratorError(
      `Неизвестный домен: «${domain}». Известные: ${[...combos().keys()].join(', ')}`,
    );
  const { kind, safetyNote } = combo;
  const isSystem = kind === 'system';
  // A system action is done by the application, so its profiles are passed over. The lead, the
  // skills and the task fall away with them.
  const roles = (isSystem ? [] : combo.profiles).map(
    (id): PlanRole => ({
      id,
      title: brain.profiles?.items.find((profile) => profile.id === id)?.title || id,
      skills: skillIdsForProfile(id, brain.skills?.items ?? []),
    }),
  );
  const task = {
    goal: request.trim() || 'не указана',
    format: combo.format,
    tools: [...(combo.tools ?? [])],
    boundaries: [...SAFETY_BOUNDARIES],
  };
  // An empty list of checkpoints in a combo holds, as `??` replaces only a missing one, while `||`
  // makes 0 steps fall back to the default. Skills shared by several roles are named once.
  return {
    status: 'plan',
    domain,
    kind,
    roles,
    lead: isSystem ? undefined : combo.lead,
    skills: [...new Set(roles.flatMap(({ skills }) => skills))],
    task: isSystem ? undefined : task,
    checkpoints: [...(combo.checkpoints ?? DEFAULT_LIMITS[kind].checkpoints)],
    maxSteps: combo.maxSteps || DEFAULT_LIMITS[kind].maxSteps,
    note: isSystem ? combo.note || 'Это действие приложения.' : fillingNote(roles),
    ...(isSystem && safetyNote && { safetyNote }),
  } as const;
}

function fillingNote(roles: readonly PlanRole[]): string | undefined {
  const empty = roles.filter(({ skills }) => skills.length === 0).map(({ id }) => id);
  // Must stand before the next test: with no roles at all both counts are 0, and this note is the
  // right answer rather than none.
  if (empty.length === roles.length)
    return 'Навыки для этого домена ещё не наполнены — работают базовый профиль агента и общие правила.';
  if (empty.length === 0) return undefined;
  // With three roles and one of them empty, the note names that one and says the others work.
  return `Часть специалистов ещё не наполнена навыками (${empty.join(', ')}) — остальные работают по своим навыкам.`;
}
