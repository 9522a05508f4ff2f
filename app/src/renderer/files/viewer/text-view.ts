// A text in the viewer: rendered for reading, or raw in an editor.
import { oneAtATime } from '../../../shared/one-at-a-time.ts';
import { needsBrowser } from '../../base/browser-button.ts';
import { button, firstPress } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { saveBeforeLeaving } from '../../base/last-edits.ts';
import { printAsRead } from '../../base/open-text.ts';
import { pageFrame } from '../../base/page-sandbox.ts';
import { takePastedTables } from '../../base/pasted-table.ts';
import { placeAtTop, scrollDrawing, scrollEditor } from '../../base/reading-place.ts';
import { redrawMd } from '../../base/redraw-md.ts';
import { setMd } from '../../base/set-md.ts';
import { isShortcut } from '../../base/shortcuts.ts';
import { tickTask, wireTasks } from '../../base/task-lines.ts';
import { typeChanges, typeOver } from '../../base/type-over.ts';
import { saveBeforeOthersRead } from '../../base/typed-files.ts';
import { typingRest } from '../../base/typing-rest.ts';
import type { ShowDesignPage } from '../../state/calls/design.ts';
import { tellProjectsChanged } from '../../state/projects.ts';
import { buildCodeView, looksLikeSecret } from '../file-kinds.ts';
import { viewerRefreshers } from '../files-panel.ts';
import type { FloatingWindow } from '../floating-window.ts';
import { createTextBuffer, type TextFile } from './text-buffer.ts';

const SAVED_LABEL_MS = 1400;
const KEEP_AFTER_MS = 500;

export interface TextView {
  isDirty(): boolean;
  /** Brings a line of the file into view. */
  showLine(line: number): void;
  stop(): void;
}

const isPage = (name: string) => /\.html?$/i.test(name);
const isMarkdown = (name: string) => /\.(md|markdown)$/i.test(name);

function renderView(path: string, name: string, text: string): HTMLElement {
  if (!text.trim()) return el('p', 'viewer-note', t('files.viewerEmpty'));
  if (isPage(name)) return pageFrame(text, name);
  if (!isMarkdown(name)) return buildCodeView(text);
  const block = el('div', 'answer');
  setMd(block, text, null, path.replace(/[/\\][^/\\]*$/, ''));
  return block;
}

/** One step to the right, as the file itself takes it. */
const indentOf = (text: string): string => /^( {2,}|\t)/m.exec(text)?.[1] ?? '\t';

/** With `showDesign` the text is read as a design system, whose page edits the buffer. */
export function showText(
  { win, head, body }: FloatingWindow,
  place: { path: string },
  file: TextFile,
  showDesign?: ShowDesignPage,
): TextView {
  const editor = Object.assign(el('textarea', 'viewer-editor'), { spellcheck: false, ariaLabel: file.name });
  /** What the design page handed over last. The editor would take a whole frame for it at every step. */
  let handed: string | undefined;
  const field = {
    get value() {
      return handed ?? editor.value;
    },
    set value(text) {
      field.typeAnew(text, text);
    },
    /** Ctrl+Z then takes back only what the person has typed, and not what another program has written. */
    typeAnew(onDisk: string, text: string): void {
      handed = undefined;
      // The caret stays before the same words.
      const { scrollTop, selectionStart: caret, value } = editor;
      const isSameBefore = text.startsWith(value.slice(0, caret));
      editor.value = onDisk;
      if (text !== onDisk) typeChanges(editor, text);
      const place = isSameBefore ? caret : Math.max(0, text.length - value.length + caret);
      editor.setSelectionRange(place, place);
      editor.scrollTop = scrollTop;
    },
  };
  const buffer = createTextBuffer(place, file, field, () => (isEditing ? editor : body));
  const keeping = typingRest(KEEP_AFTER_MS, buffer.keep);
  /** Typed before the workspace or its page ended. */
  let isFound = buffer.isDirty();
  const life = new AbortController();
  const saveButton = button('btn small primary', () => save());
  const modeButton = button(
    'btn small quiet',
    firstPress(() => setMode(!isEditing)),
  );
  const notes = Object.assign(el('div', 'viewer-notes'), { role: 'status' });
  let isEditing = isFound && !showDesign;
  /** Where reading began. Who has not moved from there finds the editor as it was. */
  let readFrom = 0;
  let isSaving = false;
  let saving = Promise.resolve();
  let isJustSaved = false;
  let failure = '';

  function renderControls(): void {
    const isDirty = buffer.isDirty();
    const label = failure ? 'files.saveRetry' : isJustSaved && !isDirty ? 'common.savedCheck' : 'common.save';
    saveButton.textContent = t(label);
    saveButton.disabled = isSaving || !isDirty;
    saveButton.hidden = !isEditing && !isDirty;
    modeButton.textContent = t(isEditing ? 'files.viewerRead' : 'files.viewerEdit');
    modeButton.hidden = buffer.closedBy() !== undefined;
  }

  function renderNotes(): void {
    const closedBy = buffer.closedBy();
    const isInPart = !isEditing && isPage(file.name) && needsBrowser(editor.value);
    notes.replaceChildren(
      ...(failure ? [el('div', 'is-failure', failure)] : []),
      ...(isFound ? [el('div', '', t('files.viewerFound'))] : []),
      // It names the button, which after a failed save is called "Try again".
      ...(buffer.isBehind() && !failure ? [el('div', '', t('files.viewerBehind'))] : []),
      ...(closedBy ? [el('div', '', t(closedBy))] : []),
      ...(isInPart ? [el('div', '', t('files.viewerPagePart'))] : []),
      ...(looksLikeSecret(editor.value) ? [el('div', '', t('files.viewerSecret'))] : []),
    );
  }

  function onChange(text: string): void {
    handed = text;
    onTyped();
  }

  function onTyped(): void {
    renderControls();
    keeping.typed();
    // What was typed is taken out again: nothing is left to save.
    if (buffer.isBehind() && !buffer.isDirty()) void follow();
  }

  function render(): void {
    if (handed !== undefined) field.value = handed;
    isEditing &&= buffer.closedBy() === undefined;
    // The agent is told which text stands beside its chat.
    win.dataset.path = place.path;
    editor.hidden = !isEditing;
    body.hidden = isEditing;
    if (!isEditing && !showDesign?.(body, editor.value, { path: place.path, onChange })) {
      const drawing = renderView(place.path, file.name, editor.value);
      redrawMd(body, drawing, () => {
        body.replaceChildren(drawing);
        return body;
      });
    }
    if (buffer.closedBy() === undefined) wireTasks(body, editor.value, ({ at, line }) => void tick(at, line));
    renderControls();
    renderNotes();
  }

  /** On a text that is saved already, or just being saved, a tick is saved at once. */
  async function tick(at: number, line: string): Promise<void> {
    const hadUnsaved = buffer.isDirty() && !isSaving;
    editor.value = tickTask(editor.value, at, line);
    render();
    onTyped();
    if (!hadUnsaved) await save();
    body.querySelector<HTMLElement>(`[data-focus="task-${at}"]`)?.focus({ preventScroll: true });
  }

  const follow = oneAtATime(async () => {
    const wasBehind = buffer.isBehind();
    if (await buffer.follow(() => !isSaving)) render();
    else if (buffer.isBehind() !== wasBehind) renderNotes();
  });

  function setMode(wantsEditor: boolean): void {
    const hasMoved = wantsEditor && body.scrollTop !== readFrom;
    const place = hasMoved ? placeAtTop(body, editor.value) : undefined;
    isEditing = wantsEditor;
    render();
    if (isEditing) {
      if (place !== undefined) scrollEditor(editor, place);
      editor.focus({ preventScroll: place !== undefined });
    } else {
      scrollDrawing(body, editor.value, editor.selectionStart);
      readFrom = body.scrollTop;
      // Changes on disk were passed over while something was unsaved.
      void follow();
    }
  }

  function showLine(line: number): void {
    const end = editor.value.split('\n', line).join('\n').length;
    const row = body.querySelector('.viewer-code')?.children[line - 1];
    if (isEditing) scrollEditor(editor, end);
    else if (!row) scrollDrawing(body, editor.value, end);
    row?.classList.add('is-meant');
    row?.scrollIntoView({ block: 'center' });
  }

  /** One after another: each names the time that the one before left. */
  function save(mayAsk = true): Promise<void> {
    const next = () => write(mayAsk);
    saving = saving.then(next, next);
    return saving;
  }

  async function write(mayAsk: boolean): Promise<void> {
    if (!buffer.isDirty()) return;
    isSaving = true;
    // A button that is switched off would drop the focus.
    if (saveButton.matches(':focus')) (isEditing ? editor : body).focus();
    renderControls();
    const outcome = await buffer.save(mayAsk);
    isSaving = false;
    isJustSaved = outcome === 'saved';
    failure = typeof outcome === 'string' ? '' : outcome.error;
    isFound &&= buffer.isDirty();
    buffer.keep();
    render();
    if (!isJustSaved) return;
    tellProjectsChanged();
    setTimeout(() => {
      isJustSaved = false;
      renderControls();
    }, SAVED_LABEL_MS);
  }

  const fileDir = () => place.path.replace(/[/\\][^/\\]*$/, '');
  const liveRefresh = (isChanged: (folder: string) => boolean) => void (isChanged(fileDir()) && follow());
  viewerRefreshers.add(liveRefresh);
  editor.setSelectionRange(0, 0);
  editor.addEventListener('input', onTyped);
  if (isMarkdown(file.name)) takePastedTables(editor);
  printAsRead(editor, () => el('div', 'viewer-body', renderView(place.path, file.name, editor.value)));
  editor.addEventListener('keydown', (event) => {
    if (event.key !== 'Tab' || event.shiftKey || event.ctrlKey) return;
    event.preventDefault();
    typeOver(editor, indentOf(editor.value));
  });
  saveBeforeLeaving(buffer.keep, life.signal);
  saveBeforeOthersRead(async () => {
    if (!buffer.isAsking()) await save(false);
    return (failure || buffer.isAsking()) && buffer.isDirty()
      ? { path: place.path, text: field.value }
      : undefined;
  }, life.signal);
  win.addEventListener('keydown', (event) => {
    if (!isShortcut(event, 'saveFile')) return;
    event.preventDefault();
    void save();
  });
  head.append(saveButton, modeButton);
  head.after(notes);
  body.after(editor);
  // Its pictures are there when it is printed from the editor.
  if (isEditing) body.replaceChildren(renderView(place.path, file.name, editor.value));
  render();
  return {
    isDirty: buffer.isDirty,
    showLine,
    stop() {
      viewerRefreshers.delete(liveRefresh);
      life.abort();
      keeping.stop();
      buffer.forget();
    },
  };
}
