// The plan that the agent and the person share. The agent sends its whole list again and again; the person's edits stay.
import { listOf, parseRecord, recordOf, textOf } from '../../shared/values.ts';
import { t } from '../base/i18n.ts';
import { PLAN_DOC_PREFIX, readStored, writeStored } from '../base/stored.ts';
import { PLAN_DRAG_TYPE } from '../state/drag-types.ts';

export const PLAN_LINK_RE = /varnolt:\/\/plan\/([a-z0-9]+)/gi;

export interface PlanDocItem {
  text: string;
  /** "done", "doing" or "todo". */
  status: string;
  /** The agent's own text, by which the item is known in its next list; null for an item of the person. */
  src: string | null;
  /** The person wrote the text. */
  own: boolean;
}

export interface PlanDoc {
  readonly id: string;
  readonly agent: string;
  readonly created: number;
  title: string;
  items: PlanDocItem[];
  /** The agent's texts of items that the person deleted. */
  removed: string[];
  /** The person changed something that the agent has not seen. */
  dirty: boolean;
  /** On a copy for another window: the plan it was made from, and whether it still has to be sent. */
  from?: string;
  handoff?: boolean;
}

export type AgentList = readonly ({ readonly text?: string; readonly status?: string } | null | undefined)[];

export function planDocNew(items: AgentList, agent = ''): PlanDoc {
  const created = Date.now();
  const id = created.toString(36) + Math.random().toString(36).slice(2, 8);
  return planDocMerge({ id, agent, created, title: '', items: [], removed: [], dirty: false }, items);
}

/** Items that stay are the same records afterwards: an open sheet goes on editing them. */
export function planDocMerge(doc: PlanDoc, items: AgentList): PlanDoc {
  const fresh = items
    .map((entry) => ({ text: entry?.text ?? '', status: entry?.status ?? 'todo' }))
    .filter(({ text }) => text && !doc.removed.includes(text));
  const entries = new Map(fresh.map((entry) => [entry.text, entry]));
  const known = new Set(doc.items.map(({ src }) => src));
  const kept = doc.items.filter(({ src, own }) => src === null || own || entries.has(src));
  for (const item of kept) {
    if (item.src !== null && entries.has(item.src)) continue;
    // The agent has taken the person's wording into its list, or the item is the person's from now on.
    item.src = [item.text, item.text.trim()].find((text) => entries.has(text) && !known.has(text)) ?? null;
    known.add(item.src);
  }

  const merged: PlanDocItem[] = [];
  const placeNewUpTo = (stop?: string) => {
    for (let entry = fresh.shift(); entry && entry.text !== stop; entry = fresh.shift()) {
      if (!known.has(entry.text)) merged.push({ ...entry, src: entry.text, own: false });
      known.add(entry.text);
    }
  };
  for (const item of kept) {
    const entry = item.src === null ? undefined : entries.get(item.src);
    if (entry) {
      placeNewUpTo(entry.text);
      item.status = entry.status;
      if (!item.own) item.text = entry.text;
    }
    merged.push(item);
  }
  placeNewUpTo();
  doc.items = merged;
  return doc;
}

/**
 * The plan of the turn's first list, when that goes on with the chat's last plan: what the person changed there holds.
 * The items move into it, with an open sheet that edits them; the last plan keeps their picture.
 */
export function planDocNext(last: PlanDoc, list: AgentList): PlanDoc | undefined {
  const texts = list.map((entry) => entry?.text ?? '').filter(Boolean);
  const wordings = last.items.flatMap(({ src, text, own }) => (own ? [src, text, text.trim()] : [src]));
  const known = new Set([...last.removed, ...wordings]);
  if (texts.filter((text) => known.has(text)).length < texts.length / 2) return undefined;
  const { agent, title, items, removed, dirty } = last;
  // What the agent still has to hear of, it hears once.
  planDocSave(Object.assign(last, { items: structuredClone(items), dirty: false }));
  return { ...planDocNew([], agent), title, items, removed: [...removed], dirty };
}

/** One record for each id, so that two views of a plan never overwrite each other's edits. */
const inUse = new Map<string, PlanDoc>();

export function planDocSave(doc: PlanDoc): void {
  inUse.set(doc.id, doc);
  writeStored(PLAN_DOC_PREFIX + doc.id, JSON.stringify(doc));
}

export function planDocLoad(id: string): PlanDoc | null {
  const doc = inUse.get(id) ?? readDoc(id);
  if (doc) inUse.set(id, doc);
  return doc;
}

function readDoc(id: string): PlanDoc | null {
  const stored = parseRecord(readStored(PLAN_DOC_PREFIX + id) ?? '');
  if (!Array.isArray(stored?.items)) return null;
  const itemOf = ({ text, status, src, own }: Readonly<Record<string, unknown>>): PlanDocItem => ({
    text: textOf(text),
    status: textOf(status),
    src: textOf(src) || null,
    own: own === true,
  });
  return {
    id,
    agent: textOf(stored.agent),
    created: new Date(Number(stored.created)).getTime() || 0,
    title: textOf(stored.title),
    items: stored.items.map(recordOf).map(itemOf),
    removed: listOf(stored.removed).map(textOf),
    dirty: stored.dirty === true,
    ...(typeof stored.from === 'string' && { from: stored.from, handoff: stored.handoff === true }),
  };
}

export const planDocLink = ({ id }: PlanDoc): string => `varnolt://plan/${id}`;
export const planDone = (items: readonly PlanDocItem[]): number =>
  items.filter(({ status }) => status === 'done').length;
export const planSubject = ({ title }: PlanDoc): string => title || t('chat.planTitle');

/** As markdown: for the agent, the clipboard and a file. */
export function planDocText(doc: PlanDoc): string {
  const lines = doc.items.map(
    ({ text, status }) =>
      `- [${status === 'done' ? 'x' : ' '}] ${text}${status === 'doing' ? ` ← ${t('chat.planDoing')}` : ''}`,
  );
  return `# ${doc.title || t('chat.planTitle')}\n\n${lines.join('\n')}\n`;
}

/** What `planDocText` makes, under a line that tells the agent what to do with it. */
const PLAN_QUOTE = /^.+\n# (.+)\n\n(?:- \[[ x]\] |\n*$)/;

/** The short form in which a quoted plan is shown; nothing for any other quote. It is known by its form: old ones, too. */
export function planQuoteLabel(text: string): string | undefined {
  const title = PLAN_QUOTE.exec(text)?.[1];
  if (!title) return undefined;
  const count = (line: RegExp) => text.match(line)?.length ?? 0;
  return `☑ ${title} · ${t('chat.planCount', { done: count(/^- \[x\] /gm), total: count(/^- \[[ x]\] /gm) })}`;
}

export function planDragWire(source: HTMLElement, getDoc: () => PlanDoc | null | undefined): void {
  source.draggable = true;
  source.addEventListener('dragstart', ({ dataTransfer }) => {
    const doc = getDoc();
    if (!doc || !dataTransfer) return;
    planDocSave(doc);
    dataTransfer.setData(PLAN_DRAG_TYPE, doc.id);
    dataTransfer.effectAllowed = 'copy';
  });
}
