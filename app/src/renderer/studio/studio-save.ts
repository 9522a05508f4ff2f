// The one way in which the person's changes of a studio document reach the disk, and their undo.
import type { SaveAnswer } from '../../shared/channels/files.ts';
import { ask } from '../base/ask.ts';
import { t } from '../base/i18n.ts';
import { pressOver } from '../base/press-over.ts';
import { docOf } from '../base/size-watch.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashDismiss, flashStatus } from '../base/toast.ts';
import { keepIfMostGoes } from './kept-step.ts';
import { forgetReplaced, keepReplaced } from './replaced-texts.ts';
import { openStudios, type StudioFile, type StudioState, studioRemember } from './studio-state.ts';
import { studioSheets } from './studio-table.ts';
import { adviseUndo, isTypingIn, studioReload, studioRender, undoAdvice } from './studio-window.ts';
import { keepWaiting, noticeWaiting, waitingTexts } from './waiting-texts.ts';

const STUDIO_SAVE_MS = 500;
/** Whoever types without a pause loses no more than this in a crash. */
const TYPING_MAX_MS = 1000;
const AGAIN_MS = 5000;

/** The last write of each document. The next waits for it, since it must name the time that this one leaves. */
const writes = new WeakMap<StudioFile, Promise<void>>();

/** `now`: write at once and redraw; else after a pause, without a redraw. `undo`: the call comes from undo or redo. */
export function studioSave(
  studio: StudioState,
  f: StudioFile,
  text: string,
  now = false,
  undo = false,
): Promise<void> {
  if (f.truncated) {
    flashStatus(t('studio.cut'), studio.sheet);
    return Promise.resolve();
  }
  // A burst of typing is one step.
  if (!undo && !f.timer && text !== f.text) studioRemember(studio, f.path, f.text);
  if (!undo) studio.redo.delete(f.path);
  if (!f.timer || !f.since) f.since = Date.now();
  f.text = text;
  window.clearTimeout(f.timer);
  f.flush = async () => (f.timer ? write(studio, f, false) : writes.get(f));
  if (now) return write(studio, f, true);
  f.timer = window.setTimeout(() => {
    if (!f.isTyping?.()) return void write(studio, f, false);
    // The burst goes on: a page hands over its next letters in a moment.
    f.since = Date.now();
    void put(studio, f, false);
  }, STUDIO_SAVE_MS);
  if (Date.now() - f.since < TYPING_MAX_MS) return Promise.resolve();
  f.since = Date.now();
  return put(studio, f, false);
}

/**
 * For a field that goes on showing `shown`, the text as it was drawn, while another program changes the document. Gives the
 * function that saves what is typed in it, over what has changed beneath, and tells whether the field shows all of the text.
 * `isAll`: it does by now.
 */
export function saveTyping(
  studio: StudioState,
  f: StudioFile,
  shown: string,
  isAll = true,
): (typed: string) => boolean {
  let before = shown;
  /** The document's text, for as long as the field shows all of it. */
  let whole = isAll ? f.text : undefined;
  return (typed) => {
    const isWhole = f.text === whole;
    const text = studioSheets.get(f.kind)?.merge?.(isWhole ? f.text : before, typed, f.text);
    before = typed;
    whole = isWhole || text === typed ? text : undefined;
    if (text !== undefined) void studioSave(studio, f, text);
    else {
      // With nothing on its way to the disk, the window goes on following that.
      if (f.timer) void write(studio, f, false);
      else f.flush = undefined;
      keepReplaced(f.path, typed);
      adviseUndo(studio);
      studioRender(studio);
    }
    return whole !== undefined;
  };
}

/** Ends the burst of typing, too. */
function write(studio: StudioState, f: StudioFile, redraw: boolean): Promise<void> {
  window.clearTimeout(f.timer);
  f.timer = 0;
  return put(studio, f, redraw);
}

function put(studio: StudioState, f: StudioFile, redraw: boolean): Promise<void> {
  const done = Promise.resolve(writes.get(f)).then(async () => {
    let answer = await putOnDisk(f);
    while (
      answer?.ok === false &&
      answer.conflict &&
      ((await takeName(studio, f)) || (await takeIn(studio, f)))
    )
      answer = await putOnDisk(f);
    const isTyping = f.timer > 0 || f.isTyping?.();
    if (!isTyping && writes.get(f) === done) f.flush = undefined;
    if (answer?.ok) {
      forgetReplaced(f.path, f.saved);
      if (!openStudios().some(({ file }) => file !== f && hasUnsaved(file, f.path))) keepWaiting(f.path);
      if (redraw) studioRender(studio);
      // At a pause: in a text it ends what Ctrl+Z can bring back.
      else if (!f.timer && studio.file === f) f.follow?.();
      return;
    }
    if (!answer?.conflict) {
      wait(studio, f, answer?.error || t('studio.notSaved'));
      if (redraw) studioRender(studio);
      return;
    }
    // Letters typed into a field that is gone would be lost, so the disk's text waits for the pause.
    if (isTyping) return keepWaiting(f.path, { text: f.text, mtimeMs: f.mtimeMs });
    keepWaiting(f.path);
    adviseUndo(studio);
    // The disk wins; undo brings the person's text back.
    keepReplaced(f.path, f.text);
    keepListed(studio, f);
    // The window stays on the document, or goes back to it: undo works on the one that is shown.
    studio.at = f.path;
    studio.seen = null;
    void studioReload(studio, true);
  });
  writes.set(f, done);
  return done;
}

/** Also when its folder is gone with its disk. */
function keepListed({ lost }: StudioState, { path, name, kind }: StudioFile): void {
  lost.set(path, { path, name, kind, born: 0, mtimeMs: 0, size: 0 });
}

/** The text stays in its document, and is written as soon as it can be. The person is told once. */
function wait(studio: StudioState, f: StudioFile, why: string): void {
  const { path, text, mtimeMs } = f;
  if (!waitingTexts().has(path))
    noticeWaiting(flashDismiss(t('studio.savedLater', { why }), undefined, t('common.close'), studio.sheet));
  keepListed(studio, f);
  keepWaiting(path, { text, mtimeMs });
  writeWaitingLater();
}

let nextTry = 0;

function writeWaitingLater(): void {
  if (nextTry) return;
  nextTry = window.setTimeout(async () => {
    await writeWaiting();
    nextTry = 0;
    if (waitingTexts().size > 0) writeWaitingLater();
  }, AGAIN_MS);
}

/** Several windows may show the document, and only one of them the words that wait. */
const hasUnsaved = (file: StudioFile | null, path: string) => file?.path === path && file.text !== file.saved;

/** Of documents that are no longer open, too. */
async function writeWaiting(): Promise<void> {
  for (const [path, waiting] of waitingTexts()) {
    const studios = openStudios();
    const studio =
      studios.find(({ file }) => hasUnsaved(file, path)) ?? studios.find(({ file }) => file?.path === path);
    if (studio?.file) await write(studio, studio.file, false);
    else {
      const answer = await send({ path, ...waiting }).catch(() => undefined);
      const isOld = answer?.ok === false && answer.conflict;
      if (answer?.ok || isOld) keepWaiting(path);
      if (isOld) keepReplaced(path, waiting.text);
    }
  }
}

/** What the last life of the page could not write. */
export function startWaitingTexts(): void {
  void writeWaiting().then(() => waitingTexts().size > 0 && writeWaitingLater());
}

/** Whoever types in a document that was renamed on the disk goes on in it. */
async function takeName(studio: StudioState, f: StudioFile): Promise<boolean> {
  const listing = await ask(() => sundrel().studioList(studio.folder));
  const docs = listing.ok ? listing.docs : [];
  if (docs.some(({ path }) => path === f.path)) return false;
  const renamed = docs.find(({ kind, mtimeMs }) => kind === f.kind && mtimeMs === f.mtimeMs);
  if (!renamed) return false;
  const read = await ask(() => sundrel().readFile(renamed.path));
  if (!read.ok || read.kind !== 'text' || read.content !== f.saved) return false;
  keepWaiting(f.path);
  for (const step of studio.history.get(f.path) ?? []) studioRemember(studio, renamed.path, step);
  studio.history.delete(f.path);
  studio.lost.delete(f.path);
  if (studio.at === f.path) studio.at = renamed.path;
  Object.assign(f, { path: renamed.path, name: renamed.name });
  studio.stale = true;
  return true;
}

/** Where the steps begin that the disk lacks; the last one is the document's text. */
function firstUnsaved({ redo }: StudioState, { path, saved, text }: StudioFile, steps: string[]): number {
  const at = steps.lastIndexOf(saved);
  // What an undo has put back is no step of its own. Of a burst of typing, which is one step, a part may be saved.
  const isUndone = redo.get(path)?.at(-1)?.over === text;
  return at < 0 ? Math.max(steps.length - (isUndone ? 1 : 2), 0) : at;
}

/** Another program has changed the document meanwhile. Its change becomes a step beneath those that the disk lacks. */
async function takeIn(studio: StudioState, f: StudioFile): Promise<boolean> {
  const sheet = studioSheets.get(f.kind);
  const read = sheet?.merge && (await ask(() => sundrel().readFile(f.path)));
  await pressOver(docOf(studio.sheet));
  if (!read?.ok || read.kind !== 'text' || read.truncated) return false;
  if (read.content === f.waited) {
    Object.assign(f, { saved: read.content, mtimeMs: read.mtimeMs });
    return true;
  }
  const joined = (own: string) => sheet?.merge?.(f.saved, own, read.content);
  const text = joined(f.text);
  if (text === undefined) return false;
  const steps = [...(studio.history.get(f.path) ?? []), f.text];
  const from = firstUnsaved(studio, f, steps);
  studio.history.delete(f.path);
  for (const step of steps.slice(0, from + 1)) studioRemember(studio, f.path, step);
  for (const [at, step] of steps.slice(from, -1).entries()) {
    // Where the agent has changed the words that are being typed, at least its own text stays a step.
    const under = joined(step) ?? (at === 0 ? read.content : undefined);
    if (under !== undefined) studioRemember(studio, f.path, under);
  }
  Object.assign(f, { text, saved: read.content, mtimeMs: read.mtimeMs });
  // A redraw would take the caret, and the letters that are typed meanwhile.
  if (isTypingIn(studio.sheet)) studio.stale = true;
  else studioRender(studio);
  return true;
}

async function putOnDisk(f: StudioFile): Promise<SaveAnswer | undefined> {
  const { path, saved, text } = f;
  const answer = await send(f).catch(() => undefined);
  if (!answer?.ok) return answer;
  keepIfMostGoes(path, saved, text);
  Object.assign(f, { saved: text, mtimeMs: answer.mtimeMs });
  return answer;
}

async function send({
  path,
  text,
  mtimeMs,
}: Pick<StudioFile, 'path' | 'text' | 'mtimeMs'>): Promise<SaveAnswer> {
  if (mtimeMs) return sundrel().writeFile(path, text, mtimeMs);
  // Another program may have put a new file in the lost one's place.
  const isTaken = (await sundrel().readFile(path)).ok;
  return isTaken ? { ok: false, error: '', conflict: true } : sundrel().writeFile(path, text);
}

export const studioCanUndo = ({ file, history }: StudioState): boolean =>
  Boolean(file && !file.truncated && history.get(file.path)?.length);

export const studioCanRedo = ({ file, redo }: StudioState): boolean =>
  Boolean(file && !file.truncated && redo.get(file.path)?.length);

/** The same document in another state of its view, such as a house with another layout open: no step, and redo stays. */
export function studioLook(studio: StudioState, f: StudioFile, text: string): void {
  const step = studio.redo.get(f.path)?.at(-1);
  if (step?.over === f.text) step.over = text;
  void studioSave(studio, f, text, false, true);
  // What is typed next begins a step.
  void f.flush?.();
}

/** A step back or forward: the history stays, and the document is written and redrawn at once. */
const studioStep = (studio: StudioState, f: StudioFile, text: string): Promise<void> =>
  studioSave(studio, f, text, true, true);

export function studioUndo(studio: StudioState): void {
  const f = studio.file;
  const text = f && !f.truncated ? studio.history.get(f.path)?.pop() : undefined;
  if (!f || text === undefined) return;
  studio.redo.set(f.path, [...(studio.redo.get(f.path) ?? []), { text: f.text, over: text }]);
  // Who has taken the advice must not take it twice.
  undoAdvice?.remove();
  void studioStep(studio, f, text);
}

/** Takes a step back back, and tells whether there was one. It never goes over what anyone has written since. */
export function studioRedo(studio: StudioState): boolean {
  const f = studio.file;
  if (!f || !studioCanRedo(studio)) return false;
  // Letters that were just typed in a page count, too: they end redo.
  void f.flush?.();
  const steps = studio.redo.get(f.path);
  const step = steps?.at(-1);
  if (step?.over !== f.text) return false;
  steps?.pop();
  studioRemember(studio, f.path, f.text);
  void studioStep(studio, f, step.text);
  return true;
}
