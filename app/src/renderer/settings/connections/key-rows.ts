/*
 * Builds the rows of services that work by a key, and the row of Ollama, which is only asked
 * whether it runs. In a key row, saving and deleting both go through store, which sends the change
 * to the main process and then redraws the row from a fresh status. The save routine is also
 * registered through savedAtClose, so it must cope with being run while the settings close.
 */
import { AGENT_NAMES } from '../../../shared/agent-names.ts';
import { confirmDialog } from '../../base/dialog.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { answerOf, textField, workButton } from '../../base/setting-row.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashStatus, markSaved } from '../../base/toast.ts';
import { getOllamaServer } from '../../state/ollama-server.ts';
import { connRow, errorOf, outsideLink } from './conn-kit.ts';
import { bareKey, savedAtClose } from './typed-keys.ts';

/**
 * A provider that is not listed here gets its row without the link to a key page.
 */
const PROVIDER_KEY_URLS: Readonly<Record<string, string>> = {
  openai: 'https://platform.openai.com/api-keys',
  deepseek: 'https://platform.deepseek.com/api_keys',
  gemini: 'https://aistudio.google.com/apikey',
  perplexity: 'https://www.perplexity.ai/account/api',
  grok: 'https://console.x.ai/',
  elevenlabs: 'https://elevenlabs.io/app/settings/api-keys',
  wavespeed: 'https://wavespeed.ai/',
  fal: 'https://fal.ai/dashboard/keys',
  kie: 'https://kie.ai/',
  apimart: 'https://apimart.ai/',
};

/** The key goes to the main process and never comes back: the row knows only its mask. */
export function buildProviderKeyRow(
  id: string,
  name: string,
  sub: string,
  keyHint?: string,
  onChange?: () => void,
): HTMLElement {
  const { row, message, show } = connRow(id, name, sub);
  const label = t('conn.keyPlaceholderFallback', { name });
  const { field, input } = textField(label, keyHint ?? label, () => save.click());
  input.type = 'password';
  // Gives true only when the key was stored; every other way out leaves the typed text in the
  // field. Whether an older key exists is read from remove.hidden, which refresh sets from the
  // status.
  const saveKey = savedAtClose(input, async (isClosing) => {
    // Whoever closes the settings may have changed their mind, and a stored key that was replaced is gone.
    if (isClosing && !remove.hidden) {
      message.fail(t('conn.keyNotReplaced'));
      return false;
    }
    const key = bareKey(input.value);
    if (!key) input.focus();
    // The service may show a key only once: it stays until it is saved.
    if (!key || !(await store(key, t('conn.keySaved', { name }), t('conn.keySaveFailed')))) return false;
    input.value = '';
    save.classList.remove('primary');
    markSaved(save);
    return true;
  });
  const save = workButton(t('common.save'), saveKey);
  const remove = workButton(t('common.delete'), removeKey, 'quiet danger');
  remove.hidden = true;
  input.addEventListener('input', () => save.classList.toggle('primary', input.value !== ''));

  // A request that fails looks the same as no key: the row is off and Delete is hidden.
  async function refresh(): Promise<void> {
    const status = await answerOf(() => sundrel().providerKeyStatus(id));
    remove.hidden = !status?.ok;
    if (status?.ok) show('on', t('conn.keyStatusOn', { mask: status.mask ?? t('conn.keyMaskSet'), sub }));
    else show('off', t('conn.keyStatusOff', { sub }));
  }

  // Serves saving and deleting, each with its own texts. The status is asked again after a failure
  // too, so the row shows what is stored and not what was tried. onChange runs only on success,
  // and before that new status is in.
  async function store(key: string, done: string, failed: string): Promise<boolean> {
    const answer = await answerOf(() => sundrel().saveProviderKey(id, key));
    message.fail(answer?.ok ? '' : `${failed}: ${errorOf(answer)}`);
    if (answer?.ok) {
      flashStatus(done);
      onChange?.();
    }
    await refresh();
    return answer?.ok === true;
  }

  async function removeKey(): Promise<void> {
    const question = {
      title: t('conn.keyDeleteConfirm', { name }),
      yes: t('common.delete'),
      trigger: remove,
    };
    if (!(await confirmDialog(question))) return;
    // By the time store returns, its refresh has hidden the Delete button that was clicked, so the
    // focus needs a new place.
    if (await store('', t('conn.keyDeleted', { name }), t('conn.keyDeleteFailed'))) input.focus();
  }

  const page = PROVIDER_KEY_URLS[id];
  if (page) row.append(outsideLink('linkbtn', t('conn.getKey'), page));
  row.append(el('div', 'set-key', field, save, remove), message.line);
  void refresh();
  return row;
}

/** The row of a provider whose texts stand under `conn.` and its id. */
export const keyRowOf = (id: string): HTMLElement =>
  buildProviderKeyRow(id, AGENT_NAMES[id] ?? id, t(`conn.${id}.sub`), t(`conn.${id}.hint`));

/**
 * The server is read at each call, so a changed setting counts from the next check on.
 */
export const askOllama = () => answerOf(() => sundrel().ollamaStatus(getOllamaServer()));

export function buildOllamaRow(): HTMLElement {
  const { row, show } = connRow('ollama', 'Ollama', t('settings.checking'));
  async function refresh(): Promise<void> {
    const status = await askOllama();
    // A failed request and a server that does not answer both read as not found; the count is used
    // only from an ok answer.
    const state = status?.ok ? t('conn.ollamaRunning', { n: status.count }) : t('settings.ollama.notFound');
    show(status?.ok ? 'on' : 'off', `${state}\n${t('conn.ollama.sub')}`);
  }
  row.append(workButton(t('conn.check'), refresh));
  void refresh();
  return row;
}
