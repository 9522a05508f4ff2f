import type { AccountAnswer, AccountOp, AccountRequest } from '../../shared/channels/account.ts';
import { sundrel } from '../base/sundrel.ts';
import type { SettingsPlace } from '../state/settings.ts';

let lastState: 'in' | 'out' | undefined;

/** The account line and the owner's tab then ask again who is signed in. */
export function noteAccountChange(): void {
  lastState = undefined;
  window.dispatchEvent(new Event('varnolt-account'));
}

/** Runs `load` at each sign-in and sign-out while the settings are open: the link may come after its card was closed. */
export function followAccount(load: () => unknown, { onClose }: Pick<SettingsPlace, 'onClose'>): void {
  window.addEventListener('varnolt-account', load);
  onClose(() => window.removeEventListener('varnolt-account', load));
}

/** Asks the account, and tells the window of a sign-in or sign-out. A call that fails is a service that can't be reached. */
export async function varnoltAsk(op: AccountOp, request?: AccountRequest): Promise<AccountAnswer> {
  const answer = await sundrel()
    .varnoltAccount(op, request)
    .catch((): AccountAnswer => ({ error: 'offline' }));
  if ((answer.state === 'in' || answer.state === 'out') && answer.state !== lastState) {
    noteAccountChange();
    lastState = answer.state;
  }
  return answer;
}
