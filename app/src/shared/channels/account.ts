import { event, invoke } from './contract.ts';

/** Who is signed in, as it is remembered on this computer. */
export interface AccountWho {
  readonly signed: boolean;
  readonly email: string;
  readonly owner: boolean;
  readonly name: string;
  /** A picture as a data address. */
  readonly avatar: string;
  /** This copy has no account service. */
  readonly unset?: true;
}

export type AccountOp = 'state' | 'browser' | 'owner' | 'cabinet' | 'profile' | 'logout' | 'who';

export interface AccountRequest {
  /** Which of the owner's or the person's routes. */
  readonly do?: string;
  readonly body?: object;
  readonly lang?: string;
}

/** The routes answer with the service's own record, so a reader looks at every field before using it. */
export interface AccountAnswer {
  readonly state?: 'in' | 'out' | 'offline';
  readonly me?: Readonly<Record<string, unknown>>;
  /** "denied", "unset", "out", "offline", "server", or the service's own word. */
  readonly error?: string;
  readonly [field: string]: unknown;
}

export const accountBridge = {
  varnoltAccount: invoke<[op: AccountOp, request?: AccountRequest], AccountAnswer>('varnolt:account', {
    foreign: { error: 'denied' },
  }),
  /** The main process learned by itself of another state: by the sign-in's link, or by its check after the start. */
  onAccountChanged: event<[]>('varnolt:account-changed'),
};
