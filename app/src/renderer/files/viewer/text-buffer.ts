// A text file as a field holds it, against the disk: saving, a conflict, and following changes from outside.
import type { FileView } from '../../../shared/channels/files.ts';
import { messageOf } from '../../../shared/errors.ts';
import { mergeText, type Side } from '../../../shared/merge-text.ts';
import { ask } from '../../base/ask.ts';
import { confirmDialog } from '../../base/dialog.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { projectWith } from '../../state/projects.ts';
import { chooseText } from './choose-text.ts';
import { forgetUnsaved, keepUnsaved, takeUnsaved } from './unsaved-text.ts';

export type TextFile = Extract<FileView, { kind: 'text' }>;
type SaveOutcome = 'saved' | 'reloaded' | 'kept' | { readonly error: string };

const LINE_END = /\r\n|\r|\n/g;
const asTyped = (text: string) => text.replace(LINE_END, '\n');

/** A field knows only line feeds. Lines before and after the change keep their own ends, the others get the usual one. */
export function withLineEndsOf(original: string, typed: string): string {
  if (!original.includes('\r')) return typed;
  const ends = original.match(LINE_END) ?? [];
  const usual =
    ['\r\n', '\r'].find((end) => ends.filter((each) => each === end).length * 2 >= ends.length) ?? '\n';
  const [before, after] = [original.split(LINE_END), typed.split('\n')];
  const shift = before.length - after.length;
  let first = 0;
  while (first < after.length && after[first] === before[first]) first += 1;
  let last = after.length - 1;
  while (last >= first && after[last] === before[last + shift]) last -= 1;
  const endOf = (at: number) => (at < first ? ends[at] : at > last ? ends[at + shift] : usual) ?? usual;
  return after.map((line, at) => (at === after.length - 1 ? line : line + endOf(at))).join('');
}

export function createTextBuffer(
  /** Its folder may move while it is open. */
  place: { path: string },
  opened: TextFile,
  field: { value: string; typeAnew(onDisk: string, text: string): void },
  /** Gets the focus back after a question. */
  trigger: () => HTMLElement,
) {
  /** The file as it was last read or written. */
  let disk = opened;
  let diskText = '';
  /** Whether what is typed began from `diskText`, and not from what the file held before the last start. */
  let isOnDiskText = true;
  let isAsking = false;
  /** Another program has changed the file while something here was unsaved. */
  let isBehind = false;
  /** The person has chosen their text over another program's, of which a copy is kept with the next save that works. */
  let keepsOld = false;

  function remember(file: TextFile): void {
    isOnDiskText = true;
    isBehind = false;
    disk = file;
    diskText = asTyped(file.content);
  }

  function take(file: TextFile): void {
    remember(file);
    keepsOld = false;
    field.value = diskText;
  }

  const isDirty = () => field.value !== diskText;
  const read = () => ask(() => sundrel().readFile(place.path));

  /** Without a stamp it writes over whatever is there. */
  async function write(stamp: number | null, mayAsk: boolean): Promise<SaveOutcome> {
    const content = withLineEndsOf(disk.content, field.value);
    try {
      const answer = await sundrel().writeFile(place.path, content, stamp, keepsOld);
      if (!answer.ok) return answer.conflict ? resolveConflict(mayAsk) : answer;
      keepsOld = false;
      // What was typed meanwhile is not in it, and so stays unsaved.
      remember({ ...disk, content, mtimeMs: answer.mtimeMs });
      return 'saved';
    } catch (error) {
      return { error: messageOf(error) };
    }
  }

  /** An agent may have moved the file into another folder of its project, where its name and its text tell it from others. */
  async function goAlong(): Promise<boolean> {
    const found = await sundrel()
      .resolveFile(place.path)
      .catch(() => undefined);
    const moved = found?.ok && found.moved ? [found.path] : [];
    for (const path of found && 'candidates' in found ? found.candidates : moved) {
      if (projectWith(path) !== projectWith(place.path)) continue;
      const file = await ask(() => sundrel().readFile(path));
      if (!isOnDiskText || !file.ok || file.kind !== 'text' || !diskText.trim()) continue;
      if (file.content !== disk.content) continue;
      forget();
      place.path = path;
      remember(file);
      return true;
    }
    return false;
  }

  /** What is typed goes into the text that another program has written. It only asks where both have changed the same words. */
  async function joinWith(file: TextFile, mayAsk: boolean): Promise<SaveOutcome> {
    const onDisk = asTyped(file.content);
    const textWith = (side: Side) => mergeText(diskText, field.value, onDisk, side);
    const { own, other } = isOnDiskText
      ? { own: textWith('own'), other: textWith('other') }
      : { own: field.value, other: onDisk };
    if (own !== other && !mayAsk) return { error: t('files.changedMeanwhile') };
    const chosen = own === other ? 'both' : await asking(chooseText(disk.name, own, other, trigger()));
    if (!chosen) return 'kept';
    // An agent may have changed it again until the person answered: the stamp tells.
    remember(file);
    // Ctrl+Z brings back what was not chosen.
    if (chosen === 'other') field.typeAnew(own, other);
    else field.typeAnew(chosen === 'own' ? other : onDisk, own);
    keepsOld ||= chosen === 'own';
    return write(disk.mtimeMs, mayAsk);
  }

  async function asking<Answer>(question: Promise<Answer>): Promise<Answer> {
    isAsking = true;
    const answer = await question;
    isAsking = false;
    return answer;
  }

  async function resolveConflict(mayAsk: boolean): Promise<SaveOutcome> {
    if (await goAlong()) return write(disk.mtimeMs, mayAsk);
    const found = await read();
    if (found.ok && found.kind === 'text' && !found.truncated && !found.notUtf8)
      return joinWith(found, mayAsk);
    if (!mayAsk) return { error: t('files.changedMeanwhile') };
    const agrees = (text: string, yes: string) =>
      asking(confirmDialog({ title: disk.name, text, yes, trigger: trigger() }));
    // An agent may change it again until the person answers: they don't agree to lose that.
    const stamp = found.ok && found.kind === 'text' ? found.mtimeMs : null;
    if (await agrees(t('files.conflictOverwrite'), t('files.overwrite'))) {
      keepsOld = true;
      return write(stamp, mayAsk);
    }
    if (!(await agrees(t('files.conflictReload'), t('files.reload')))) return 'kept';
    const file = await read();
    if (!file.ok) return file;
    if (file.kind !== 'text') return { error: file.kind === 'binary' ? file.note : t('common.error') };
    take(file);
    return 'reloaded';
  }

  take(opened);
  /** What keeps the text from being edited. An attached copy says nothing: nobody looks for an editor there. */
  function closedBy(): string | undefined {
    if (disk.truncated) return 'files.viewerCut';
    if (disk.notUtf8) return 'main.files.notUtf8';
    return disk.attached ? '' : undefined;
  }
  const unsaved = closedBy() === undefined ? takeUnsaved(place.path) : undefined;
  if (unsaved && unsaved.text !== diskText) {
    const { text, mtimeMs, before } = unsaved;
    // Saved under the old stamp: a file that has changed since is not written over unasked.
    remember({ ...opened, content: before ?? opened.content, mtimeMs });
    isOnDiskText = before !== undefined || mtimeMs === opened.mtimeMs;
    isBehind = diskText !== asTyped(opened.content);
    field.value = text;
    keepsOld = unsaved.keepsOld;
  }
  /** Where its text is kept, as long as it is. */
  let slot = unsaved?.slot;

  function forget(): void {
    if (slot !== undefined) forgetUnsaved(place.path, slot);
    slot = undefined;
  }

  return {
    isDirty,
    isBehind: () => isBehind,
    /** A save waits for the person's answer. */
    isAsking: () => isAsking,
    /** Writes down what is typed, or that nothing waits any more. */
    keep(): void {
      const unsaved = { text: field.value, mtimeMs: disk.mtimeMs, before: disk.content, keepsOld };
      if (isDirty()) slot = keepUnsaved(place.path, unsaved, slot);
      else forget();
    },
    forget,
    /** The text that says why it can't be edited: saving would cut the file, or spoil its letters. */
    closedBy,
    save: (mayAsk: boolean) => write(disk.mtimeMs, mayAsk),
    /** Whether a newer text was taken. While something is unsaved, it is only known to be there. `mayFollow` is asked again after the read. */
    async follow(mayFollow: () => boolean): Promise<boolean> {
      if (!mayFollow()) return false;
      const file = await read();
      if (!file.ok || file.kind !== 'text' || file.mtimeMs === disk.mtimeMs || !mayFollow()) return false;
      isBehind = isDirty() && asTyped(file.content) !== diskText;
      if (isDirty()) return false;
      take(file);
      return true;
    },
  };
}
