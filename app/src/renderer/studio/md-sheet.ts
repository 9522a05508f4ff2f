// A plan or a text: drawn as a page whose task items can be worked on, or edited as it is written.
import { mergeText } from '../../shared/merge-text.ts';
import { kindOf } from '../../shared/studio-docs.ts';
import { textOf } from '../../shared/values.ts';
import { firstPress, iconButton } from '../base/buttons.ts';
import { isBegun } from '../base/comment-field.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { svgIcon } from '../base/icons.ts';
import { printAsRead } from '../base/open-text.ts';
import { takePastedTables } from '../base/pasted-table.ts';
import { setMd } from '../base/set-md.ts';
import { docOf } from '../base/size-watch.ts';
import { readStoredRecord, writeStored } from '../base/stored.ts';
import { addTask, dropTask, tickTask, wireTasks } from '../base/task-lines.ts';
import { openChatFromProject } from '../chats/open-chat.ts';
import { changedFilesIn } from '../feed/step-row.ts';
import { withLineEndsOf } from '../files/viewer/text-buffer.ts';
import { focusKey } from '../media-kit/keep-focus.ts';
import { planButtonEl, planIconBtn } from '../plan/plan-elements.ts';
import { calls } from '../state/calls/index.ts';
import { chatDisplayTitle } from '../state/chat-record.ts';
import { projectBaseName } from '../state/projects.ts';
import { keepMdPlace, takeWritten } from './md-place.ts';
import { studioCommentField } from './own-chat.ts';
import { chatWithDoc, liesIn } from './studio-folder.ts';
import { studioDraw } from './studio-head.ts';
import { STUDIO_ICON } from './studio-icons.ts';
import { saveTyping, studioSave } from './studio-save.ts';
import type { StudioFile, StudioState } from './studio-state.ts';
import type { StudioSheet } from './studio-table.ts';
import { studioRender } from './studio-window.ts';

/** A chat that goes on from another one works on in the documents of that. */
function inOtherStudio({ col, folder }: StudioState): HTMLElement[] {
  // Looks for the newest changed file that a studio can show and that lies outside this folder;
  // without one, or without a chat that owns it, the empty studio offers nothing more.
  const path = changedFilesIn(col).findLast((each) => kindOf(each) && !liesIn(each, folder));
  const other = path && chatWithDoc(path);
  if (!other) return [];
  const words = t('studio.inOther', { name: projectBaseName(path), chat: chatDisplayTitle(other.chat) });
  const open = () => {
    openChatFromProject(other.agent, other.chat);
    void calls.openInStudio(path);
  };
  return [el('span', '', words), planButtonEl('btn small primary', t('dev.openThere'), '', open)];
}

/**
 * Stands in the sheet when there is no file to draw: either the studio has documents but none
 * could be read, and then the reason is shown, or it has none yet.
 */
function studioEmpty(studio: StudioState): HTMLElement {
  const words = studio.docs.length
    ? [el('b', '', t('studio.unreadable')), el('span', '', studio.unread ?? '')]
    : [el('b', '', t('studio.emptyTitle')), el('span', '', t('studio.emptyHint')), ...inOtherStudio(studio)];
  return el('div', 'empty-state', svgIcon(STUDIO_ICON.studio), ...words);
}

function pageOf(studio: StudioState, words: string): HTMLElement {
  const text = el('div', 'answer');
  setMd(text, words, null, studio.folder);
  return el('div', 'plan-sheet-page studio-md', text);
}

function studioMdView(studio: StudioState, f: StudioFile): HTMLElement {
  const page = pageOf(studio, f.text);
  // Ticking, adding and deleting save the whole text made from `f.text`. With a cut text that
  // would drop the rest of the file, so a cut one gets a note here and no controls on its items.
  page.append(f.truncated ? el('p', 'side-note', t('files.viewerCut')) : studioAddItem(studio, f));
  const tick = ({ at, line }: { at: number; line: string }) =>
    void studioSave(studio, f, tickTask(f.text, at, line), true);
  if (!f.truncated)
    for (const { row, at, line } of wireTasks(page, f.text, tick)) studioTaskWire(studio, f, row, at, line);
  return page;
}

function studioTaskWire(
  studio: StudioState,
  f: StudioFile,
  row: HTMLElement,
  at: number,
  line: string,
): void {
  // Read before the buttons are appended below, since they would then be the row's last child.
  const item = row.lastElementChild?.textContent ?? '';
  const open = () => studio.sheet.querySelector<HTMLTextAreaElement>('.plan-note-input');
  // The page is drawn anew, as after a tick, and the note goes over to it.
  const about = `${f.path}\n${item}`;
  // This finds the field of the old page, as the new one isn't in the sheet yet. It is matched by
  // path and words, not by line, so it follows its item when lines shift. Moving it takes it out
  // of the sheet, so of two items with the same words the first one gets it.
  const begun = open();
  if (isBegun(begun) && begun.dataset.about === about) row.after(begun);
  const note = () => {
    // One note is open at a time: a press at another item replaces the field that stood there.
    open()?.remove();
    const quote = t('studio.itemQuote', { doc: f.name, item });
    const field = studioCommentField(studio, 'plan-note-input', t('chat.planNotePh'), quote);
    field.dataset.about = about;
    row.after(field);
    field.focus();
  };
  const drop = () => void studioSave(studio, f, dropTask(f.text, at, line), true);
  const noteButton = planIconBtn('row-btn', svgIcon(STUDIO_ICON.note), t('chat.planNoteAdd'), note);
  const dropButton = iconButton('close', t('studio.itemDelete'), firstPress(drop), 'plan-tool row-btn');
  // The next item takes the deleted one's line, and so the focus.
  row.append(el('span', 'studio-task-acts', noteButton, focusKey(dropButton, `drop-${at}`)));
}

/** The items that aren't added yet, by their documents. */
const ITEMS = 'vnt.studioItems';

/**
 * Replaces this document's entry and leaves the others as they are. Empty words remove it:
 * spreading an empty string adds no key.
 */
function keepItem(path: string, words: string): void {
  const { [path]: _, ...others } = readStoredRecord(ITEMS);
  writeStored(ITEMS, JSON.stringify({ ...others, ...(words && { [path]: words }) }));
}

function studioAddItem(studio: StudioState, f: StudioFile): HTMLElement {
  const field = el('input', '');
  field.placeholder = t('studio.addItem');
  field.dataset.focus = 'add';
  // Every drawing builds a new field, so half-typed words come back from the storage, where each
  // input has put them.
  field.value = textOf(readStoredRecord(ITEMS)[f.path]);
  field.addEventListener('input', () => keepItem(f.path, field.value));
  field.addEventListener('keydown', (event) => {
    // An item is stored trimmed and with single spaces: "  buy   milk " becomes "buy milk", and
    // spaces alone add nothing.
    const item = field.value.trim().replace(/\s+/g, ' ');
    // While a word is still being composed, Enter confirms that word and must not add the item.
    if (event.key !== 'Enter' || event.isComposing || !item) return;
    field.value = '';
    // Setting `value` from code fires no input event, so the stored words have to be removed by
    // hand, or the next drawing would offer the added item again.
    keepItem(f.path, '');
    void studioSave(studio, f, addTask(f.text, item), true);
  });
  return el('label', 'field studio-add', field);
}

function studioMdEdit(studio: StudioState, f: StudioFile): HTMLElement {
  const area = el('textarea', 'studio-edit');
  const { text } = f;
  area.value = text;
  area.spellcheck = false;
  area.ariaLabel = f.name;
  const save = saveTyping(studio, f, text);
  // A textarea gives back its value with plain \n: "a\r\nb" is read as "a\nb". Without the file's
  // own line ends, one typed letter would change every line of such a file.
  area.addEventListener('input', () => save(withLineEndsOf(text, area.value)));
  // Outside changes are merged into this field in place, and the studio is rendered again just
  // when something was taken. With a selection, an equal text or a failed merge, `takeWritten`
  // changes nothing and gives false.
  f.follow = () => takeWritten(area, f) && studioRender(studio);
  takePastedTables(area);
  // Prints what stands in the field at that moment, drawn as a page, even if it isn't saved yet.
  printAsRead(area, () => pageOf(studio, area.value));
  // The question is asked now, while the old sheet and its focus still exist. The focus itself
  // waits for a microtask, because the field isn't in the document until `draw` has gone on to
  // `studioDraw`. It must not scroll, as `draw` restores the reading place.
  if (takesKeys(studio, area)) queueMicrotask(() => area.focus({ preventScroll: true }));
  return area;
}

/** Whether the person's next keys are meant for this text, which is about to be shown. */
function takesKeys({ sheet, stage }: StudioState, area: HTMLTextAreaElement): boolean {
  const focused = docOf(sheet).activeElement;
  // Whoever writes to the agent by now goes on there.
  if (focused?.matches('textarea:not(.studio-edit), input')) return false;
  // The field of the drawing before, if there was one: `area` itself isn't in the sheet yet.
  const edited = sheet.querySelector<HTMLTextAreaElement>('.studio-edit');
  if (!edited) return true;
  // Where another program's text or document takes the place of the one that was typed in, the person reads it first.
  if (focused === edited) return edited.value === area.value;
  // Focus on a control in the sheet's head still counts as working on this text; focus anywhere
  // else, or none, leaves the keys alone.
  return stage.querySelector('.plan-sheet-head')?.contains(focused) === true;
}

export const mdSheet: StudioSheet = {
  merge: mergeText,
  draw(studio, f) {
    // The focused control's name and the reading place are both taken before `studioDraw`, which
    // replaces the elements that they are read from.
    const focused = studio.sheet.querySelector<HTMLElement>('[data-focus]:focus')?.dataset.focus;
    // A cut text is shown but not edited, even in edit mode: saving it would lose the part that
    // wasn't read.
    const isEdited = studio.edit && !f.truncated;
    const view = isEdited ? studioMdEdit : studioMdView;
    const comeBack = keepMdPlace(studio.sheet, f, isEdited);
    // The view is built in full before the old sheet goes, which is what lets a begun note move
    // over and `takesKeys` look at the old field. A file without a path stands for no document.
    studioDraw(studio, f, f.path ? view(studio, f) : studioEmpty(studio));
    comeBack();
    const find = (name: string) => studio.sheet.querySelector<HTMLElement>(`[data-focus="${name}"]`);
    // A control that is gone hands its focus to the field for new items, as after the last item is
    // deleted. In the editor neither exists, and nothing happens here.
    if (focused) (find(focused) ?? find('add'))?.focus({ preventScroll: true });
  },
};
