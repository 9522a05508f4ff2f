export interface AccountPerson {
  readonly signed?: boolean;
  /** This copy has no account service. */
  readonly unset?: boolean;
  readonly email?: string;
  readonly name?: string;
  /** A picture as a data address. */
  readonly avatar?: string;
}

export interface AccountCalls {
  /** "who" is answered from memory, "profile" asks the account service. */
  askAccountPerson(op: 'who' | 'profile'): Promise<AccountPerson>;
  /** The open windows or their titles have changed. */
  refreshAgentTokens(): void;
}
