// Every change and every step of every agent passes here before it happens. It takes nothing at start-up: all that
// belongs to a turn comes with each call.
export { noteWebStep, webStepWord } from '../control/control-step-notes.ts';
export { contextFactsFor } from '../evidence/project/proposal-context-facts.ts';
export { isProtectedTarget } from '../task-policy/protected-target.ts';
export * from './change-door.ts';
export {
  judgeAndObserve,
  judgeProposal,
  proposalText,
  rememberAllowed,
  routeIdFor,
  wordForVerdict,
} from './judge-proposal.ts';
export type * from './proposal-types.ts';
export * from './step-door.ts';
