// Opens a chat's studio in the floating window, follows the disk, and has the current document's sheet drawn.
import '../look/studio-kit.css';
import './studio.css';
import type { FsChange } from '../../shared/channels/files.ts';
import type { StudioDoc } from '../../shared/channels/studio.ts';
import { ask } from '../base/ask.ts';
import { saveBeforeLeaving } from '../base/last-edits.ts';
import { forgetMdImages } from '../base/md-images.ts';
import { pressOver } from '../base/press-over.ts';
import { docOf } from '../base/size-watch.ts';
import { sundrel } from '../base/sundrel.ts';
import { type PlanStage, planStageOf } from '../plan/plan-stage.ts';
import { openPlanWindow } from '../plan/plan-window.ts';
import { isSendBusy } from '../send/busy.ts';
import { mediaNewChat } from './media-chat.ts';
import { studioEnsure } from './studio-folder.ts';
import { type StudioFile, type StudioState, studioLive, studioOf, studioRemember } from './studio-state.ts';
import { loadStudioSheet, type StudioSheet, studioMedia, studioSheets } from './studio-table.ts';

const BUSY_MS = 700;

/** The sheet that drew last, and for which document. */
const drawn = new WeakMap<StudioState, { sheet: StudioSheet; path: string }>();
/** Of two reloads that overlap, only the later one counts; it takes the earlier one's force along. */
const reloads = new WeakMap<StudioState, { force: boolean }>();

/** `at`: the document to stand on; without one, where it stood or else the last. */
export async function openStudio(
  col: HTMLElement,
  at?: string | null,
  view = 'docs',
): Promise<StudioState | undefined> {
  const isMedia = view === 'media' && !at;
  if (isMedia) mediaNewChat(col);
  const [dir, media] = await Promise.all([
    studioEnsure(col),
    studioMedia.entry?.load(),
    loadStudioSheet('doc'),
  ]);
  if (!dir || !col.isConnected) return undefined;
  studioMedia.view = media;
  const known = studioOf(col)?.studio === dir ? studioOf(col) : undefined;
  openPlanWindow(col, known);
  const S = known ?? startStudioState(planStageOf(col) as PlanStage, dir);
  S.stage.classList.add('is-studio');
  S.stage._back = null;
  if (S.wide) studioWide(S, true, false);
  if (at) S.at = at;
  if (isMedia && media) {
    leaveSheet(S);
    S.view = 'media';
    media.enter(S);
    return S;
  }
  if (S.view === 'media') media?.leave(S);
  S.view = 'docs';
  // What was written meanwhile isn't news that should push the wanted document aside.
  if (at) S.seen = null;
  await studioReload(S, true);
  return S;
}

function startStudioState(stage: PlanStage, studio: string): StudioState {
  const life = new AbortController();
  const { signal } = life;
  const S: StudioState = {
    ...{ studio, stage, signal, col: stage._col, sheet: stage._sheet, history: new Map(), redo: new Map() },
    ...{ view: 'docs', docs: [], lost: new Map(), at: null, file: null, seen: null, shown: 0, stale: false },
    ...{ edit: false, wide: false, phone: false, pick: false },
  };
  stage._owner = S;
  stage._release = () => life.abort();
  stage._life.signal.addEventListener('abort', stage._release, { signal });
  const unfollow = sundrel().onFsChanged((change) => studioFollow(S, change));
  const markBusy = () => stage.querySelector('.studio-nav')?.classList.toggle('is-busy', isSendBusy(S.col));
  const busyWatch = window.setInterval(markBusy, BUSY_MS);
  const catchUp = () => {
    if (S.stale && !S.sheet.contains(docOf(S.sheet).activeElement)) void studioReload(S, true);
  };
  const onLeave = () => setTimeout(() => pressOver(docOf(S.sheet)).then(catchUp));
  S.sheet.addEventListener('focusout', onLeave, { signal });
  saveBeforeLeaving(() => S.file?.flush?.(), signal);
  signal.addEventListener('abort', () => {
    unfollow();
    window.clearInterval(busyWatch);
    void S.file?.flush?.();
    leaveSheet(S);
    if (S.view === 'media') studioMedia.view?.leave(S);
  });
  return S;
}

function leaveSheet(S: StudioState): void {
  drawn.get(S)?.sheet.leave?.(S);
  drawn.delete(S);
}

function studioFollow(S: StudioState, change: FsChange): void {
  // A document may name a picture that has come, or changed, only now.
  forgetMdImages();
  if (S.view === 'media') studioMedia.view?.onFs(S, change);
  else if (change.all ? S.studio.startsWith(change.root) : change.dirs?.includes(S.studio))
    void studioReload(S);
}

/** Without `force` it reads only when something changed, and never disturbs a save or the person's typing. */
export async function studioReload(S: StudioState, force = false): Promise<void> {
  const run = { force: force || reloads.get(S)?.force === true };
  reloads.set(S, run);
  const isCurrent = () => studioLive(S) && S.view === 'docs' && reloads.get(S) === run;
  try {
    if (run.force) await S.file?.flush?.();
    const listing = await ask(() => sundrel().studioList(S.studio));
    if (!isCurrent()) return;
    const doc = takeListing(S, listing.ok ? listing.docs : []);
    const isSame =
      doc?.path === S.file?.path && doc?.mtimeMs === S.file?.mtimeMs && S.docs.length === S.shown;
    if (!run.force && (isSame || S.file?.flush)) return;
    const [file] = await Promise.all([doc && readDoc(S, doc), doc && loadStudioSheet(doc.kind)]);
    if (!run.force) await pressOver(docOf(S.sheet));
    if (!isCurrent() || (!run.force && S.file?.flush)) return;
    // What is being typed stays the open document: its last letters are saved at a quit, and undo works on it.
    if (!run.force && isTypingIn(S.sheet)) {
      S.stale = true;
      return;
    }
    takeFile(S, file ?? null);
    S.shown = S.docs.length;
    studioRender(S);
  } finally {
    if (reloads.get(S) === run) reloads.delete(S);
  }
}

/** Gives the current document: a new one at once, else the one it stood on, else the last. */
function takeListing(S: StudioState, listed: readonly StudioDoc[]): StudioDoc | undefined {
  for (const { path } of listed) S.lost.delete(path);
  const docs = [...listed, ...S.lost.values()];
  const fresh = docs.find(({ path }) => S.seen && !S.seen.has(path));
  const doc = fresh ?? docs.find(({ path }) => path === S.at) ?? docs.at(-1);
  S.seen = new Set(docs.map(({ path }) => path));
  S.docs = docs;
  S.at = doc?.path ?? null;
  return doc;
}

async function readDoc(S: StudioState, { path, name, kind }: StudioDoc): Promise<StudioFile | null> {
  if (S.lost.has(path)) return { path, name, kind, text: '', mtimeMs: 0, truncated: false, timer: 0 };
  const read = await ask(() => sundrel().readFile(path));
  if (!read.ok || read.kind !== 'text') return null;
  return { path, name, kind, text: read.content, mtimeMs: read.mtimeMs, truncated: read.truncated, timer: 0 };
}

/** What the window showed before another program changed the document stays one step back. */
function takeFile(S: StudioState, file: StudioFile | null): void {
  const open = S.file?.path === file?.path ? S.file : null;
  // The record stays, since a field that is being typed in saves through it.
  if (open && open.text === file?.text && open.truncated === file.truncated) open.mtimeMs = file.mtimeMs;
  else {
    if (open?.mtimeMs && !open.truncated) studioRemember(S, open.path, open.text);
    S.file = file;
  }
}

function isTypingIn(sheet: HTMLElement): boolean {
  const focused = docOf(sheet).activeElement as HTMLIFrameElement | null;
  const inner = (focused?.contentDocument?.activeElement ?? focused) as HTMLElement | null;
  return Boolean(sheet.contains(focused) && (inner?.matches('textarea') || inner?.isContentEditable));
}

/** What the sheet of texts is handed when there is no document to show. */
const NO_FILE: StudioFile = {
  path: '',
  name: '',
  kind: 'doc',
  text: '',
  mtimeMs: 0,
  timer: 0,
  truncated: true,
};

export function studioRender(S: StudioState): void {
  if (!studioLive(S)) return;
  S.stale = false;
  if (S.view === 'media') studioMedia.view?.paint(S);
  else drawDocument(S);
}

function drawDocument(S: StudioState): void {
  const file = S.file && studioSheets.has(S.file.kind) ? S.file : NO_FILE;
  const sheet = studioSheets.get(file.kind);
  if (!sheet) return;
  if (drawn.get(S)?.path !== file.path) leaveSheet(S);
  drawn.set(S, { sheet, path: file.path });
  sheet.draw(S, file);
}

/** The document over the whole window; the chat's field goes back to its agent window meanwhile. */
export function studioWide(S: StudioState, on: boolean, repaint = true): void {
  S.wide = on;
  S.stage.classList.toggle('studio-wide', on);
  S.stage._mirror.put(!on);
  S.stage._mirror.place();
  if (repaint) studioRender(S);
}
