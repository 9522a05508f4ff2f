// The person's own server: its card among the connections, and the dialog that links it.
import type {
  OwnServerConfig,
  OwnServerFields,
  OwnServerReason,
} from '../../../shared/channels/own-server.ts';
import { button } from '../../base/buttons.ts';
import { copyToClipboard } from '../../base/clipboard.ts';
import { confirmDialog, openDialog } from '../../base/dialog.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { answerOf, lineIcon, messageLine, setHint, setTitle, textField } from '../../base/setting-row.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashStatus } from '../../base/toast.ts';
import { connRow } from './conn-kit.ts';

/**
 * Each key names an input, the property that read returns and the texts under own.f and own.ph;
 * its value is the input's type. The order is that of the screen, so host, being first, gets the
 * focus when the dialog opens.
 */
const OWN_FIELDS = { host: 'text', user: 'text', port: 'number', dir: 'text', url: 'url' };
const OWN_SERVER_ICON = 'M4 4.5h16v6.5H4zM4 13h16v6.5H4zM7.5 7.75h.01M7.5 16.25h.01';

/** The card stands open while the server is connected from a studio's own window. */
let refreshCard: () => unknown = () => undefined;

/**
 * Where an answer brings no reason, the text for "other" stands in.
 */
export const ownErr = (code: OwnServerReason = 'other'): string => t(`own.err.${code}`);

export function buildOwnServerRow(): HTMLElement {
  const { row, name, show, message } = connRow('server', t('own.name'), t('settings.checking'));
  let host = '';
  const edit: HTMLElement = button('btn small', () => void openOwnServerModal(edit), t('own.connect'));
  const forget: HTMLElement = button('btn small quiet danger', () => void forgetServer(), t('own.forget'));

  async function refresh(): Promise<void> {
    const status = await answerOf(() => sundrel().ownServerStatus());
    const cfg = status?.ok ? status.cfg : null;
    // Kept for the question in forgetServer, which names the host long after this answer is gone.
    host = cfg?.host ?? '';
    if (cfg) show('on', `${cfg.user}@${cfg.host} · ${cfg.dir}`);
    else show('off', t('own.off'));
    edit.textContent = t(cfg ? 'own.edit' : 'own.connect');
    edit.classList.toggle('primary', !cfg);
    forget.hidden = !cfg;
  }

  async function forgetServer(): Promise<void> {
    const question = {
      title: t('own.forgetConfirm', { host }),
      text: t('own.forgetText'),
      yes: t('own.forget'),
    };
    if (!(await confirmDialog({ ...question, trigger: forget }))) return;
    const answer = await answerOf(() => sundrel().ownServerForget());
    message.fail(answer?.ok ? '' : t('own.forgetFail'));
    if (answer?.ok) flashStatus(t('own.forgotten'));
    // The card is redrawn whether or not forgetting worked. On success that hides the Forget
    // button, so the focus goes to the button that stays.
    await refresh();
    edit.focus();
  }

  forget.hidden = true;
  name.prepend(lineIcon(OWN_SERVER_ICON));
  row.append(forget, edit, message.line);
  // The dialog redraws the card through this variable. The card built last holds it, and until one
  // is built the call does nothing, so the dialog also works without a card.
  refreshCard = refresh;
  void refresh();
  return row;
}

function serverForm(cfg: OwnServerConfig | null, onEnter: () => void) {
  const fields = Object.entries(OWN_FIELDS).map(([name, type]) => {
    const { field, input } = textField(t(`own.f.${name}`), t(`own.ph.${name}`), onEnter);
    // A stored value fills its field. Without one the port starts at 22 and the others start
    // empty.
    const stored = cfg?.[name as keyof OwnServerConfig] ?? (name === 'port' ? 22 : '');
    Object.assign(input, { name, type, value: String(stored) });
    return { input, cell: el('div', `own-${name}`, el('div', 'set-sub', t(`own.f.${name}`)), field) };
  });
  return {
    grid: el('div', 'own-fields', ...fields.map(({ cell }) => cell)),
    first: fields[0]?.input,
    // Gives trimmed strings under the inputs' names, the port included: 22 leaves as "22". An
    // address that already holds "://" keeps its scheme, and an empty one stays empty.
    read() {
      const typed = Object.fromEntries(fields.map(({ input }) => [input.name, input.value.trim()]));
      // A browser shows an address without this, and so people type it.
      if (typed.url && !typed.url.includes('://')) typed.url = `https://${typed.url}`;
      return typed as OwnServerFields;
    },
  };
}

/**
 * The line starts empty with Copy disabled, and load fills it.
 */
function keyLine() {
  const { field, input } = textField(t('own.keyTitle'));
  input.readOnly = true;
  async function copy(): Promise<void> {
    // When the clipboard refuses, the key is selected so that the person can copy it by hand.
    if (await copyToClipboard(input.value)) flashStatus(t('own.keyCopied'), input);
    else input.select();
  }
  const copyKey = Object.assign(
    button('btn small', () => void copy(), t('own.copyKey')),
    { disabled: true },
  );
  async function load(): Promise<void> {
    const answer = await answerOf(() => sundrel().ownServerKey());
    // On failure the reason stands where the key would be, and Copy stays disabled so that nobody
    // takes that text for a key.
    input.value = answer?.ok ? answer.pub : ownErr(answer?.error);
    copyKey.disabled = !answer?.ok;
  }
  return { line: el('div', 'set-key', field, copyKey), load };
}

/** Opens in the window that holds `trigger`. `onDone` runs after every try to save. `failure`: what these data led to. */
export async function openOwnServerModal(
  trigger: HTMLElement,
  onDone?: (isSaved: boolean) => unknown,
  failure?: OwnServerReason,
): Promise<void> {
  // The dialog opens before the status is asked, so the click shows at once; the body is filled
  // when the answer comes. If that fails, the error is all it holds.
  const { panel, body, close } = openDialog({
    title: t('own.name'),
    className: 'own-server',
    body: [],
    trigger,
  });
  const status = await answerOf(() => sundrel().ownServerStatus());
  if (!status?.ok) return body.append(ownErr());
  const form = serverForm(status.cfg, () => save.click());
  const key = keyLine();
  const message = messageLine();
  if (failure) message.fail(ownErr(failure));

  async function check(): Promise<void> {
    // Enter in a field works through save.click(), which does nothing on a disabled button. So
    // this one switch holds back a second click and a second Enter while the request runs.
    Object.assign(save, { disabled: true, textContent: t('settings.checking') });
    message.say();
    const answer = await answerOf(() => sundrel().ownServerSave(form.read()));
    Object.assign(save, { disabled: false, textContent: t('own.save') });
    // Both run before the answer is judged, so the card and the caller learn of a failed try as
    // well.
    refreshCard();
    onDone?.(answer?.ok === true);
    if (answer?.ok) {
      flashStatus(t('own.saved'), trigger);
      return close();
    }
    message.fail(ownErr(answer?.error));
    message.line.scrollIntoView({ block: 'nearest' });
    // Disabling the button may have cost it the focus. It gets it back only if nothing else in the
    // panel holds it, so someone already correcting a field is not interrupted. The panel's own
    // document is asked because the dialog may stand in another window.
    if (!panel.contains(panel.ownerDocument.activeElement)) save.focus();
  }

  const save: HTMLButtonElement = button('btn primary', () => void check(), t('own.save'));
  // Saving, by click or by Enter, waits until key.load has finished, even if that could only show
  // an error.
  save.disabled = true;
  body.append(
    setHint(t('own.srvText')),
    form.grid,
    setTitle(t('own.keyTitle')),
    setHint(t('own.keyText')),
    key.line,
    setHint(t('own.safeText')),
    message.line,
  );
  panel.append(el('div', 'modal-foot', button('btn', close, t('common.cancel')), save));
  // The focus comes after the form is appended, since an element outside the page cannot take it,
  // and before the key is loaded, so typing need not wait.
  form.first?.focus();
  await key.load();
  save.disabled = false;
}
