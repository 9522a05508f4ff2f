// The emulator that draws one shell. Loaded when the panel is first opened.
import '@xterm/xterm/css/xterm.css';
import { FitAddon } from '@xterm/addon-fit';
import { type ITheme, Terminal } from '@xterm/xterm';
import { TERM_INPUT_MAX } from '../../shared/channels/terminal.ts';
import { headOf } from '../../shared/utils-text.ts';
import { ask } from '../base/ask.ts';
import { copyToClipboard } from '../base/clipboard.ts';
import { appZoom } from '../base/elements.ts';
import { t } from '../base/i18n.ts';
import { isMac, isShortcut } from '../base/shortcuts.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus } from '../base/toast.ts';
import { currentFoldersProject } from '../frame/side-drawers.ts';

const FONT_FAMILY = 'Menlo, Monaco, "Courier New", monospace';
const FONT_SIZE = 12.5;
/** A minimised window draws rarely. Up to this much output may wait for it, so that a build goes on meanwhile. */
const HIDDEN_BACKLOG_CHARS = 8_000_000;

export interface TermScreen {
  /** The emulator keeps its own copy of the page's colours. */
  refreshLook(): void;
}

function termTheme(box: HTMLElement): ITheme {
  const style = getComputedStyle(box);
  const [accent, accentRgb] = ['--accent', '--accent-rgb'].map((name) => style.getPropertyValue(name).trim());
  return {
    background: style.backgroundColor,
    foreground: style.color,
    cursorAccent: style.backgroundColor,
    ...(accent && { cursor: accent }),
    ...(accentRgb && { selectionBackground: `rgba(${accentRgb}, 0.3)` }),
  };
}

/** With Shift, Ctrl+V pastes everywhere; without, it is left to a program that fills the screen, and to a Mac's shell. */
const isPaste = (term: Terminal, event: KeyboardEvent): boolean =>
  isShortcut(event, 'pasteInput') && (event.shiftKey || (!isMac() && term.buffer.active.type === 'normal'));

/** Ctrl+C is the shell's; with Shift it copies. False keeps a key from the shell. */
function isShellKey(term: Terminal, event: KeyboardEvent): boolean {
  const isCopy = isShortcut(event, 'copyOutput');
  if (!isCopy && !isPaste(term, event)) return true;
  if (isCopy && event.type === 'keydown' && term.hasSelection()) void copyToClipboard(term.getSelection());
  // The browser pastes by itself.
  return false;
}

function sendInput(id: number, data: string): void {
  for (let rest = data; rest; ) {
    const piece = rest.length > TERM_INPUT_MAX ? headOf(rest, TERM_INPUT_MAX) : rest;
    sundrel().termInput(id, piece);
    rest = rest.slice(piece.length);
  }
}

/** Tells the main process what is drawn, so that a shell never runs far ahead of the screen. */
function createWriter(term: Terminal): (batch: { id: number; data: string }) => void {
  let backlog = 0;
  return ({ id, data }) => {
    const tellDrawn = () => sundrel().termDrawn(id, data.length);
    const goesOn = document.hidden && backlog < HIDDEN_BACKLOG_CHARS;
    if (goesOn) tellDrawn();
    backlog += data.length;
    term.write(data, () => {
      backlog -= data.length;
      if (!goesOn) tellDrawn();
    });
  };
}

/** Nothing, and a toast, when no shell could be started. What was typed into `early` goes to the shell. */
export async function startTermSession(
  box: HTMLElement,
  early: HTMLTextAreaElement,
  onExit: () => void,
): Promise<TermScreen | undefined> {
  // The contrast keeps a program's colours readable in both themes.
  const term = new Terminal({
    ...{ fontFamily: FONT_FAMILY, cursorBlink: true, minimumContrastRatio: 4.5 },
    // With less the underscores are cut off at some sizes of the text.
    lineHeight: 1.1,
  });
  const fit = new FitAddon();
  function refreshLook(): void {
    // The screen stands outside the page's zoom, which would misplace the pointer.
    term.options = { theme: termTheme(box), fontSize: FONT_SIZE * appZoom() };
    if (box.offsetHeight > 0) fit.fit();
  }
  term.loadAddon(fit);
  term.open(box);
  refreshLook();

  // What is typed before the shell is there waits for it.
  let typedAhead = early.value.replaceAll('\n', '\r');
  const waiting = term.onData((data) => {
    typedAhead += data;
  });
  if (document.activeElement === early) term.focus();
  early.remove();
  const write = createWriter(term);
  const isOwn = async (id: number) => {
    const opened = await opening;
    return opened.ok && opened.id === id;
  };
  // The prompt may come before the answer that tells the shell's number.
  const subscriptions = [
    sundrel().onTermData(async (batch) => (await isOwn(batch.id)) && write(batch)),
    sundrel().onTermExit(async (end) => (await isOwn(end.id)) && close()),
  ];
  const unsubscribe = () => {
    for (const stop of subscriptions) stop();
  };
  const opening = ask(() => sundrel().termCreate(term.cols, term.rows, currentFoldersProject()));
  const answer = await opening;
  if (!answer.ok) {
    unsubscribe();
    term.dispose();
    return void flashStatus(t('term.openFailed', { err: answer.error }));
  }
  const { id } = answer;
  const observer = new ResizeObserver(refreshLook);
  const kill = () => sundrel().termKill(id);
  window.addEventListener('pagehide', kill);
  function close(): void {
    window.removeEventListener('pagehide', kill);
    observer.disconnect();
    unsubscribe();
    term.dispose();
    onExit();
  }
  term.attachCustomKeyEventHandler((event) => isShellKey(term, event));
  waiting.dispose();
  sendInput(id, typedAhead);
  term.onData((data) => sendInput(id, data));
  term.onResize(({ cols, rows }) => sundrel().termResize(id, cols, rows));
  observer.observe(box);
  return { refreshLook };
}
