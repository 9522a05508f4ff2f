// The brain's data as it stands in its files, once the schema has passed it.

export class BrainError extends Error {
  override readonly name = 'BrainError';
}

interface CoreRule {
  readonly id: string;
  /**
   * They count as names of the rule beside its id: no other rule may hold one, and a saved
   * selection under such a name is turned into the id.
   */
  readonly legacyIds?: readonly string[];
  readonly title: string;
  readonly summary: string;
  readonly i18n?: Readonly<Record<string, { readonly title?: string; readonly summary?: string }>>;
  readonly icon?: string;
  readonly body: string;
  readonly metadata?: {
    /**
     * A rule of type 'protected' stays in the prompt even when its id is switched off. One with
     * another type, or with no metadata, can be left out.
     */
    readonly type?: string;
    /**
     * The catalogue shows this as `locked`; what enters a prompt depends on `type` instead.
     */
    readonly lock?: boolean;
    readonly enabledByDefault?: boolean;
    readonly source?: string;
  };
}

export interface AgentText {
  readonly agent: string;
  readonly title?: string;
  readonly body: string;
}

export interface Skill {
  readonly id: string;
  readonly title: string;
  readonly body: string;
  readonly acceptance?: readonly { readonly id?: string; readonly text: string }[];
  readonly metadata: {
    readonly profileId: string;
    /**
     * A skill reaches an agent's prompt just when that agent is named here, so an empty list
     * reaches nobody.
     */
    readonly targetAgents: readonly string[];
    /**
     * Sorts the skills of one profile in a plan, where a missing number counts as 0. Prompts keep
     * the order of the file.
     */
    readonly order?: number;
  };
}

export type Level = 'strong' | 'normal' | 'weak';
type Terms = { readonly [level in Level]?: readonly string[] };

export interface Domain {
  readonly id: string;
  readonly title: string;
  readonly signals: Terms;
  readonly i18n?: Readonly<Record<string, Terms>>;
}

interface Combo {
  readonly id: string;
  readonly kind: 'team' | 'single' | 'system';
  readonly profiles: readonly string[];
  readonly lead?: string;
  readonly checkpoints?: readonly string[];
  /**
   * Zero counts as not given: the plan then takes the default of the combo's kind.
   */
  readonly maxSteps?: number;
  readonly format?: string;
  readonly tools?: readonly string[];
  readonly note?: string;
  readonly safetyNote?: string;
}

export interface SubIntentRule {
  readonly id: string;
  readonly reviewer: string;
  readonly intents: readonly {
    readonly id: string;
    /**
     * Profile ids that stay when this intent alone is hit. The lead and the reviewer stay without
     * being listed.
     */
    readonly keep: readonly string[];
    readonly words: readonly string[];
  }[];
}

/**
 * Each key is also the file's name without `.json` and the value of its `kind` field, so a new key
 * needs a file to match.
 */
interface ItemOf {
  core: CoreRule;
  'agent-base': AgentText;
  personal: AgentText;
  profiles: { readonly id: string; readonly title: string };
  skills: Skill;
  agents: { readonly id: string; readonly name: string };
  doctrine: { readonly id: string; readonly body: string };
  signals: Domain;
  combos: Combo;
  'sub-intents': SubIntentRule;
  /**
   * Nothing is promised about these items: the catalogue picks their fields out one by one.
   */
  roles: unknown;
  roadmap: unknown;
}

export type Kind = keyof ItemOf;

export interface DataFile<K extends Kind> {
  readonly schemaVersion: unknown;
  readonly kind: K;
  readonly items: readonly ItemOf[K][];
}

/** The kinds that go into prompts. */
export const KINDS = ['core', 'agent-base', 'personal', 'profiles', 'skills', 'agents', 'doctrine'] as const;

/**
 * Adding a kind to KINDS makes it a required key here, and the loader then reads and checks its
 * file too.
 */
export type Brain = { readonly [K in (typeof KINDS)[number]]: DataFile<K> };
