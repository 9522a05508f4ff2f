import { AGENT_NAMES } from '../../../shared/agent-names.ts';
import type { ConnectionEngine, LateLoginError, LoginStatus } from '../../../shared/channels/connections.ts';
import { button } from '../../base/buttons.ts';
import { copyWithFlash } from '../../base/clipboard.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { answerOf, type messageLine, textField, workButton } from '../../base/setting-row.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashDismiss, flashStatus } from '../../base/toast.ts';
import { errorOf, outsideLink } from './conn-kit.ts';
import { savedAtClose } from './typed-keys.ts';

/** Where a login is shown: its address and the field for its code stand in `floor`. */
interface Place {
  readonly floor: HTMLElement;
  readonly message: ReturnType<typeof messageLine>;
}

/** The one login that is under way: the main process ends it when another starts. It may outlive its row. */
let running:
  | { readonly engine: ConnectionEngine; readonly note: string; place: Place; isPutOff?: boolean }
  | undefined;
let isListening = false;

function clear({ floor, message }: Place, why = ''): void {
  if (running?.place.floor === floor) running = undefined;
  if (floor.contains(document.activeElement)) floor.parentElement?.querySelector('button')?.focus();
  floor.replaceChildren();
  message.fail(why);
}

/** Told at once: the new login may take a while to begin, and a status that comes meanwhile knows only that the old one is over. */
function endReplaced(name?: string): void {
  if (running) clear(running.place, t('conn.loginReplaced', { name }));
}

/** The person goes on without it: its end is told only where it is shown. */
export function putOffLogin(): void {
  if (running) running.isPutOff = true;
}

/** Claude's login may fail long after it began. The settings may be closed by then, and the person waits in the browser. */
function tellLate({ text, loginDead }: LateLoginError): void {
  if (running?.engine !== 'claude') return;
  if (!running.place.floor.isConnected && !running.isPutOff) flashDismiss(text, undefined, t('common.close'));
  if (loginDead) clear(running.place, text);
  else running.place.message.fail(text);
}

/** Something to take elsewhere, with Copy beside it. */
export const copyLine = (shown: HTMLElement, text: string, ...more: HTMLElement[]): HTMLElement =>
  el(
    'div',
    'set-key',
    shown,
    button('btn small', () => void copyWithFlash(text), t('copy.title')),
    ...more,
  );

/** Signing in and out from one row. `floor` holds the running login's address and, for Claude, the field for its code. */
export function createLoginFlow(engine: ConnectionEngine, message: Place['message'], reload?: () => unknown) {
  const name = AGENT_NAMES[engine];
  const floor = el('div', 'set-slot');
  const place: Place = { floor, message };
  const isRunning = () => running?.place === place;
  const end = (why?: string) => clear(place, why);

  /** The settings were closed while this login waited for the browser: what it had shown comes here. */
  function takeOver(): void {
    if (running?.engine !== engine || running.place.floor.isConnected) return;
    floor.append(...running.place.floor.childNodes);
    Object.assign(running, { place, isPutOff: false });
    message.say(running.note);
  }

  async function signIn(): Promise<void> {
    end();
    endReplaced(name);
    message.say(t('appset.conn.openingBrowser'));
    if (!isListening) sundrel().onClaudeLoginError(tellLate);
    isListening = true;
    const answer = await answerOf(() => sundrel().login(engine));
    // One whose answer crossed this click.
    if (answer?.ok !== false || !answer.busy) endReplaced(name);
    if (!answer?.ok) return message.fail(t('appset.conn.failed', { error: errorOf(answer) }));
    if (engine === 'claude' && !answer.needsCode) {
      message.say();
      flashStatus(t('conn.agentNote', { name, note: answer.note ?? t('conn.claudeLoggedIn') }));
      return void reload?.();
    }
    const note =
      answer.note ?? t(answer.needsCode ? 'conn.claudeConfirmCode' : 'appset.conn.openedInBrowser');
    running = { engine, note, place };
    message.say(note);
    if (answer.url) floor.append(copyLine(outsideLink('conn-line cut', answer.url, answer.url), answer.url));
    if (answer.needsCode) floor.appendChild(codeForm()).querySelector('input')?.focus();
    else void reload?.();
  }

  function codeForm(): HTMLElement {
    const { field, input } = textField(t('conn.codePlaceholder'), t('conn.codePlaceholder'), () =>
      done.click(),
    );
    const submit = savedAtClose(input, async () => {
      const code = input.value.trim();
      if (!code) input.focus();
      if (!code) return false;
      done.textContent = t('settings.checking');
      const answer = await answerOf(() => sundrel().submitClaudeCode(code));
      done.textContent = t('common.done');
      // By now the field may stand in another row.
      const shown = running?.engine === engine ? running.place : undefined;
      if (answer?.ok) {
        clear(shown ?? place);
        flashStatus(t('conn.codeAccepted'));
        return true;
      }
      const why = errorOf(answer);
      if (shown && answer?.loginDead) clear(shown, why);
      else shown?.message.fail(why);
      return false;
    });
    const done = workButton(t('common.done'), submit, 'primary');
    return el('div', 'set-key claude-code-form', field, done);
  }

  async function signOut(toast = t('appset.conn.disconnected', { name })): Promise<boolean> {
    const answer = await answerOf(() => sundrel().logout(engine));
    end(answer?.ok ? '' : t('appset.conn.logoutFailed', { error: errorOf(answer) }));
    if (answer?.ok) flashStatus(toast);
    await reload?.();
    return answer?.ok === true;
  }

  let wasIn = false;
  /** Ends what is shown of a login that the status says is over. The error of a failed sign-out stays. */
  function follow(status?: LoginStatus): void {
    if (!status) return;
    const isNews = isRunning() || !wasIn;
    wasIn = status.ok;
    if (status.ok && (isNews || !message.line.matches('.field-error'))) end();
    else if (isRunning() && engine !== 'claude' && !status.signingIn)
      end(status.signInError ?? t('main.app.loginNoTokenRetry'));
  }

  return { floor, signIn, signOut, follow, isRunning, takeOver };
}
