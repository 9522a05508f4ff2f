// The panel with the computer's real command line. Hiding it never ends the shell.
import { onLookChange } from '../base/appearance.ts';
import { button, iconButton } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { isCovered } from '../base/elements.ts';
import { t } from '../base/i18n.ts';
import { readStored, writeStored } from '../base/stored.ts';
import { flashStatus } from '../base/toast.ts';
import { typeOver } from '../base/type-over.ts';
import { createTermLayout } from './term-layout.ts';
import type { TermScreen } from './term-screen.ts';

const NOTICE_KEY = 'term-notice-seen';

/** Takes what is typed until the emulator is there, so that no command meant for the shell lands in a chat. */
function earlyField(): HTMLTextAreaElement {
  const field = el('textarea', 'term-early');
  Object.assign(field, { spellcheck: false, ariaLabel: t('topbar.terminal') });
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Tab' || event.shiftKey) return;
    event.preventDefault();
    typeOver(field, '\t');
  });
  return field;
}

export function createTermPanel(place: HTMLElement) {
  const panel = Object.assign(el('div', 'term-panel'), { role: 'region', ariaLabel: t('topbar.terminal') });
  const { buttons, handle } = createTermLayout(panel);
  const hideButton = iconButton('close', t('term.hideAria'), hide, 'iconbtn term-close');
  hideButton.title = t('term.hideTitle');
  const agree = button('btn primary term-notice-ok', acknowledge, t('term.noticeOk'));
  const notice = el('div', 'term-notice', el('p', '', t('term.noticeText')), agree);
  const box = el('div', 'term-screen');
  const head = el('div', 'term-head', el('span', 'term-title', t('term.title')), ...buttons, hideButton);
  panel.append(handle, head, el('div', 'term-body', box, notice));
  place.append(panel);

  const early = earlyField();
  let screen: TermScreen | undefined;
  let isStarting = false;
  let focusedBefore: Element | null = null;

  function setShown(isShown: boolean): void {
    place.hidden = !isShown;
    document.getElementById('toggle-term')?.setAttribute('aria-pressed', String(isShown));
  }

  function hide(): void {
    const hadFocus = document.activeElement === document.body || panel.contains(document.activeElement);
    setShown(false);
    if (hadFocus && focusedBefore instanceof HTMLElement) focusedBefore.focus();
  }

  function onExit(): void {
    screen = undefined;
    hide();
  }

  async function showSession(): Promise<void> {
    if (screen || isStarting) {
      screen?.refreshLook();
      // The emulator's own field, or the one that stands in for it.
      box.querySelector('textarea')?.focus();
      return;
    }
    isStarting = true;
    box.append(early);
    early.focus();
    const emulator = await import('./term-screen.ts').catch(() => flashStatus(t('term.unavailableLib')));
    screen = await emulator?.startTermSession(box, early, onExit);
    early.remove();
    early.value = '';
    isStarting = false;
  }

  function acknowledge(): void {
    writeStored(NOTICE_KEY, '1');
    notice.hidden = true;
    void showSession();
  }

  function open(): void {
    focusedBefore = document.activeElement;
    setShown(true);
    notice.hidden = readStored(NOTICE_KEY) === '1';
    if (notice.hidden) return void showSession();
    if (!screen && !isStarting) {
      early.value = '';
      box.append(early);
    }
    agree.focus();
  }

  // A command typed before its person has seen the notice waits until they agree: its Enter is no answer to it.
  agree.addEventListener('keydown', (event) => {
    if (event.key.length === 1 && !event.ctrlKey && !event.metaKey) early.focus();
  });
  agree.addEventListener('paste', (event) => {
    // The browser would paste it once more, into the field that now has the focus.
    event.preventDefault();
    early.focus();
    typeOver(early, event.clipboardData?.getData('text/plain') ?? '');
  });
  early.addEventListener('keydown', (event) => {
    if (notice.hidden || event.key !== 'Enter' || !/(^|\n)$/.test(early.value)) return;
    event.preventDefault();
    acknowledge();
  });
  onLookChange(() => screen?.refreshLook());
  return { toggle: () => (place.hidden || isCovered(panel) ? open() : hide()) };
}
