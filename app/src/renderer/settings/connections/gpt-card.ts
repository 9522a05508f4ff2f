import { confirmDialog } from '../../base/dialog.ts';
import { t } from '../../base/i18n.ts';
import { buildLookPick } from '../../base/look-picks.ts';
import { makeSetRow, setCard, setSub, workButton } from '../../base/setting-row.ts';
import { refreshComposerModel } from '../../composer/window-model.ts';
import { agentLoginMode, setAgentLoginMode } from '../../state/agents.ts';
import { openWindowsOf } from '../../windows/lookups.ts';
import { addAgentLogo, addConnRefresher, connAccountLabel, connRow, connStatusOnce } from './conn-kit.ts';
import { buildProviderKeyRow } from './key-rows.ts';
import { createLoginFlow } from './login-flow.ts';
import { saveTypedKeys } from './typed-keys.ts';

/** GPT works by a key or by Codex's subscription. The switch signs nothing in or out. */
export function buildHybridProviderRow(overlay: HTMLElement): HTMLElement {
  const line = setSub();
  const byKey = buildProviderKeyRow(
    'openai',
    t('conn.gptKey.name'),
    t('conn.gptKey.sub'),
    t('conn.gptKey.hint'),
  );
  const bySub = buildGptSubRow(overlay);
  function apply(): void {
    const mode = agentLoginMode('gpt');
    byKey.hidden = mode !== 'key';
    bySub.hidden = mode !== 'sub';
    line.textContent = t(`conn.gptMode.${mode}`);
  }
  const modes = [
    { value: 'key', name: t('conn.tabKey') },
    { value: 'sub', name: t('conn.tabSub') },
  ] as const;
  const pick = buildLookPick(modes, agentLoginMode('gpt'), (mode) => {
    setAgentLoginMode('gpt', mode);
    apply();
    // A key that was typed first is saved. Where it is refused, its row stays in sight with the reason.
    void Promise.all(saveTypedKeys(byKey)).then((saved) => {
      if (saved.includes(false)) byKey.hidden = false;
    });
    // The next message goes the new way: its windows name the model and the access of that one at once.
    for (const { dataset } of openWindowsOf('gpt')) refreshComposerModel('gpt', dataset.instanceId ?? '');
  });
  const head = makeSetRow('GPT', line, pick);
  addAgentLogo(head.querySelector('.set-name') as HTMLElement, 'gpt');
  apply();
  const card = setCard(head, byKey, bySub);
  card.classList.add('wide');
  return card;
}

function buildGptSubRow(overlay: HTMLElement): HTMLElement {
  const { row, message, show } = connRow('chatgpt', t('conn.gptSub.name'), t('settings.checking'));
  const flow = createLoginFlow('gpt', message, refresh);

  async function refresh(): Promise<boolean> {
    const status = (await connStatusOnce())?.gpt;
    const account = connAccountLabel(status) || t('conn.gptSub.shared');
    if (status?.notInstalled) show('bad', t('conn.gptSub.needsCodex'));
    else if (status?.ok) show('on', t('conn.gptSub.connected', { account }));
    else show('bad', t('conn.gptSub.notConnected'));
    action.textContent = t(status?.ok ? 'appset.conn.disconnect' : 'conn.signinSub');
    flow.follow(status);
    return status?.ok === true;
  }

  const action = workButton(t('conn.signinSub'), async () => {
    // By the state as it is now, not as it was drawn.
    if (!(await refresh())) return flow.signIn();
    const question = { title: t('conn.gptLogoutConfirm'), yes: t('appset.conn.disconnect'), trigger: action };
    if (await confirmDialog(question)) await flow.signOut(t('conn.gptCodexDisconnected'));
  });
  row.append(action, message.line, flow.floor);
  flow.takeOver();
  addConnRefresher(refresh, overlay);
  void refresh();
  return row;
}
