// The plan in its agent window: the card above the answer, and the strip above the composer.
import type { ChatMessage } from '../../shared/chat-records.ts';
import { chatTitleFrom, headOf } from '../../shared/utils-text.ts';
import { button, named } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { docOf } from '../base/size-watch.ts';
import type { PlanQuote } from '../state/calls/plan.ts';
import { chatDisplayTitle } from '../state/chat-record.ts';
import type { PendingClaude } from '../state/turns.ts';
import { feedOf, focusInput, writeInto } from '../windows/lookups.ts';
import {
  type AgentList,
  PLAN_LINK_RE,
  type PlanDoc,
  planDocLoad,
  planDocMerge,
  planDocNew,
  planDocNext,
  planDocSave,
  planDocText,
  planDone,
  planDragWire,
  planSubject,
} from './plan-doc.ts';
import { notePlanOfTurn, planOfTurn } from './plan-of-turn.ts';
import { isPlanRecord, type PlanRecord } from './plan-record.ts';
import { movePlanSheet, refreshPlanSheet, showPlanSheet } from './plan-sheet.ts';
import { closePlanWindow, planChatOf, planStageOf, planStages } from './plan-stage.ts';
import { chatOwnName } from './plan-window.ts';
import './plan.css';

const SUBJECT_MAX = 80;

/** By the row of the answer. */
const records = new WeakMap<Node, PlanRecord>();
/** By agent window. */
const strips = new WeakMap<HTMLElement, { readonly element: HTMLElement; owner: PlanRecord }>();
const watched = new WeakSet<HTMLElement>();

const rowOf = (bubble: HTMLElement): HTMLElement => bubble.closest<HTMLElement>('.bubble-row') ?? bubble;

/** A new list of the agent; an empty one ends the turn's plan. */
export function renderPlan(turn: PendingClaude, turnId: string, items: AgentList): void {
  const col = turn.history.closest<HTMLElement>('.agent-col');
  const known = records.get(rowOf(turn.bubble));
  if (!col) return;
  if (!Array.isArray(items) || items.length === 0) {
    if (known) dropPlan(known);
    delete turn.planId;
    notePlanOfTurn(turnId, null);
    return;
  }
  const kept = known?.planDoc ?? planOfTurn(turnId);
  const last = kept ? null : lastPlanOf(turn, col);
  const next = last && planDocNext(last, items);
  const doc = kept ?? next ?? planDocNew([], col.dataset.agent);
  doc.title ||= subjectOf(turn.chat);
  planDocSave(planDocMerge(doc, items));
  turn.planId = doc.id;
  notePlanOfTurn(turnId, doc.id);
  const record = known ?? newRecord(col, doc, turn.bubble);
  if (next) moveOpenSheets(last, record);
  else if (!known && last) leaveFinishedSheet(col, last, record);
  planRefresh(record);
}

/** The person goes on writing in the plan that the agent hears of. */
function moveOpenSheets(last: PlanDoc, record: PlanRecord): void {
  for (const stage of planStages()) {
    const open = stage._owner;
    if (!isPlanRecord(open) || open.planDoc !== last) continue;
    if (stage._col !== record.col) refreshPlanSheet(open);
    else {
      Object.assign(record, { planNotes: open.planNotes, noteOpen: open.noteOpen });
      movePlanSheet(stage, record);
    }
  }
}

/** Beside new work, a window with a plan that is done would say that all is done. */
function leaveFinishedSheet(col: HTMLElement, last: PlanDoc, record: PlanRecord): void {
  const stage = planStageOf(col);
  const open = stage?._owner;
  const isFinished = planDone(last.items) === last.items.length;
  if (!stage || !isPlanRecord(open) || open.planDoc !== last || !isFinished) return;
  if (!stage.contains(docOf(stage).activeElement)) showPlanSheet(record, planEdited);
}

/** What the agent knows as the chat's plan: a copy that waits to be sent is none yet. */
function lastPlanOf({ bubble, chat }: PendingClaude, col: HTMLElement): PlanDoc | null {
  const shown = bubble.isConnected ? strips.get(col)?.owner.planDoc : undefined;
  if (shown && !shown.handoff) return shown;
  return planDocLoad(chat?.messages.findLast(({ planId }) => planId)?.planId ?? '');
}

export function restorePlan(bubble: HTMLElement, msg: ChatMessage): void {
  const col = bubble.closest<HTMLElement>('.agent-col');
  // A crash cut the answer off before its line could name the plan.
  const doc = msg.planId ? planDocLoad(msg.planId) : planOfTurn(msg.appTurnId);
  if (!col || !doc) return;
  msg.planId = doc.id;
  // Its chat may have had no name yet when the plan was made.
  if (!doc.title) planDocSave(Object.assign(doc, { title: subjectOf(planChatOf(col).chat) }));
  planRefresh(newRecord(col, doc, bubble));
}

/** "Yes, do it" is no name for a plan. */
const TELLS_A_TASK = /(?:\S+\s+){3}\S/;

/** The chat's name tells of its first task; a later plan is named after the message that asked for it. */
function subjectOf(chat: PendingClaude['chat']): string {
  const asked = chat?.messages.filter(({ role }) => role === 'user') ?? [];
  const task = asked.findLast(({ text }) => TELLS_A_TASK.test(text ?? ''));
  const ownName = chat && chatOwnName(chat) ? chatDisplayTitle(chat) : '';
  const name = task && task !== asked[0] ? chatTitleFrom(task.text) : ownName;
  return name.length > SUBJECT_MAX ? `${headOf(name, SUBJECT_MAX - 1).trimEnd()}…` : name;
}

function newRecord(col: HTMLElement, planDoc: PlanDoc, bubble?: HTMLElement): PlanRecord {
  const record: PlanRecord = { col, planDoc, planNotes: new Map(), ...(bubble && { bubble }) };
  if (bubble) records.set(rowOf(bubble), record);
  watchFeed(col);
  return record;
}

function planRefresh(record: PlanRecord): void {
  fillCard(record);
  if (isAlive(record)) showPlanStrip(record);
  refreshPlanSheet(record);
}

/** It stands inside the answer's row, so that it goes wherever that row goes. */
function fillCard(record: PlanRecord): void {
  if (!record.bubble) return;
  record.planChipEl ??= el('div', 'plan-chip');
  if (!record.planChipEl.parentNode) record.bubble.before(record.planChipEl);
  const rows = record.planDoc.items.map(({ text, status }) => {
    const state = status === 'done' || status === 'doing' ? status : 'todo';
    const mark = named(el('span', 'plan-mark'), t(`chat.planState.${state}`));
    mark.role = 'img';
    return el('div', `plan-chip-row is-${state}`, mark, el('span', 'plan-chip-text', text));
  });
  record.planChipEl.replaceChildren(...rows);
}

function dropPlan(record: PlanRecord): void {
  record.planChipEl?.remove();
  if (record.bubble) records.delete(rowOf(record.bubble));
  if (strips.get(record.col)?.owner === record) removeStrip(record.col);
  const stage = planStageOf(record.col);
  if (stage?._owner === record) closePlanWindow(stage);
}

function removeStrip(col: HTMLElement): void {
  strips.get(col)?.element.remove();
  strips.delete(col);
}

function showPlanStrip(record: PlanRecord, byHand = false): void {
  const { col, planDoc: doc } = record;
  if (byHand) record.planClosed = false;
  if (record.planClosed) return;
  const strip = strips.get(col) ?? makeStrip(record);
  strip.owner = record;
  const counts = { done: planDone(doc.items), total: doc.items.length };
  const text = doc.title
    ? t('chat.planPanel', { title: planSubject(doc), ...counts })
    : `${planSubject(doc)}, ${t('chat.planCount', counts)}`;
  strip.element.querySelector('.cut')?.replaceChildren(text);
}

function makeStrip(first: PlanRecord) {
  const { col } = first;
  const sign = el('span', 'sign plan', '☑ ');
  const open = button('plan-strip-open', () => openPlanSheet(strip.owner), sign, el('span', 'cut'));
  open.title = t('chat.planOpenDrag');
  planDragWire(open, () => strip.owner.planDoc);
  const hide = () => {
    strip.owner.planClosed = true;
    removeStrip(col);
    focusInput(col);
  };
  const element = el('div', 'plan-strip', open, named(button('plan-x', hide, '×'), t('chat.planClose')));
  const strip = { element, owner: first };
  strips.set(col, strip);
  col.querySelector('.composer-row')?.prepend(element);
  return strip;
}

function openPlanSheet(record: PlanRecord): void {
  showPlanStrip(record, true);
  showPlanSheet(record, planEdited);
}

function planEdited(record: PlanRecord): void {
  record.planDoc.dirty = true;
  planDocSave(record.planDoc);
  fillCard(record);
  showPlanStrip(record);
}

const isAlive = ({ col, bubble, planDoc, chat }: PlanRecord): boolean =>
  bubble ? feedOf(col)?.contains(bubble) === true : !!planDoc.handoff && planChatOf(col).chat === chat;

/** The strip and the window follow the chat that the feed shows. */
function watchFeed(col: HTMLElement): void {
  const feed = feedOf(col);
  if (!feed || watched.has(feed)) return;
  watched.add(feed);
  new MutationObserver((changes) => {
    // Only what came to the feed's end: an older page never takes the strip.
    const added = changes.flatMap(({ addedNodes }) => [...addedNodes]);
    const atEnd = added.includes(feed.lastChild as Node) ? added : [];
    const newest = atEnd.map((row) => records.get(row)).findLast((record) => record && isAlive(record));
    const owner = strips.get(col)?.owner;
    if (owner && !isAlive(owner)) removeStrip(col);
    if (newest && !strips.get(col)?.owner.planDoc.handoff) showPlanStrip(newest);
    const stage = planStageOf(col);
    if (!stage || !isPlanRecord(stage._owner) || isAlive(stage._owner)) return;
    // The same chat may have been drawn anew.
    if (newest?.planDoc === stage._owner.planDoc) showPlanSheet(newest, planEdited);
    else closePlanWindow(stage);
  }).observe(feed, { childList: true });
}

/** A plan was dropped on the window. A copy waits in its strip and goes with the person's next message. */
export function planHandOff(col: HTMLElement, id: string): void {
  const source = planDocLoad(id.toLowerCase());
  const shown = strips.get(col)?.owner.planDoc;
  if (!source || shown === source || shown?.from === source.id) return;
  const { title, items, removed } = structuredClone(source);
  const copy = {
    ...planDocNew([], col.dataset.agent),
    title,
    items,
    removed,
    from: source.id,
    handoff: true,
  };
  planDocSave(copy);
  showPlanStrip(Object.assign(newRecord(col, copy), { chat: planChatOf(col).chat }), true);
  if (!col.querySelector<HTMLTextAreaElement>('.input')?.value.trim()) writeInto(col, t('chat.planHandoff'));
  focusInput(col);
}

/** Those of the chat's answers, and of the turn that runs. */
function plansIn(col: HTMLElement): PlanDoc[] {
  const saved = planChatOf(col).chat?.messages.flatMap(({ planId }) => planDocLoad(planId ?? '') ?? []) ?? [];
  const drawn = [...(feedOf(col)?.children ?? [])].flatMap((row) => records.get(row)?.planDoc ?? []);
  return [...saved, ...drawn];
}

/** The plans that the text links to, and each of the chat's own that the agent has not seen as it is. */
export function planSendQuotes(col: HTMLElement, text: string): PlanQuote[] {
  const quotes = new Map<string, PlanQuote>();
  const quoteOf = (doc: PlanDoc, head: string) => ({ text: `${head}\n${planDocText(doc)}` });
  for (const [, id = ''] of text.matchAll(PLAN_LINK_RE)) {
    const doc = planDocLoad(id.toLowerCase());
    if (doc) quotes.set(doc.id, quoteOf(doc, t('chat.planLinked')));
  }
  const record = strips.get(col)?.owner;
  for (const doc of new Set([...plansIn(col), ...(record ? [record.planDoc] : [])])) {
    const { dirty, handoff = false } = doc;
    if (!dirty && !(handoff && doc === record?.planDoc)) continue;
    const onRefused = () => {
      planDocSave(Object.assign(doc, { dirty: dirty || doc.dirty, handoff }));
      if (doc !== record?.planDoc) return;
      // The refused message may have begun the window's chat.
      record.chat ??= planChatOf(col).chat;
      if (isAlive(record)) showPlanStrip(record);
    };
    quotes.set(doc.id, { ...quoteOf(doc, handoff ? t('chat.planLinked') : t('chat.planEdited')), onRefused });
    planDocSave(Object.assign(doc, { dirty: false, handoff: false }));
  }
  return [...quotes.values()];
}
