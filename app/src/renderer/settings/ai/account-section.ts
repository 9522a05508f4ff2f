/*
 * Shows what an agent is connected with, and the way to change it. `accountOf` asks the source
 * that fits the agent, be it a login, the local Ollama or a stored key, and brings each answer
 * into the common `Account` shape. The section is returned at once with a checking text, and the
 * row is filled in when that answer comes, so the drawing part needs to know nothing of the
 * sources.
 */
import type { LoginStatus } from '../../../shared/channels/connections.ts';
import { claudePlanName } from '../../../shared/claude-limits.ts';
import { button } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { answerOf, makeSettingRow, setCard, setSection, setSub } from '../../base/setting-row.ts';
import { sundrel } from '../../base/sundrel.ts';
import { AGENT_PROVIDER, runsOnCodex } from '../../state/agents.ts';
import type { SettingsPlace } from '../../state/settings.ts';
import { buildClaudeReloginHint } from '../connections/agent-login-rows.ts';
import { connAccountLabel, connStatusOnce } from '../connections/conn-kit.ts';
import { askOllama } from '../connections/key-rows.ts';

interface Account {
  /**
   * Absent means not connected: the dot stays off, and a button to the right tab may be offered.
   */
  readonly isOn?: boolean;
  /** The first is the main one. */
  readonly lines: readonly (string | undefined)[];
  readonly offersRelogin?: boolean | undefined;
}

const notConnected = (): Account => ({ lines: [t('settings.notConnected')] });

function claudeAccount(status?: LoginStatus): Account {
  // Asked before `ok`, so that a login that needs renewal is told as such and not as missing.
  if (status?.needsRelogin)
    return {
      lines: [[t('settings.account.relogin'), status.email].filter(Boolean).join(' · ')],
      offersRelogin: true,
    };
  if (!status?.ok) return notConnected();
  const { email, orgName, plan, method, canRenew } = status;
  // A login can work without telling its address. It still counts as on, and may offer a new login
  // where `canRenew` is set.
  if (!email) {
    const line = t(method === 'oauth' ? 'settings.account.oauthNoEmail' : 'settings.account.tokenLogin');
    return { isOn: true, lines: [line], offersRelogin: canRenew };
  }
  // A missing organisation or plan leaves an empty entry here, which is skipped when the lines are
  // drawn.
  const lines = [
    t('settings.account', { v: email }),
    orgName && t('settings.org', { v: orgName }),
    plan && t('settings.plan', { name: claudePlanName(plan) }),
    t('settings.loginMethod', {
      v: t(method === 'token' ? 'settings.method.token' : 'settings.method.oauth'),
    }),
  ];
  return { isOn: true, lines };
}

async function accountOf(agent: string): Promise<Account> {
  if (agent === 'claude') return claudeAccount((await connStatusOnce())?.claude);
  if (runsOnCodex(agent)) {
    const status = (await connStatusOnce())?.codex;
    const v = connAccountLabel(status) || t('settings.account.chatgptNoEmail');
    return status?.ok ? { isOn: true, lines: [t('settings.account', { v })] } : notConnected();
  }
  if (agent === 'ollama') {
    const status = await askOllama();
    if (status?.ok) return { isOn: true, lines: [t('conn.ollamaRunning', { n: status.count })] };
    return { lines: [t('settings.ollama.notFound')] };
  }
  // The key is looked up by provider. An agent without an entry in the table is asked for under
  // its own name.
  const key = await answerOf(() => sundrel().providerKeyStatus(AGENT_PROVIDER[agent] ?? agent));
  // No answer at all reads as not connected. So does `varnolt` without a working account, since a
  // text about a missing key would not fit it.
  if (!key || (agent === 'varnolt' && !key.ok)) return notConnected();
  if (!key.ok) return { lines: [t('settings.key.notSet')] };
  // A key that is set but comes without a mask is shown as three dots.
  return { isOn: true, lines: [t('settings.key', { v: key.mask ?? '•••' })] };
}

/** Which login or key the agent works from. */
export function buildAgentAccountSection(agent: string, place: SettingsPlace): HTMLElement {
  const { row, info, name } = makeSettingRow(t('settings.checking'));
  const dot = el('i', 'status');
  const card = setCard(row);
  row.prepend(dot);
  // The assistant works from the workspace's own account, and has no key.
  const [tab, label] =
    agent === 'varnolt'
      ? (['cabinet', 'appset.tab.cabinet'] as const)
      : (['connections', 'conn.openTab'] as const);
  function toTab(): void {
    place.show(tab);
    // Runs after `show`, so that the focus goes to the tab that is selected by then.
    place.overlay.querySelector<HTMLElement>('[aria-selected="true"]')?.focus();
  }
  // The first line replaces the checking text, and the others go below it, without the empty ones.
  void accountOf(agent).then(({ isOn, lines: [first = '', ...more], offersRelogin }) => {
    dot.classList.toggle('on', isOn === true);
    name.textContent = first;
    info.append(...more.flatMap((line) => (line ? setSub(line) : [])));
    // The hint to log in again comes first, even for an account that is on. The button to the tab
    // appears only where nothing is connected, and a sound connection gets neither.
    if (offersRelogin) card.append(buildClaudeReloginHint());
    else if (!isOn) row.append(button('btn small', toTab, t(label)));
  });
  return setSection(t('settings.connection'), card);
}
