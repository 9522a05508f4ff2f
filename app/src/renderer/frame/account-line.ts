// Who is at the workspace: on the line at the foot of the left drawer, and in the head of its menu.
import { el, icon } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import type { AccountPerson } from '../state/calls/account.ts';
import { calls } from '../state/calls/index.ts';
import { welcomeUserName } from '../state/user-name.ts';

function nameOf({ signed, unset, name, email }: AccountPerson): string {
  if (unset) return welcomeUserName() || t('acct.menu');
  return signed ? welcomeUserName() || name || email || t('files.cabinet') : t('acct.out');
}

function faceOf(person: AccountPerson): Node | string {
  if (person.unset && !welcomeUserName()) return icon('user');
  if (!person.signed && !person.unset) return '?';
  if (!person.signed || !person.avatar) return [...nameOf(person)][0]?.toUpperCase() ?? '';
  return Object.assign(el('img', ''), { src: person.avatar, alt: '' });
}

function show(person: AccountPerson): void {
  const all = (selector: string) =>
    document.querySelectorAll<HTMLElement>(`:is(.acct-line, .acct-head) ${selector}`);
  for (const name of all('.acct-name')) name.textContent = nameOf(person);
  for (const avatar of all('.avatar')) {
    avatar.replaceChildren(faceOf(person));
    avatar.classList.toggle('is-out', !person.signed && !person.unset);
  }
  for (const line of all('.acct-email')) {
    line.textContent = (person.signed && person.email) || '';
    line.hidden = line.textContent === '';
  }
}

export async function refreshAccountName(): Promise<void> {
  show(await calls.askAccountPerson('who').catch(() => ({})));
}

/** Once at start: the only time the account service itself is asked. */
export async function loadAccountProfile(): Promise<void> {
  await refreshAccountName();
  const person = await calls.askAccountPerson('profile').catch(() => undefined);
  if (person?.signed) show(person);
}
