import { PROVIDER_IMG_MAX, PROVIDER_IMG_MAX_BYTES, type SentEntry } from '../../shared/channels/providers.ts';
import type { ChatMessage, StoredAttachment } from '../../shared/chat-records.ts';
import { buildAskText, fileBlocks, ONLY_ATTACHMENTS } from '../../shared/compose-core.ts';
import { doneBefore, saidBefore, stepsBefore } from '../../shared/cut-mark.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import type { CodexInst, HistoryEntry } from '../state/windows.ts';
import { persistChatMeta } from './persist-chat.ts';
import { mergeProviderSummary, providerSummaryPair, providerSummaryThrough } from './provider-summary.ts';

/** Live entries that go with a message; the chat itself is never shortened. */
const PROVIDER_HISTORY_LIMIT = 10;
const SUMMARY_PLACES = 2;
/** What a compaction leaves as it is: the last question and its answer. */
const KEPT_ENTRIES = 2;

/** A message as the model reads it: what was attached and quoted belongs to it. */
export function contentOf({ text = '', quotes = [], attachments = [] }: ChatMessage): string {
  const files = fileBlocks(attachments);
  const words = buildAskText(
    text,
    quotes.map((quote) => ({ text: quote })),
    attachments.length > 0 ? ONLY_ATTACHMENTS : '',
  );
  return [...files, words].filter(Boolean).join('\n\n');
}

/** What the model remembers of a message; nothing of an answer without a word, which a service would refuse. */
export function entriesOf(msg: ChatMessage, index: number): HistoryEntry[] {
  const role = msg.role === 'user' ? 'user' : 'assistant';
  const content = [contentOf(msg), doneBefore(msg, t), stepsBefore(msg), saidBefore(msg)]
    .filter(Boolean)
    .join('\n\n');
  return role === 'user' || content ? [{ role, content, _chatIndex: index }] : [];
}

const ordinary = ({ history }: CodexInst): HistoryEntry[] =>
  history.filter((entry) => !entry._contextSummary);

/** Takes over a new summary and keeps it with the chat. */
function storeProviderSummary(
  inst: CodexInst,
  summary: string,
  agent: string | undefined,
  folded: readonly HistoryEntry[],
): void {
  if (!summary) return;
  const through = providerSummaryThrough(inst.contextSummaryThrough, folded);
  if (summary === inst.contextSummary && through === inst.contextSummaryThrough) return;
  Object.assign(inst, { contextSummary: summary, contextSummaryThrough: through });
  if (!inst.chat) return;
  Object.assign(inst.chat, {
    contextSummary: summary,
    contextSummaryThrough: through,
    updatedAt: Date.now(),
  });
  if (agent) persistChatMeta(agent, inst.chat);
}

type Attachments = readonly StoredAttachment[];
/** Bytes by path. */
type Sizes = Readonly<Record<string, number>>;

const picturesIn = (files: Attachments): Attachments => files.filter(({ kind }) => kind === 'image');
const filesOf = ({ chat }: CodexInst, { _chatIndex = -1 }: HistoryEntry): Attachments =>
  chat?.messages[_chatIndex]?.attachments ?? [];

/** A request with more is refused: left in the history, they would refuse every later message too. */
const fit = (pictures: Attachments, sizes: Sizes): boolean =>
  pictures.length <= PROVIDER_IMG_MAX &&
  pictures.reduce((sum, { path = '' }) => sum + (sizes[path] ?? 0), 0) <= PROVIDER_IMG_MAX_BYTES;

/** A message that has too many by itself was refused: only its words go on. */
function sendablePictures(files: Attachments, sizes: Sizes): Attachments {
  const pictures = picturesIn(files);
  return fit(pictures, sizes) ? pictures : [];
}

/** How big the pictures are that would go with the next message and its own `files`. Unknown, they hold up no message. */
export async function pictureSizes(inst: CodexInst, files: Attachments): Promise<Sizes> {
  const pictures = picturesIn([...files, ...inst.history.flatMap((entry) => filesOf(inst, entry))]);
  const paths = pictures.flatMap(({ path }) => path ?? []);
  if (paths.length === 0) return {};
  return sundrel()
    .pictureSizes(paths)
    .catch(() => ({}));
}

/**
 * What no longer fits goes into the summary, beside the `files` of the next message. The rest begins with a question,
 * since some services insist on it.
 */
export function trimProviderHistory(
  inst: CodexInst,
  agent?: string,
  files: Attachments = [],
  sizes: Sizes = {},
): void {
  const entries = ordinary(inst);
  const hasRoom = () => {
    const earlier = entries.flatMap((entry) => sendablePictures(filesOf(inst, entry), sizes));
    return fit([...earlier, ...sendablePictures(files, sizes)], sizes);
  };
  const needsSummary =
    Boolean(inst.contextSummary) ||
    entries.length > PROVIDER_HISTORY_LIMIT ||
    !hasRoom() ||
    (entries.length > 0 && entries[0]?.role !== 'user');
  const room = PROVIDER_HISTORY_LIMIT - (needsSummary ? SUMMARY_PLACES : 0);
  const folded = entries.splice(0, Math.max(0, entries.length - room));
  while (entries.length > 0 && !hasRoom()) folded.push(...entries.splice(0, 1));
  const question = entries.findIndex(({ role }) => role === 'user');
  folded.push(...entries.splice(0, question === -1 ? entries.length : question));
  if (folded.length > 0)
    storeProviderSummary(inst, mergeProviderSummary(inst.contextSummary ?? '', folded), agent, folded);
  inst.history = [...(inst.contextSummary ? providerSummaryPair(inst.contextSummary) : []), ...entries];
}

export function providerHistoryForSend(
  inst: CodexInst,
  agent?: string,
  files: Attachments = [],
  sizes: Sizes = {},
): SentEntry[] {
  trimProviderHistory(inst, agent, files, sizes);
  const sent: SentEntry[] = [];
  for (const { role, content, _chatIndex = -1 } of inst.history.slice(-PROVIDER_HISTORY_LIMIT)) {
    const msg = role === 'user' ? inst.chat?.messages[_chatIndex] : undefined;
    const hasPicture = sendablePictures(msg?.attachments ?? [], sizes).length > 0;
    const entry = { role, content, ...(hasPicture && msg?.cid && { messageRef: msg.cid }) };
    // A question that got no answer goes with the next one: some services refuse two in a row.
    const last = sent.at(-1);
    if (last?.role !== role) sent.push(entry);
    else sent.splice(-1, 1, { ...last, ...entry, content: `${last.content}\n\n${content}` });
  }
  return sent;
}

/** Whether a compaction would find anything to fold. */
export const providerHistoryCompactable = (inst: CodexInst): boolean =>
  Boolean(inst.contextSummary) || ordinary(inst).length > KEPT_ENTRIES;

/** Folds all but the last entries and answers the new summary; the caller saves the chat. */
export function compactProviderHistory(inst: CodexInst): string {
  if (!providerHistoryCompactable(inst)) return '';
  const entries = ordinary(inst);
  const folded = entries.slice(0, -KEPT_ENTRIES);
  const summary = mergeProviderSummary(inst.contextSummary ?? '', folded);
  if (!summary) return '';
  inst.contextSummary = summary;
  inst.contextSummaryThrough = providerSummaryThrough(inst.contextSummaryThrough, folded);
  inst.history = [...providerSummaryPair(summary), ...entries.slice(-KEPT_ENTRIES)];
  return summary;
}
