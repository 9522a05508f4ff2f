import { event, invoke } from './contract.ts';

/** Whether an agent is logged in, and the line that says so. */
export interface LoginStatus {
  readonly ok: boolean;
  readonly detail: string;
  /** The program is missing: logging in may work, no turn can start. */
  readonly notInstalled?: true;
  /** What to run in a terminal, where the workspace can't install it. */
  readonly installLine?: string;
  /** The ChatGPT login waits for the browser. */
  readonly signingIn?: true;
  /** Why the last ChatGPT login came to nothing, in the program's words. */
  readonly signInError?: string;
  /** A token login that a new, full one can replace: the login in the browser is set up. */
  readonly canRenew?: true;
  readonly needsRelogin?: true;
  readonly method?: 'oauth' | 'token';
  readonly email?: string;
  readonly orgName?: string;
  readonly plan?: string;
}

export type ConnectionAnswer =
  | { readonly ok: true; readonly needsCode?: true; readonly note?: string; readonly url?: string }
  | {
      readonly ok: false;
      readonly error: string;
      /** No code can help this login any more: only a new one. */
      readonly loginDead?: true;
      /** Another login is just being started, and goes on. */
      readonly busy?: true;
    };

/** A Claude login that failed after the window had its answer. */
export interface LateLoginError {
  readonly text: string;
  readonly loginDead: boolean;
}

export type ConnectionEngine = 'claude' | 'codex' | 'gpt';

export const connectionsBridge = {
  connectionsStatus: invoke<[], Readonly<Record<ConnectionEngine, LoginStatus>>>('connections:status', {
    foreign(t) {
      const closed = { ok: false, detail: t('main.noAccess') };
      return { claude: closed, codex: closed, gpt: closed };
    },
  }),
  installEngine: invoke<[engine: ConnectionEngine], ConnectionAnswer>('connections:install'),
  login: invoke<[engine: ConnectionEngine], ConnectionAnswer>('connections:login'),
  logout: invoke<[engine: ConnectionEngine], ConnectionAnswer>('connections:logout'),
  /** The code that the person copied from the browser. */
  submitClaudeCode: invoke<[text: string], ConnectionAnswer>('claude:submitCode'),
  onConnectionsChanged: event<[]>('connections:changed'),
  onClaudeLoginError: event<[error: LateLoginError]>('claude:loginError'),
};
