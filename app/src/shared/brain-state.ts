/** The person's choices about the brain, sent with every message. The main process builds the rules from them. */
export interface BrainState {
  readonly coreDisabled: readonly string[];
  readonly enabledProfiles: readonly string[];
  readonly disabledSkills: readonly string[];
  /** By agent. An entry replaces the brain's default even when it is empty. */
  readonly personal: Readonly<Record<string, string>>;
  readonly baseRules: Readonly<Record<string, string>>;
}
