// What the account page and the owner's pane share, so that both look and answer alike.
import '../look/studio-kit.css';
import './account.css';
import { button } from '../base/buttons.ts';
import { uiDate } from '../base/dates.ts';
import { t } from '../base/i18n.ts';
import { makeSetRow, messageLine, setCard, setHint, setSection } from '../base/setting-row.ts';
import { flashStatus, markSaved } from '../base/toast.ts';
import { varnoltAsk } from './varnolt-ask.ts';

export const vadmMoney = (dollars: unknown): string => `$${Math.round((Number(dollars) || 0) * 100) / 100}`;

export const vadmDate = (ms: unknown): string =>
  Number(ms) ? uiDate(new Date(Number(ms))) : t('vadm.noEnd');

/** `title` and `hint` are keys of the dictionary. */
export const vadmBlock = (title: string, hint: string, ...items: HTMLElement[]): HTMLElement =>
  setSection(t(title), ...(hint ? [setHint(t(hint))] : []), ...items);

export function vadmBtn(key: string, press: (pressed: HTMLElement) => unknown, look = ''): HTMLElement {
  const made: HTMLElement = button(`btn small ${look}`.trim(), () => void press(made), t(key));
  return made;
}

export const waitingLine = (): HTMLElement => setHint(t('gate.wait'));

/** There is nothing to sign in to, and nothing to try again. */
export const unsetCard = (): HTMLElement => setCard(makeSetRow('', t('main.varnolt.unset')));

export const offlineCard = (load: () => unknown): HTMLElement =>
  setCard(makeSetRow(t('gate.err.offline'), '', vadmBtn('gate.retry', load)));

interface Editing {
  readonly op: 'owner' | 'cabinet';
  /** The refusals that have a text of their own, under `prefix`. */
  readonly errors: readonly string[];
  readonly prefix: string;
  /** Draws everything anew. */
  load(): Promise<void>;
}

/** The line that tells how an edit ended, and the way to send one. */
export function vadmEditor({ op, errors, prefix, load }: Editing) {
  const note = messageLine();
  const buttons = (): HTMLElement[] => [...(note.line.parentElement?.querySelectorAll('button') ?? [])];

  function fail(error: string): void {
    const text = t(prefix + (errors.includes(error) ? error : 'other'));
    note.fail(text);
    flashStatus(text, note.line);
  }

  /** Answers whether the service took it. */
  async function vadmAct(what: string, body: object, pressed?: HTMLElement): Promise<boolean> {
    const place = pressed ? buttons().indexOf(pressed) : -1;
    const label = pressed?.textContent;
    note.say(t('gate.wait'));
    const { error } = await varnoltAsk(op, { do: what, body });
    if (error) {
      fail(error);
      return false;
    }
    // It is drawn anew, and keeps what is typed in other fields.
    const typed = pressed?.parentElement?.querySelector('input');
    if (typed) typed.value = '';
    await load();
    note.say(t('vadm.done'));
    flashStatus(t('common.savedCheck'), note.line);
    // The pressed button went with the redraw: its successor takes the focus and the mark.
    const successor = buttons()[place];
    if (document.activeElement === document.body) successor?.focus();
    if (successor?.textContent === label) markSaved(successor);
    return true;
  }

  return { note, vadmAct, fail };
}

export type VadmAct = ReturnType<typeof vadmEditor>['vadmAct'];
