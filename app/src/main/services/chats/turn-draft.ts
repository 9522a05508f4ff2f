import { begunSentence } from '../../../shared/begun-sentence.ts';
import type { ChatMessage, ChatSnapshot } from '../../../shared/chat-records.ts';
import { doneWork, stillThere } from '../../../shared/done-work.ts';
import { messageOf } from '../../../shared/errors.ts';
import type { OutboxAgent, OutboxEvent } from '../../../shared/outbox-events.ts';
import { countOf, listOf, recordOf, textOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { warn } from '../../core/log.ts';
import { draftNames, readDraft, removeDraft, removeDraftFile, writeDraft } from './draft-file.ts';
import type { SaveDone } from './turn-rescue.ts';
import { type JoinedAt, lastReply, readSaid, type Said, type StepAt } from './turn-words.ts';

const THROTTLE_MS = 1_500;
/** Retries that a draft arms by itself after failed writes. */
const MAX_FLUSH_FAILS = 3;
const STEPS_KEPT = 300;
const ENDED: Readonly<Record<string, StepAt['st']>> = { SUCCEEDED: '', FAILED: 'f' };
const NATIVE_KEYS = ['claudeSessionId', 'codexThreadId', 'codexAcct'] as const;

type NativeIds = { readonly [K in (typeof NATIVE_KEYS)[number]]?: string };

export interface DraftConfig {
  draftsDir(): string;
  saveAnswer(
    agent: string,
    chatId: string,
    message: ChatMessage,
    meta: ChatSnapshot,
    done: SaveDone,
  ): boolean;
  /** The one builder of answer lines. */
  answerLine(
    appTurnId: string,
    text: string,
    qids: readonly string[],
    info: { readonly native: NativeIds; readonly said: Said },
    cut: 'died',
  ): { readonly msg: ChatMessage & { cid: string }; readonly meta: ChatSnapshot };
  sendEvt(event: OutboxEvent): void;
  now(): number;
  timer(): (work: () => void, ms: number) => unknown;
  log?(text: string): void;
}

interface DraftStep extends Omit<StepAt, 'st' | 'done' | 'g'> {
  readonly toolId: unknown;
  readonly act: string;
  readonly name?: string;
  readonly files?: readonly string[];
  st?: NonNullable<StepAt['st']>;
  done?: readonly string[];
  g?: 1;
}

interface Draft {
  readonly agent: string;
  readonly chatId: string;
  readonly appTurnId: string;
  qid: string;
  text: string;
  /** The turn's messages before the one that `text` is. */
  earlier: readonly string[];
  readonly joined: JoinedAt[];
  readonly steps: DraftStep[];
  readonly asides: string[];
  readonly native: Record<string, string>;
  /** Time of the last attempt to write; 0 before the first. */
  wroteAt: number;
  /** The one pending write. */
  pending: object | undefined;
  dirty: boolean;
  fails: number;
}

type TurnOf = Pick<Draft, 'agent' | 'chatId' | 'appTurnId'>;

let config: DraftConfig | undefined;
const drafts = new Map<string, Draft>();

const keyOf = (agent: string, appTurnId: string): string => JSON.stringify([agent, appTurnId]);
const log = (text: string): void => (config?.log ?? warn)(`[turn-draft] ${text}`);
/** Forgets what is in memory. The files stay: only a confirmed answer or the next start decides about them. */
export function init(given: DraftConfig): void {
  for (const key of drafts.keys()) forget(key);
  config = given;
}

/** Called for every piece of an answer: cheap, since it writes at once only the first text and then now and then. */
export function update(
  agent: string,
  chatId: string,
  appTurnId: string,
  text: string | undefined,
  extra: { readonly qid?: string; readonly native?: NativeIds; readonly earlier?: readonly string[] } = {},
): void {
  if (!config || !agent || !chatId || !appTurnId) return;
  const draft = draftOf(agent, chatId, appTurnId);
  if (extra.qid && extra.qid !== draft.qid) Object.assign(draft, { qid: extra.qid, dirty: true });
  for (const key of NATIVE_KEYS) {
    const id = extra.native?.[key];
    if (!id || id === draft.native[key]) continue;
    draft.native[key] = id;
    draft.dirty = true;
  }
  // An empty text is the display being reset: it must not erase the answer.
  const { earlier = draft.earlier } = extra;
  if ((text !== draft.text || earlier !== draft.earlier) && !isBlank(text))
    Object.assign(draft, { text, earlier, dirty: true, fails: 0 });
  writeInTime(config, draft);
}

/**
 * A message joins the turn, below the first `above` signs of what the turn has said, or below all whole sentences. Answers how
 * many signs of the latest message came after it.
 */
export function join(agent: string, chatId: string, appTurnId: string, qid: string, above?: number): number {
  if (!config || !agent || !chatId || !appTurnId) return 0;
  const draft = draftOf(agent, chatId, appTurnId);
  const { earlier, text, joined, steps } = draft;
  const step = steps.at(-1);
  // What stands above a step is written to its end.
  const isWritten = step?.part === earlier.length && step.at === text.length;
  const begun = isWritten ? 0 : begunSentence(text);
  const since = above === undefined ? begun : [...earlier, text].join('\n\n').length - above;
  const late = Math.min(text.length, Math.max(0, since));
  // Sent again within the turn it keeps its place, as in the window.
  if (joined.some((message) => message.qid === qid)) return late;
  joined.push({ qid, part: earlier.length, at: text.length - late, steps: steps.length });
  draft.dirty = true;
  writeInTime(config, draft);
  return late;
}

/** The agent begins or ends a step. The window tells it with a whole answer; one that is cut may have lost its window. */
export function noteStep(
  { agent, chatId, appTurnId, qid }: Pick<Draft, 'agent' | 'chatId' | 'appTurnId' | 'qid'>,
  event: Readonly<Record<string, unknown>>,
): void {
  if (!config || !agent || !chatId || !appTurnId) return;
  const { type, toolId, ok, outcome } = event;
  const draft = draftOf(agent, chatId, appTurnId);
  draft.qid ||= qid;
  const { steps, earlier } = draft;
  if (type === 'tool')
    // Behind the latest the answer's last words begin.
    steps.splice(STEPS_KEPT - 1, steps.length, {
      ...{ toolId, text: textOf(event.label), act: textOf(event.actKind), name: textOf(event.actName) },
      files: listOf(event.files).map(textOf),
      ...{ part: earlier.length, at: draft.text.length, st: 'a' },
    });
  const ended = type === 'tool_done' ? steps.findLast((step) => step.toolId === toolId) : undefined;
  if (ended) {
    ended.st = ENDED[textOf(outcome) || (ok === false ? 'FAILED' : 'SUCCEEDED')] ?? 'u';
    const { act, text: label, name, files = [] } = ended;
    const changes = { changed: countOf(event.changed), changedNames: listOf(event.changedNames).map(textOf) };
    if (!ended.st || changes.changed) ended.done = doneWork({ act, label, name, files, ...changes }, t);
  }
  // No report is to name a file by a place that it has left.
  const gone = listOf(event.goneNames).map(textOf);
  for (const step of gone.length > 0 ? steps : [])
    if (step !== ended && step.done) step.done = stillThere(step.done, gone);
  const madeGood = listOf(event.madeGood);
  for (const step of steps) if (madeGood.includes(step.toolId)) step.g = 1;
  draft.dirty = true;
  // After a kill nothing else tells the person what was changed last.
  if (ended?.done?.length) write(draft);
  else writeInTime(config, draft);
}

/** The window draws it at once, and saves it with a whole answer. */
export function noteAnswer(
  { agent, chatId, appTurnId }: TurnOf,
  text: string,
  answer: NonNullable<StepAt['answer']>,
): void {
  if (!config || !agent || !chatId || !appTurnId) return;
  const draft = draftOf(agent, chatId, appTurnId);
  const reply = answer === 'given' && lastReply(draft);
  if (reply) config.sendEvt({ kind: 'replied', agent: agent as OutboxAgent, chatId, ...reply });
  const place = { part: draft.earlier.length, at: draft.text.length };
  draft.steps.push({ toolId: undefined, act: '', text, ...place, answer });
  draft.dirty = true;
  writeInTime(config, draft);
}

/** Who is away reads the workspace's own words on an answer, too, before any window has saved them with it. */
export function noteAside({ agent, chatId, appTurnId }: TurnOf, text: string): void {
  if (config && agent && chatId && appTurnId) draftOf(agent, chatId, appTurnId).asides.push(text);
}

/** What belongs to the turn's answer beside its text. */
export function saidIn(agent: string, appTurnId: string): Said | undefined {
  const draft = drafts.get(keyOf(agent, appTurnId));
  if (!draft) return undefined;
  const { earlier, joined, steps, asides } = draft;
  return { earlier, joined, asides, steps };
}

/** An agent may have changed files before its first word. */
const hasContent = ({ text, steps }: Pick<Draft, 'text' | 'steps'>): boolean =>
  text !== '' || steps.length > 0;

function writeInTime({ now }: DraftConfig, draft: Draft): void {
  if (!draft.dirty || !hasContent(draft)) return;
  // A clock that is set back must not keep the words off the disk for hours.
  const wait = draft.wroteAt === 0 ? 0 : Math.min(THROTTLE_MS, draft.wroteAt + THROTTLE_MS - now());
  if (wait > 0) arm(draft, wait);
  else write(draft);
}

// A long text isn't looked at: each piece of an answer would cost a copy of all that came before it.
const isBlank = (text = ''): boolean => text.length < 1_000 && text.trim() === '';

function draftOf(agent: string, chatId: string, appTurnId: string): Draft {
  const key = keyOf(agent, appTurnId);
  const known = drafts.get(key);
  if (known) return known;
  const draft: Draft = {
    agent,
    chatId,
    appTurnId,
    qid: '',
    text: '',
    earlier: [],
    joined: [],
    steps: [],
    asides: [],
    native: {},
    wroteAt: 0,
    pending: undefined,
    dirty: false,
    fails: 0,
  };
  drafts.set(key, draft);
  return draft;
}

/** One pending write for each draft: it carries whatever is newest then. It never keeps the process alive. */
function arm(draft: Draft, ms: number): void {
  if (draft.pending || !config) return;
  const pending = {};
  draft.pending = pending;
  const timer = config.timer()(() => {
    // Cleared or written meanwhile: a cleared draft is never brought back.
    if (draft.pending !== pending) return;
    draft.pending = undefined;
    if (draft.dirty) write(draft);
  }, ms) as Partial<NodeJS.Timeout> | undefined;
  timer?.unref?.();
}

function write(draft: Draft): void {
  if (!config) return;
  draft.pending = undefined;
  draft.wroteAt = config.now();
  const { agent, chatId, appTurnId, qid, text, native, wroteAt: ts } = draft;
  const { earlier, joined, steps } = draft;
  const said = {
    ...(earlier.length > 0 && { earlier }),
    ...(joined.length > 0 && { joined }),
    ...(steps.length > 0 && { steps }),
  };
  try {
    writeDraft(config.draftsDir(), { agent, chatId, appTurnId, qid, text, native, ts, ...said });
    Object.assign(draft, { dirty: false, fails: 0 });
  } catch (error) {
    log(`черновик хода не записан (${messageOf(error)})`);
    draft.fails += 1;
    if (draft.fails <= MAX_FLUSH_FAILS) arm(draft, THROTTLE_MS);
  }
}

/** At quit: nobody waits any more for the writes that are still to come. */
export function flush(): void {
  for (const draft of drafts.values()) if (draft.dirty && hasContent(draft)) write(draft);
}

/** The answer is in the journal, or there is none. */
export function clear(agent: string, appTurnId: string): void {
  if (!config) return;
  const dir = config.draftsDir();
  forget(keyOf(agent, appTurnId));
  attemptRemoval(() => removeDraft(dir, agent, appTurnId));
}

/** The person deleted the chat: the next start must not bring it back with an answer that was never saved. */
export function clearChat(agent: string, chatId: string): void {
  for (const draft of drafts.values())
    if (draft.agent === agent && draft.chatId === chatId) clear(agent, draft.appTurnId);
  // A cut answer of an earlier run waits there until the disk takes it.
  for (const { dir, name } of storedDrafts()) {
    attemptRemoval(() => {
      const stored = readDraft(dir, name);
      if (stored?.agent === agent && stored.chatId === chatId) removeDraftFile(dir, name);
    });
  }
}

function forget(key: string): void {
  const draft = drafts.get(key);
  if (draft) draft.pending = undefined;
  drafts.delete(key);
}

function attemptRemoval(remove: () => void): void {
  try {
    remove();
  } catch (error) {
    log(`черновик не удалён (${messageOf(error)})`);
  }
}

function storedDrafts(): { dir: string; name: string }[] {
  if (!config) return [];
  const dir = config.draftsDir();
  try {
    return draftNames(dir).map((name) => ({ dir, name }));
  } catch (error) {
    log(`папка черновиков не читается (${messageOf(error)})`);
    return [];
  }
}

/** Puts every draft that an earlier run left behind into its chat, as an answer that died with the workspace. */
export function resurrect(): void {
  if (!config) return;
  for (const { dir, name } of storedDrafts()) {
    try {
      resurrectOne(config, dir, name);
    } catch (error) {
      log(`черновик оставлен до следующего запуска (${name}: ${messageOf(error)})`);
    }
  }
}

function resurrectOne(cfg: DraftConfig, dir: string, name: string): void {
  const stored = readDraft(dir, name);
  const remove = () => attemptRemoval(() => removeDraftFile(dir, name));
  if (!stored) {
    remove();
    log(`черновик не прочитан, удалён (${name})`);
    return;
  }
  const text = textOf(stored.text);
  const [agent, chatId, qid] = [stored.agent, stored.chatId, stored.qid].map(textOf);
  const appTurnId = String(stored.appTurnId ?? '');
  const said = readSaid(stored);
  if (!(text.trim() || said.steps?.length) || !agent || !chatId || !appTurnId) {
    remove();
    return;
  }
  const native = recordOf(stored.native);
  const { msg: line, meta } = cfg.answerLine(appTurnId, text, qid ? [qid] : [], { native, said }, 'died');
  // It was said then, not at this start, which may be a day later.
  const msg = { ...line, ...(typeof stored.ts === 'number' && { ts: stored.ts }) };
  let told = false;
  const done = (saved: boolean) => {
    if (!saved || told) return;
    told = true;
    remove();
    cfg.sendEvt({
      kind: 'answerSaved',
      agent: agent as OutboxAgent,
      chatId,
      appTurnId,
      cid: msg.cid,
      msg,
    });
  };
  done(cfg.saveAnswer(agent, chatId, msg, meta, done));
}
