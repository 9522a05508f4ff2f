/*
 * Holds which of two access levels the agent codex may have, in a store from createPolicyStore
 * that is tied here to its file, key and channels. The rest of the program gets init, register and
 * a read function.
 */
import { accessBridge, type CodexCeiling } from '../../../shared/channels/access.ts';
import { t } from '../../core/i18n.ts';
import { createPolicyStore } from '../access/policy-store.ts';

const store = createPolicyStore<CodexCeiling>({
  tag: 'codex-sandbox-policy',
  fileName: 'codex-sandbox-policy.json',
  storeKey: 'sandbox',
  agents: ['codex'],
  values: ['sandboxed', 'danger-full-access'],
  channels: { get: accessBridge.cxsandboxGet, set: accessBridge.cxsandboxSet },
  logRead: 'сбой чтения политики доступа Codex (дефолт «песочница»)',
  logWrite: 'не удалось сохранить политику доступа Codex',
  // A function, so the texts are looked up when it is called, not while this module loads.
  confirmTexts: () => ({
    title: t('main.cxsandbox.allowTitle'),
    message: t('main.cxsandbox.allowAsk'),
    detail: t('main.cxsandbox.allowDetail'),
    confirmLabel: t('main.cxsandbox.allowConfirm'),
  }),
});

export const { init, register } = store;

/** The ceiling of every Codex turn: no window lifts the write limits by itself. */
export const getSandbox = (agent: string): CodexCeiling => store.get(agent);
