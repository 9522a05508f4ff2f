// What the window offers before a message leaves: the domain, and the team that this message needs of it.
import type { BrainSuggestion, SuggestAnswer } from '../shared/channels/brain.ts';
import type { Brain } from './brain-types.ts';
import { narrowTeam } from './narrow-team.ts';
import { planFor } from './orchestrator.ts';
import { classify, domains } from './router.ts';

/**
 * Text past this many UTF-16 code units affects neither the choice of domain nor the narrowing of
 * the main team.
 */
const SNIPPET_CHARS = 4000;

/** Nothing for a domain of the workspace's own actions. Without a message the whole team stays. */
function suggestForDomain(domain: string, brain: Brain, message = ''): BrainSuggestion | undefined {
  const { kind, roles, lead } = planFor(domain, '', brain);
  if (kind === 'system') return undefined;
  const team = roles.map(({ id }) => id);
  // The kept ids only act as a filter over the planned roles, so the roles stay in the plan's
  // order and an id that the plan lacks adds nothing.
  const kept = narrowTeam(message, domain, team, lead);
  const retained = roles.filter(({ id }) => kept.includes(id));
  // A role is offered for enabling only if it has at least one skill and the brain holds a profile
  // with the same id. The other retained roles still show in roleTitles.
  const enableProfiles = retained
    .filter(({ id, skills }) => skills.length > 0 && brain.profiles.items.some((item) => item.id === id))
    .map(({ id, title }) => ({ id, title }));
  return {
    status: 'classified',
    domain,
    title: domains().find(({ id }) => id === domain)?.title ?? domain,
    kind,
    roleTitles: retained.map(({ title }) => title),
    canEnable: enableProfiles.length > 0,
    enableProfiles,
  };
}

export function suggest(text: string, brain: Brain): SuggestAnswer {
  const snippet = text.slice(0, SNIPPET_CHARS);
  const route = classify(snippet);
  if (route.status === 'clarify') {
    const candidates = route.candidates.map((candidate) => {
      // No message is passed while the domain is still open, so each candidate shows its whole
      // team. A candidate of kind system keeps its title and score but gets no suggest key.
      const offer = suggestForDomain(candidate.domain, brain);
      return { ...candidate, ...(offer && { suggest: offer }) };
    });
    return { status: 'clarify', question: route.question, candidates };
  }
  const main = suggestForDomain(route.domain, brain, snippet);
  if (!main) return { status: 'none' };
  // A secondary domain that is a system one, or has no profile to enable, is dropped here. If none
  // remains, the answer carries no secondary key at all.
  const secondary = route.secondary.flatMap((domain) => {
    const other = suggestForDomain(domain, brain);
    if (!other?.canEnable) return [];
    return { domain, title: other.title, roleTitles: other.roleTitles, enableProfiles: other.enableProfiles };
  });
  return secondary.length > 0 ? { ...main, secondary } : main;
}
