/*
 * Ties typed methods to the brain channels and one admin channel, and gives the shapes that cross
 * them. A text sent for a suggestion comes back as a classified bundle, a question with
 * candidates, or nothing, told apart by `status`. Assembling takes a complete state, while the
 * acceptance count and the verification also accept a partial one or none. The agent list goes
 * through `now` instead of `invoke`, and its type includes undefined because that is its `foreign`
 * answer.
 */
import type { BrainState } from '../brain-state.ts';
import { invoke, now, REJECTS } from './contract.ts';

interface Titled {
  readonly id: string;
  readonly title: string;
}

type Described = Titled & { readonly description: string };

export interface BrainAgent {
  readonly id: string;
  readonly name: string;
}

interface Bundle {
  readonly domain: string;
  readonly title: string;
  readonly roleTitles: readonly string[];
  /** The roles that have skills to give. */
  readonly enableProfiles: readonly Titled[];
}

/**
 * The main domain's bundle lies directly on this object. The bundles in `secondary` have no
 * `status`, `kind` or `canEnable` of their own, so a text that touches two domains gives one
 * suggestion with one entry there, not two suggestions.
 */
export interface BrainSuggestion extends Bundle {
  readonly status: 'classified';
  readonly kind: 'team' | 'single';
  readonly canEnable: boolean;
  /** Further domains that the text touches, each with its whole team. */
  readonly secondary?: readonly Bundle[];
}

export interface ClarifyAnswer {
  readonly status: 'clarify';
  readonly question: string;
  /**
   * A candidate's `suggest` is optional, so check for it before use. When present it is a full
   * classified suggestion, with its own `status`.
   */
  readonly candidates: readonly {
    readonly domain: string;
    readonly title: string;
    readonly score: number;
    readonly suggest?: BrainSuggestion;
  }[];
}

export type SuggestAnswer = BrainSuggestion | ClarifyAnswer | { readonly status: 'none' };

/**
 * Only `ok` carries an improved text. A `skip` has a reason and an `error` has a message, so
 * callers must narrow by `status` before reading any other member.
 */
export type VerifyAnswer =
  | { readonly status: 'ok'; readonly improved: string; readonly checklistSize: number }
  | { readonly status: 'skip'; readonly reason: string }
  | { readonly status: 'error'; readonly error: string };

export interface CatalogRule extends Titled {
  readonly legacyIds: readonly string[];
  readonly summary: string;
  /**
   * A lookup by key can find nothing, and an entry may hold just one of the two texts. The rule's
   * own `title` and `summary` are required, so they can fill either gap.
   */
  readonly i18n: Readonly<Record<string, { readonly title?: string; readonly summary?: string }>>;
  readonly type: string;
  readonly locked: boolean;
  readonly icon: string;
}

export interface BrainCatalog {
  readonly ok: true;
  readonly categories: readonly Titled[];
  readonly specialists: readonly (Described & {
    readonly category: string;
    readonly enabledByDefault: boolean;
    readonly skillCount: number;
    readonly order: number;
  })[];
  readonly skills: readonly (Described & {
    readonly profileId: string;
    readonly enabledByDefault: boolean;
    readonly targetAgents: readonly string[];
  })[];
  readonly core: readonly CatalogRule[];
  readonly coreCount: number;
  readonly agents: readonly BrainAgent[];
  readonly agentBase: readonly { readonly agent: string; readonly title: string; readonly body: string }[];
  readonly legacySpecialists: readonly (Described & {
    readonly skillCount: number;
    readonly targetAgents: readonly string[];
    readonly status: string;
  })[];
  readonly roadmap: readonly (Described & { readonly category?: string; readonly note: string })[];
}

export interface LibraryEntry {
  readonly id: string;
  readonly name: string;
  readonly about: string;
  readonly skills: readonly string[];
}

/**
 * `owner` can only be true here: a caller who isn't the owner gets the refusal with NOT_OWNER,
 * which is also the channel's `foreign` answer.
 */
type LibraryScreen =
  | {
      readonly ok: true;
      readonly owner: true;
      readonly check: boolean;
      readonly specialists: readonly LibraryEntry[];
    }
  | { readonly ok: false; readonly reason: 'NOT_OWNER' | 'STORE_FAILED' };

interface Selections {
  readonly agent: string;
  readonly state?: Partial<BrainState> | undefined;
}

export const brainBridge = {
  brainAssemble: invoke<[agent: string, state: BrainState], string>('brain:assemble', REJECTS),
  brainSuggest: invoke<[text: string], SuggestAnswer>('brain:suggest', REJECTS),
  /** How many items a second pass would check; no model is asked. */
  brainHasAcceptance: invoke<[asked: Selections], { readonly count: number }>('brain:hasAcceptance', REJECTS),
  brainVerify: invoke<[asked: Selections & { task: string; solution: string }], VerifyAnswer>(
    'brain:verify',
    REJECTS,
  ),
  brainCatalog: invoke<[], BrainCatalog>('brain:catalog', REJECTS),
  brainAgents: now<[], readonly BrainAgent[] | undefined>('brain:agents', { foreign: undefined }),
  adminSpecialists: invoke<[op: 'list' | 'check', on?: boolean], LibraryScreen>('admin:specialists', {
    foreign: { ok: false, reason: 'NOT_OWNER' },
  }),
};
