// The rows of the plan sheet: ticking, rewriting, adding and deleting items, and notes on them.
import { button, named } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { svgIcon } from '../base/icons.ts';
import { docOf } from '../base/size-watch.ts';
import { focusKey } from '../media-kit/keep-focus.ts';
import { performSend } from '../send/perform-send.ts';
import type { PlanDocItem } from './plan-doc.ts';
import { planAgentIcon } from './plan-elements.ts';
import type { PlanRecord } from './plan-record.ts';

export const NOTE_ICON = [
  'M6.5 5h11a2 2 0 0 1 2 2v7.5a2 2 0 0 1-2 2H11l-4 3.5v-3.5h-.5a2 2 0 0 1-2-2V7a2 2 0 0 1 2-2z',
];
const TICK_ICON = ['M6 12.5l4 4 8-9'];

/**
 * Typing calls `edited` alone, so the field under the caret stays as it is. Changes to the rows
 * themselves go through `changed`, which calls `redraw` as well.
 */
export interface Sheet {
  readonly element: HTMLElement;
  record: PlanRecord;
  /** The item whose text last had the focus. */
  lastFocus?: PlanDocItem;
  edited(): void;
  redraw(): void;
}

/**
 * Plain text only: pasted formatting brings no elements in, so `textContent` is the whole text of
 * the item.
 */
export function editable(className: string, text: string, hint: string): HTMLElement {
  const line = el('div', className, text);
  line.setAttribute('contenteditable', 'plaintext-only');
  line.spellcheck = false;
  line.role = 'textbox';
  line.ariaLabel = hint;
  line.dataset.ph = hint;
  return line;
}

/** Puts the caret at the end of an item. */
export function planFocusItem(sheet: HTMLElement, index: number): void {
  // The index counts drawn text fields. It equals the place in `planDoc.items` because each item
  // draws exactly one, so callers redraw first.
  const text = sheet.querySelectorAll<HTMLElement>('.plan-item-text')[index];
  if (!text) return;
  text.focus();
  docOf(sheet).getSelection()?.collapse(text, text.childNodes.length);
}

function changed(sheet: Sheet): void {
  sheet.edited();
  sheet.redraw();
}

export function addItem(sheet: Sheet, at: number): void {
  // With `src` null the item survives `planDocMerge` although no list of the agent names it.
  sheet.record.planDoc.items.splice(at, 0, { text: '', status: 'todo', src: null, own: true });
  changed(sheet);
  planFocusItem(sheet.element, at);
}

export function toggleNote(sheet: Sheet, item: PlanDocItem): void {
  // The record holds one open item, so opening a second note field closes the first.
  sheet.record.noteOpen = sheet.record.noteOpen === item ? null : item;
  sheet.redraw();
  const field = sheet.element.querySelector<HTMLElement>('.plan-note-input');
  const openers = sheet.element.querySelectorAll<HTMLElement>('.plan-note-btn');
  // Without a field the note was just closed, and the focus returns to the button of its item.
  (field ?? openers[sheet.record.planDoc.items.indexOf(item)])?.focus();
}

/** By it the focus finds the item again in the agent's next list. */
const nameOf = ({ src, text }: PlanDocItem): string => src ?? text;

export function itemRows(sheet: Sheet): HTMLElement[] {
  const { planDoc, planNotes, noteOpen } = sheet.record;
  return planDoc.items.flatMap((item, drawnAt) => {
    const notes = planNotes.get(item) ?? [];
    const noteClass = `plan-note-btn${notes.length > 0 ? ' has-notes' : ''}`;
    const note = button(
      noteClass,
      () => toggleNote(sheet, item),
      svgIcon(NOTE_ICON),
      String(notes.length || ''),
    );
    const state = ['done', 'doing'].includes(item.status) ? item.status : 'todo';
    const row = el(
      'div',
      `plan-item plan-${state}`,
      tickBox(sheet, item, drawnAt),
      textOf(sheet, item, drawnAt),
    );
    row.append(focusKey(named(note, t('chat.planNoteAdd')), `note ${nameOf(item)}`));
    const sent = notes.map((text) => el('div', 'plan-item-note', text));
    return [row, ...sent, ...(noteOpen === item ? [noteField(sheet, item)] : [])];
  });
}

/** While the person typed, the agent may have dropped an item that is still drawn: touched, it is the person's. */
function placeOf({ record: { planDoc } }: Sheet, item: PlanDocItem, drawnAt: number): number {
  // `drawnAt` may lie beyond a list that has become shorter: an item drawn at 5 goes to the end of
  // a list of 3, and the result is 3. So callers must use the returned place, not `drawnAt`.
  if (!planDoc.items.includes(item)) planDoc.items.splice(drawnAt, 0, Object.assign(item, { src: null }));
  return planDoc.items.indexOf(item);
}

function tickBox(sheet: Sheet, item: PlanDocItem, drawnAt: number): HTMLElement {
  const tick = () => {
    const at = placeOf(sheet, item, drawnAt);
    item.status = item.status === 'done' ? 'todo' : 'done';
    changed(sheet);
    // The redraw has made new boxes, so the focus is set again by place.
    sheet.element.querySelectorAll<HTMLElement>('.plan-box')[at]?.focus();
  };
  const box = focusKey(named(button('plan-box', tick), t('chat.planTick')), `tick ${nameOf(item)}`);
  box.role = 'checkbox';
  box.ariaChecked = String(item.status === 'done');
  if (item.status === 'done') box.append(svgIcon(TICK_ICON));
  if (item.status === 'doing') box.append(planAgentIcon(sheet.record.col.dataset.agent ?? ''));
  return box;
}

function textOf(sheet: Sheet, item: PlanDocItem, drawnAt: number): HTMLElement {
  const line = editable('plan-item-text', item.text, t('chat.planItemPh'));
  line.addEventListener('focus', () => {
    sheet.lastFocus = item;
  });
  line.addEventListener('input', () => {
    placeOf(sheet, item, drawnAt);
    // The engine leaves a line break in an emptied field.
    if (!line.textContent?.replace('\n', '')) line.replaceChildren();
    // `own` keeps `planDocMerge` from putting the agent's wording back, while `src` stays, so the
    // agent's next list still finds the item and updates its status.
    Object.assign(item, { text: line.textContent ?? '', own: true });
    sheet.edited();
  });
  line.addEventListener('keydown', (event) => {
    // During composition, Enter and Backspace belong to the input method.
    if (event.isComposing) return;
    if (event.key === 'Enter' && !event.shiftKey) {
      event.preventDefault();
      addItem(sheet, placeOf(sheet, item, drawnAt) + 1);
    } else if (event.key === 'Backspace' && !line.textContent) {
      event.preventDefault();
      const at = placeOf(sheet, item, drawnAt);
      const { items, removed } = sheet.record.planDoc;
      items.splice(at, 1);
      // `planDocMerge` skips these texts, or the agent's next list would bring the item back. For
      // "Write tests" reworded to "Write unit tests", it is "Write tests" that is remembered.
      if (item.src !== null) removed.push(item.src);
      changed(sheet);
      // The item above gets the focus. After the first one is deleted, it is the one that moved up
      // to 0; in an empty list nothing happens.
      planFocusItem(sheet.element, Math.max(0, at - 1));
    }
  });
  return line;
}

/** A note goes to the agent as an ordinary message. */
function noteField(sheet: Sheet, item: PlanDocItem): HTMLElement {
  const { col, planNotes } = sheet.record;
  const field = el('textarea', 'plan-note-input');
  field.rows = 1;
  field.placeholder = t('chat.planNotePh');
  field.value = drafts.get(item) ?? '';
  field.addEventListener('input', () => drafts.set(item, field.value));
  field.addEventListener('keydown', (event) => {
    if (event.isComposing) return;
    // Escape only closes the field; the draft is there again at the next opening.
    if (event.key === 'Escape') return toggleNote(sheet, item);
    if (event.key !== 'Enter' || event.shiftKey) return;
    event.preventDefault();
    const text = field.value.trim();
    if (!text) return;
    drafts.delete(item);
    // The note must be stored before `toggleNote`, whose redraw shows it under the item and counts
    // it on the button. The sending isn't awaited.
    planNotes.set(item, [...(planNotes.get(item) ?? []), text]);
    toggleNote(sheet, item);
    void performSend(col, {
      text,
      atts: [],
      quotes: [{ text: t('chat.planNoteQuote', { item: item.text }) }],
    });
  });
  return field;
}

/** A note that isn't sent yet outlives a redraw. */
const drafts = new WeakMap<PlanDocItem, string>();
