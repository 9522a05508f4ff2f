// Opens a chat's studio in the floating window, follows the disk, and has the current document's sheet drawn.
import '../look/studio-kit.css';
import './studio.css';
import type { FsChange } from '../../shared/channels/files.ts';
import type { StudioDoc } from '../../shared/channels/studio.ts';
import { kindOf, studioDocTitle } from '../../shared/studio-docs.ts';
import { ask } from '../base/ask.ts';
import { isCommentField } from '../base/comment-field.ts';
import { t } from '../base/i18n.ts';
import { saveBeforeLeaving } from '../base/last-edits.ts';
import { pressOver } from '../base/press-over.ts';
import { docOf } from '../base/size-watch.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashDismiss, flashStatus } from '../base/toast.ts';
import { saveBeforeOthersRead } from '../base/typed-files.ts';
import { type PlanStage, planChatOf, planStageOf } from '../plan/plan-stage.ts';
import { openPlanWindow } from '../plan/plan-window.ts';
import { isSendBusy } from '../send/busy.ts';
import { noteStudioChats } from '../state/studio-chats.ts';
import { keptStep } from './kept-step.ts';
import { mediaNewChat, noteMediaChat } from './media-chat.ts';
import { fillPhotos, forgetReplaced, isReplaced, keepReplaced, replacedTexts } from './replaced-texts.ts';
import { liesIn, studioEnsure } from './studio-folder.ts';
import {
  allSteps,
  openStudios,
  type StudioFile,
  type StudioState,
  studioLive,
  studioOf,
  studioRemember,
} from './studio-state.ts';
import { loadStudioSheet, type StudioSheet, studioMedia, studioSheets } from './studio-table.ts';
import { markWaiting } from './waiting-mark.ts';
import { keepWaiting, waitingTexts } from './waiting-texts.ts';

const BUSY_MS = 700;

/** The sheet that drew last, and for which document. */
const drawn = new WeakMap<StudioState, { sheet: StudioSheet; path: string }>();
/** Of two reloads that overlap, only the later one counts; it takes the earlier one's force along. */
const reloads = new WeakMap<StudioState, { force: boolean }>();
/** A press brings a studio to the front. */
let lastPressed: StudioState | undefined;

/** `at`: the document to stand on; without one, where it stood or else the last. */
export async function openStudio(
  col: HTMLElement,
  at?: string | null,
  view = 'docs',
): Promise<StudioState | undefined> {
  const isMedia = view === 'media' && !at;
  if (isMedia) await mediaNewChat(col);
  const [dir, media] = await Promise.all([
    studioEnsure(col),
    studioMedia.entry?.load(),
    loadStudioSheet('doc'),
  ]);
  if (!dir || !col.isConnected) return undefined;
  studioMedia.view = media;
  const known = studioOf(col)?.folder === dir ? studioOf(col) : undefined;
  openPlanWindow(col, known);
  const studio = known ?? startStudioState(planStageOf(col) as PlanStage, dir);
  studio.stage.classList.add('is-studio');
  studio.stage._back = null;
  if (studio.wide) setStudioWide(studio, true);
  if (at) studio.at = at;
  if (isMedia && media) {
    leaveSheet(studio);
    studio.view = 'media';
    media.enter(studio, !known);
    noteMediaChat(col);
    return studio;
  }
  if (studio.view === 'media') media?.leave(studio);
  studio.view = 'docs';
  // What was written meanwhile isn't news that should push the wanted document aside.
  if (at) studio.seen = null;
  await studioReload(studio, true);
  return studio;
}

function startStudioState(stage: PlanStage, folder: string): StudioState {
  const life = new AbortController();
  const { signal } = life;
  // Windows on one studio undo each other's steps, in the order in which they were made.
  const { history, redo } = allSteps;
  const replaced = replacedTexts().filter(({ path }) => liesIn(path, folder));
  for (const { path, text } of replaced)
    if (!history.get(path)?.includes(text)) studioRemember(allSteps, path, text);
  const studio: StudioState = {
    ...{
      folder,
      stage,
      signal,
      col: stage._col,
      sheet: stage._sheet,
      history,
      redo,
    },
    ...{
      view: 'docs',
      docs: [],
      lost: lostIn(folder, replaced),
      file: null,
      seen: null,
      shown: 0,
      stale: false,
    },
    // Undo works on the document that is shown.
    at: replaced.at(-1)?.path ?? null,
    ...{ edit: false, wide: false, phone: false, pick: false },
  };
  stage._owner = studio;
  stage._release = () => life.abort();
  stage._life.signal.addEventListener('abort', stage._release, { signal });
  const noteOpen = () => noteStudioChats(() => openStudios().map(({ col }) => planChatOf(col).chat?.id));
  noteOpen();
  signal.addEventListener('abort', noteOpen);
  const onPress = () => {
    if (lastPressed !== studio) noteOpen();
    lastPressed = studio;
  };
  stage._win.addEventListener('pointerdown', onPress, { signal });
  const unfollow = sundrel().onFsChanged((change) => studioFollow(studio, change));
  const markBusy = () => {
    stage.querySelector('.studio-nav')?.classList.toggle('is-busy', isSendBusy(studio.col));
    markWaiting(studio);
  };
  const busyWatch = window.setInterval(markBusy, BUSY_MS);
  const catchUp = () => {
    if (studio.stale && !studio.sheet.contains(docOf(studio.sheet).activeElement))
      void studioReload(studio, true);
  };
  const onLeave = () => setTimeout(() => pressOver(docOf(studio.sheet)).then(catchUp));
  studio.sheet.addEventListener('focusout', onLeave, { signal });
  saveBeforeLeaving(() => studio.file?.flush?.(), signal);
  saveBeforeOthersRead(async () => {
    await studio.file?.flush?.();
    const path = studio.file?.path ?? '';
    const waiting = waitingTexts().get(path);
    return waiting && { path, text: waiting.text };
  }, signal);
  signal.addEventListener('abort', () => {
    unfollow();
    window.clearInterval(busyWatch);
    void studio.file?.flush?.();
    leaveFile(studio);
    leaveSheet(studio);
    if (studio.view === 'media') studioMedia.view?.leave(studio);
  });
  return studio;
}

/** The documents of these texts, as if all had left the disk: the first listing takes out those that are there. */
const lostIn = (folder: string, texts: readonly { path: string }[]): Map<string, StudioDoc> =>
  new Map(
    texts.map(({ path }) => {
      const name = path.slice(folder.length + 1);
      return [path, { path, name, kind: kindOf(name) ?? 'doc', born: 0, mtimeMs: 0, size: 0 }];
    }),
  );

function leaveSheet(studio: StudioState): void {
  drawn.get(studio)?.sheet.leave?.(studio);
  drawn.delete(studio);
}

export function studioFollow(studio: StudioState, change: FsChange): void {
  if (studio.view === 'media') studioMedia.view?.onFs(studio, change);
  else if (change.all ? studio.folder.startsWith(change.root) : change.dirs?.includes(studio.folder))
    void studioReload(studio);
}

/** Without `force` it reads only when something changed, and never disturbs a save or the person's typing. */
export async function studioReload(studio: StudioState, force = false): Promise<void> {
  const run = { force: force || reloads.get(studio)?.force === true };
  reloads.set(studio, run);
  const isCurrent = () => studioLive(studio) && studio.view === 'docs' && reloads.get(studio) === run;
  try {
    if (run.force) await studio.file?.flush?.();
    const listing = await ask(() => sundrel().studioList(studio.folder));
    if (!isCurrent()) return;
    // An unplugged disk takes nothing out of the window: what is shown, and typed there, waits for it.
    if (listing.ok && listing.gone && studio.file) return;
    const doc = takeListing(studio, listing.ok ? listing.docs : []);
    const isSame =
      doc?.path === studio.file?.path &&
      doc?.mtimeMs === studio.file?.mtimeMs &&
      studio.docs.length === studio.shown;
    if (!run.force && (isSame || studio.file?.flush)) return;
    const [file] = await Promise.all([doc && readDoc(studio, doc), doc && loadStudioSheet(doc.kind)]);
    if (!run.force) await pressOver(docOf(studio.sheet));
    if (!isCurrent() || (!run.force && studio.file?.flush)) return;
    // What is being typed stays the open document: its last letters are saved at a quit, and undo works on it.
    if (!run.force && isTypingIn(studio.sheet)) {
      studio.stale = true;
      takeBeneath(studio, file);
      return;
    }
    const before = studio.file;
    takeFile(studio, file ?? null);
    const isReplaced = before?.path !== file?.path && studio.docs.some(({ path }) => path === before?.path);
    // A copy of a house looks like the house.
    if (!run.force && isReplaced && file?.kind === 'arch' && before?.kind === 'arch')
      flashStatus(t('studio.otherHouse', { name: studioDocTitle(file.name) }), studio.sheet);
    studio.shown = studio.docs.length;
    studioRender(studio);
  } finally {
    if (reloads.get(studio) === run) reloads.delete(studio);
  }
}

/**
 * Gives the current document: the newest of those that came since, else the one it stood on, else the last. Whoever draws
 * in the current one keeps it, or their next step would land in the other.
 */
function takeListing(studio: StudioState, listed: readonly StudioDoc[]): StudioDoc | undefined {
  for (const { path } of listed) studio.lost.delete(path);
  const docs = [...listed, ...studio.lost.values()];
  const { at, seen, sheet } = studio;
  const hasFocus = sheet.contains(docOf(sheet).activeElement) && !isTypingIn(sheet);
  const isAtWork = hasFocus && listed.some(({ path }) => path === at);
  const fresh = isAtWork ? undefined : docs.findLast(({ path }) => seen && !seen.has(path));
  const doc = fresh ?? docs.find(({ path }) => path === at) ?? docs.at(-1);
  studio.seen = new Set(docs.map(({ path }) => path));
  studio.docs = docs;
  studio.at = doc?.path ?? null;
  return doc;
}

async function readDoc(studio: StudioState, { path, name, kind }: StudioDoc): Promise<StudioFile | null> {
  const waiting = waitingTexts().get(path);
  if (waiting && studio.file?.path === path) return studio.file;
  const waited = waiting?.text;
  if (studio.lost.has(path)) return { ...NO_FILE, path, name, kind, truncated: false, ...waiting, waited };
  const read = await ask(() => sundrel().readFile(path));
  studio.unread = read.ok ? (read.kind === 'binary' ? read.note : '') : read.error;
  if (!read.ok || read.kind !== 'text') return null;
  const { content, mtimeMs, truncated } = read;
  fillPhotos(path, content);
  const removed = studio.history.has(path) ? undefined : keptStep(path, content);
  if (removed !== undefined) studioRemember(studio, path, removed);
  const file = { path, name, kind, text: content, saved: content, mtimeMs, truncated, timer: 0 };
  if (waiting?.mtimeMs === mtimeMs) return { ...file, text: waiting.text, waited };
  if (waiting) keepWaiting(path);
  if (waiting && waiting.text !== content) {
    // Another program has changed it meanwhile, so only undo brings the words back.
    keepReplaced(path, waiting.text);
    adviseUndo(studio);
  }
  return file;
}

export let undoAdvice: HTMLElement | undefined;

/**
 * Another program's text stands in place of the person's. They may look up from the keyboard late, so the words stay.
 * `again`: the path of a document that the person comes back to. They are told each time, until they undo it or close this.
 */
export function adviseUndo({ sheet }: StudioState, again?: string): void {
  undoAdvice = flashDismiss(t('studio.changedOutside'), undefined, t('common.close'), sheet);
  if (again) undoAdvice.lastElementChild?.addEventListener('click', () => forgetReplaced(again));
}

/** What the window showed before another program changed the document stays one step back. Another window has seen to its own. */
function rememberShown(studio: StudioState, open: StudioFile, text?: string): void {
  const isKnown = openStudios().some(
    (other) => other !== studio && other.file?.path === open.path && other.file.text === text,
  );
  if (open.mtimeMs && !open.truncated && !isKnown) studioRemember(studio, open.path, open.text);
}

/** The text that is being typed in goes on with what another program has written. */
function takeBeneath(studio: StudioState, file?: StudioFile | null): void {
  const { file: open } = studio;
  if (!open?.follow || open.path !== file?.path || file.truncated || open.text === file.text) return;
  rememberShown(studio, open, file.text);
  Object.assign(open, { text: file.text, saved: file.saved, mtimeMs: file.mtimeMs });
  open.follow();
}

function takeFile(studio: StudioState, file: StudioFile | null): void {
  const open = studio.file?.path === file?.path ? studio.file : null;
  // The record stays, since a field that is being typed in saves through it.
  if (open && open.text === file?.text && open.truncated === file.truncated)
    Object.assign(open, { mtimeMs: file.mtimeMs, saved: file.saved });
  else {
    if (open) rememberShown(studio, open, file?.text);
    if (!open) {
      leaveFile(studio);
      const steps = studio.history.get(file?.path ?? '');
      if (steps?.at(-1) === file?.text) steps?.pop();
      const next = steps?.at(-1);
      if (file && next !== undefined && isReplaced(file.path, next)) adviseUndo(studio, file.path);
    }
    studio.file = file;
  }
}

/** While no window shows a document, its text waits as a step: an agent may put another one in its place. */
function leaveFile(studio: StudioState): void {
  const { file } = studio;
  const isShown = openStudios().some((other) => other !== studio && other.file?.path === file?.path);
  if (file?.mtimeMs && !file.truncated && !isShown) studioRemember(studio, file.path, file.text);
}

export function isTypingIn(sheet: HTMLElement): boolean {
  const focused = docOf(sheet).activeElement as HTMLIFrameElement | null;
  const inner = (focused?.contentDocument?.activeElement ?? focused) as HTMLElement | null;
  if (isCommentField(inner)) return false;
  return Boolean(sheet.contains(focused) && (inner?.matches('textarea') || inner?.isContentEditable));
}

/** What the sheet of texts is handed when there is no document to show. */
const NO_FILE: StudioFile = {
  path: '',
  name: '',
  kind: 'doc',
  text: '',
  saved: '',
  mtimeMs: 0,
  timer: 0,
  truncated: true,
};

export function studioRender(studio: StudioState): void {
  if (!studioLive(studio)) return;
  studio.stale = false;
  if (studio.view === 'media') studioMedia.view?.paint(studio);
  else drawDocument(studio);
}

function drawDocument(studio: StudioState): void {
  const file = studio.file && studioSheets.has(studio.file.kind) ? studio.file : NO_FILE;
  const sheet = studioSheets.get(file.kind);
  if (!sheet) return;
  const isSame = drawn.get(studio)?.path === file.path;
  if (!isSame) leaveSheet(studio);
  drawn.set(studio, { sheet, path: file.path });
  file.follow = undefined;
  const comment = [...studio.sheet.querySelectorAll('textarea')].find(isCommentField);
  const isFocused = comment?.matches(':focus');
  sheet.draw(studio, file);
  if (!comment || !(isSame || isFocused)) return;
  const isPlaced = comment.isConnected;
  // What it was about is no longer there, but the words still count.
  if (!isPlaced && comment.value)
    (studio.sheet.querySelector('.studio-scroll') ?? studio.sheet).append(comment);
  if (isFocused) comment.focus({ preventScroll: isPlaced });
}

/** For a caller that draws the studio itself. */
export const setStudioWide = (studio: StudioState, on: boolean): void => studioWide(studio, on, false);

/** The document over the whole window; the chat's field goes back to its agent window meanwhile. */
export function studioWide(studio: StudioState, on: boolean, repaint = true): void {
  studio.wide = on;
  studio.stage.classList.toggle('studio-wide', on);
  studio.stage._mirror.put(!on);
  studio.stage._mirror.place();
  if (repaint) studioRender(studio);
}
