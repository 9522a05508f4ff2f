// The plan as a document in the plan window.

import { copyToClipboard } from '../base/clipboard.ts';
import { uiDate } from '../base/dates.ts';
import { el, icon } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { svgCopy, svgIcon } from '../base/icons.ts';
import { menuRow, openMenuPop } from '../base/menu-pop.ts';
import { PRESSED, pressOver } from '../base/press-over.ts';
import { docOf } from '../base/size-watch.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus, flashUnsaved } from '../base/toast.ts';
import { focusKey, keepFocus } from '../media-kit/keep-focus.ts';
import { calls } from '../state/calls/index.ts';
import { agentLabel } from '../windows/agents.ts';
import { planDocLink, planDocText, planDone, planSubject } from './plan-doc.ts';
import { planAgentIcon, planIconBtn, planIconText } from './plan-elements.ts';
import {
  addItem,
  editable,
  itemRows,
  NOTE_ICON,
  planFocusItem,
  type Sheet,
  toggleNote,
} from './plan-items.ts';
import { isPlanRecord, type PlanRecord } from './plan-record.ts';
import { type PlanStage, planChatOf, planStageOf } from './plan-stage.ts';
import { chatOwnName, openPlanWindow } from './plan-window.ts';

const PLAN_ICON = {
  doc: [
    'M14.5 3.5H10a2 2 0 0 0-2 2V15a2 2 0 0 0 2 2h7a2 2 0 0 0 2-2V8z',
    'M14.5 3.5V8H19',
    'M4.5 8v10.5a2 2 0 0 0 2 2H15',
  ],
  download: ['M12 4v11M7.5 10.5L12 15l4.5-4.5', 'M5 19.5h14'],
  item: ['M4 5h5v5H4zM4 14h5v5H4z', 'M13 7.5h7M13 16.5h7'],
};

/** `stale`: a list of the agent came while the person was typing. */
const sheets = new WeakMap<HTMLElement, Sheet & { stale?: boolean }>();

/** `onEdit` is told of every change that the person makes. */
export function showPlanSheet(record: PlanRecord, onEdit: (record: PlanRecord) => void): void {
  // Read before the window opens, because opening runs the former owner's `_release`. What stood
  // here decides below where the back button leads.
  const before = planStageOf(record.col)?._owner;
  const element = openPlanWindow(record.col);
  const stage = planStageOf(record.col) as PlanStage;
  // From one plan to the next, `_back` stays as it was, so the way back to a studio survives.
  // After a studio whose view is 'media' it becomes 'media'; after an empty window it is null and
  // no back button is drawn.
  if (!isPlanRecord(before))
    stage._back = before && 'folder' in before && 'view' in before ? String(before.view) : null;
  stage._owner = record;
  // During focusout the next element doesn't have the focus yet, so the check waits for a timer,
  // and then for a press to end: a redraw in mid-press would take the pressed button away.
  const onLeave = () => setTimeout(() => pressOver(docOf(element)).then(() => catchUp(stage)));
  // Has to come before `sheets.set` below: an entry in the map means that the listener is there
  // already. It holds the stage, not the sheet, so it also serves later sheets in the same
  // element.
  if (!sheets.has(element)) element.addEventListener('focusout', onLeave);
  const sheet: Sheet = {
    element,
    record,
    // Looks the record up at each edit, so that after `movePlanSheet` the changes count for the
    // new plan.
    edited: () => onEdit(sheet.record),
    redraw: () => renderPlanSheet(stage),
  };
  // The drawing finds its sheet through this map, so the entry must be there before the first
  // redraw.
  sheets.set(element, sheet);
  sheet.redraw();
}

/** The open sheet goes on with the items, which another plan has taken over. */
export function movePlanSheet(stage: PlanStage, record: PlanRecord): void {
  // Nothing is drawn here. The record and the stage's `_owner` change together, since
  // `refreshPlanSheet` and `catchUp` draw only while the two agree.
  const sheet = sheets.get(stage._sheet);
  if (!sheet) return;
  sheet.record = record;
  stage._owner = record;
}

/** The agent's list is never drawn under the person's caret, nor under a press. */
export function refreshPlanSheet(record: PlanRecord): void {
  const stage = planStageOf(record.col);
  // Compared by identity: a list for a plan that the window no longer shows changes nothing in it.
  const sheet = stage?._owner === record && sheets.get(stage._sheet);
  if (!stage || !sheet) return;
  const page = docOf(sheet.element);
  const focused = page.activeElement;
  // Only a text field inside the sheet holds the drawing back; a focused button or the composer
  // doesn't. `catchUp` draws what was put off here.
  if (sheet.element.contains(focused) && focused?.matches('textarea, [contenteditable]')) sheet.stale = true;
  else if (page.querySelector(PRESSED)) void pressOver(page).then(() => refreshPlanSheet(record));
  else sheet.redraw();
}

/**
 * Focus that moves to another element of the sheet leaves `stale` set for a later focusout. The
 * comparison with the owner keeps a late timer from drawing a plan over a studio.
 */
function catchUp({ _sheet: element, _owner: owner }: PlanStage): void {
  const sheet = sheets.get(element);
  if (sheet?.stale && sheet.record === owner && !element.contains(docOf(element).activeElement))
    sheet.redraw();
}

function renderPlanSheet(stage: PlanStage): void {
  const sheet = sheets.get(stage._sheet);
  if (!sheet) return;
  sheet.stale = false;
  // The scrolling element is built anew each time, so its place is read before the swap and set
  // after it, once the new one is in the page. The first drawing starts at 0.
  const top = sheet.element.querySelector('.plan-sheet-scroll')?.scrollTop ?? 0;
  const list = el('div', 'plan-sheet-list', ...itemRows(sheet));
  const page = el('div', 'plan-sheet-page', titleOf(sheet), metaOf(sheet.record), list);
  const scroll = el('div', 'plan-sheet-scroll', page);
  // The head row doesn't stay here: the observer from `planLiftHead` moves it to the title bar, in
  // place of the former one.
  keepFocus(sheet.element, () =>
    sheet.element.replaceChildren(headOf(sheet, stage._back), toolsOf(sheet), scroll),
  );
  scroll.scrollTop = top;
}

/**
 * The name is the focus key as well, so a rebuilt button has the same key as the one it replaces.
 */
const tool = (name: string, picture: Node, title: string, press: () => void) =>
  focusKey(planIconBtn(name, picture, title, press), name);

async function copy({ element }: Sheet, text: string, done: string): Promise<void> {
  flashStatus((await copyToClipboard(text)) ? done : t('copy.failed'), element);
}

function headOf(sheet: Sheet, back: PlanStage['_back']): HTMLElement {
  const { planDoc: doc, col } = sheet.record;
  // A rejected export becomes undefined, so `flashUnsaved` gets to judge that case too.
  const download = async () => {
    const answer = await sundrel()
      .exportChat({ title: planSubject(doc), doc: planDocText(doc) })
      .catch(() => undefined);
    flashUnsaved(answer, t('chat.planDownloadFail'), sheet.element);
  };
  const copyLink = () => void copy(sheet, planDocLink(doc), t('chat.planLinkCopied'));
  // The menu hangs on the button that opens it. The type is written out because the initialiser
  // refers to `more` itself.
  const more: HTMLElement = tool('plan-more', icon('more'), t('chat.planMore'), () =>
    openMenuPop(more, [menuRow(null, t('chat.planCopyLink'), copyLink)]),
  );
  return el(
    'div',
    'plan-sheet-head',
    back ? backButton(col, back) : '',
    planIconText('plan-doc-name', svgIcon(PLAN_ICON.doc), planSubject(doc)),
    el(
      'span',
      'plan-sheet-count',
      t('chat.planCount', { done: planDone(doc.items), total: doc.items.length }),
    ),
    el('span', 'plan-sheet-sp'),
    tool('plan-download', svgIcon(PLAN_ICON.download), t('chat.planDownload'), download),
    more,
  );
}

function backButton(col: HTMLElement, view: string): HTMLElement {
  // Every view but 'media' counts as documents. The visible label has the same key with `Short`
  // added, such as 'chat.planBackMediaShort'.
  const key = view === 'media' ? 'chat.planBackMedia' : 'chat.planBackDocs';
  const back = tool('plan-back', svgIcon(['M14 7l-5 5 5 5']), t(key), () =>
    calls.openStudio(col, null, view),
  );
  back.append(t(`${key}Short`));
  return back;
}

function toolsOf(sheet: Sheet): HTMLElement {
  // Asked for at the press: the agent's next turn may have moved the sheet to its plan.
  const docNow = () => sheet.record.planDoc;
  const comment = () => {
    const { items } = docNow();
    const item =
      items.find((each) => each === sheet.lastFocus) ??
      items.find(({ status }) => status === 'doing') ??
      items[0];
    if (item) toggleNote(sheet, item);
  };
  const copyText = () => void copy(sheet, planDocText(docNow()), t('chat.planTextCopied'));
  return el(
    'div',
    'plan-doc-tools',
    tool('plan-add', svgIcon(PLAN_ICON.item), t('chat.planAddItem'), () =>
      addItem(sheet, docNow().items.length),
    ),
    tool('plan-comment', svgIcon(NOTE_ICON), t('chat.planNoteAdd'), comment),
    tool('plan-copy', svgCopy(), t('chat.planCopyText'), copyText),
  );
}

function titleOf(sheet: Sheet): HTMLElement {
  const title = editable('plan-sheet-title', planSubject(sheet.record.planDoc), t('chat.planTitle'));
  title.addEventListener('input', () => {
    const doc = sheet.record.planDoc;
    // A pasted line break becomes a space in the stored title, while the field itself is left
    // alone, so the caret doesn't jump.
    doc.title = (title.textContent ?? '').replaceAll('\n', ' ').trim();
    sheet.edited();
    // Looked up from the whole window, because the name has moved with the head row out of the
    // sheet into the title bar.
    title.closest('.plan-window')?.querySelector('.plan-doc-name .cut')?.replaceChildren(planSubject(doc));
  });
  title.addEventListener('keydown', (event) => {
    // Enter that confirms an input method's composition belongs to the text. Any other Enter makes
    // no line break but goes on to the first item.
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    planFocusItem(sheet.element, 0);
  });
  return title;
}

function metaOf({ col, planDoc }: PlanRecord): HTMLElement {
  const { agent, chat } = planChatOf(col);
  const day = { day: 'numeric', month: 'short', year: 'numeric' } as const;
  // An empty text comes back as it is, so a chat without a name or a plan without a date leaves no
  // bare icon or empty part.
  const part = (text: string, picture?: Node) => text && planIconText('plan-meta-part', picture, text);
  return el(
    'div',
    'plan-sheet-meta',
    part(planDoc.created ? uiDate(new Date(planDoc.created), day) : ''),
    part(agentLabel(agent), planAgentIcon(agent)),
    part(chatOwnName(chat)),
  );
}
