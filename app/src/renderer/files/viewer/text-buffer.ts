// A text file as a field holds it, against the disk: saving, a conflict, and following changes from outside.
import type { FileView } from '../../../shared/channels/files.ts';
import { messageOf } from '../../../shared/errors.ts';
import { mergeText } from '../../../shared/merge-text.ts';
import { ask } from '../../base/ask.ts';
import { confirmDialog } from '../../base/dialog.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { projectWith } from '../../state/projects.ts';
import { keepUnsaved, takeUnsaved } from './unsaved-text.ts';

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
  trigger: HTMLElement,
) {
  /** The file as it was last read or written. */
  let disk = opened;
  let diskText = '';
  /** Whether what is typed began from `diskText`, and not from what the file held before the last start. */
  let isOnDiskText = true;
  let isAsking = false;
  /** Another program has changed the file while something here was unsaved. */
  let isBehind = false;

  function remember(file: TextFile): void {
    isOnDiskText = true;
    isBehind = false;
    disk = file;
    diskText = asTyped(file.content);
  }

  function take(file: TextFile): void {
    remember(file);
    field.value = diskText;
  }

  const isDirty = () => field.value !== diskText;
  const read = () => ask(() => sundrel().readFile(place.path));

  /** Without a stamp it writes over whatever is there. */
  async function write(stamp: number | null, mayAsk: boolean, keepsOld = false): Promise<SaveOutcome> {
    const content = withLineEndsOf(disk.content, field.value);
    try {
      const answer = await sundrel().writeFile(place.path, content, stamp, keepsOld);
      if (!answer.ok) return answer.conflict ? resolveConflict(mayAsk) : answer;
      // What was typed meanwhile is not in it, and so stays unsaved.
      remember({ ...disk, content, mtimeMs: answer.mtimeMs });
      return 'saved';
    } catch (error) {
      return { error: messageOf(error) };
    }
  }

  /** Another program has changed other places of the file: what is typed goes into its text. */
  async function takeIn(): Promise<boolean> {
    const file = await read();
    if (!isOnDiskText || !file.ok || file.kind !== 'text' || file.truncated || file.notUtf8) return false;
    const joined = mergeText(diskText, field.value, asTyped(file.content));
    if (joined === undefined) return false;
    remember(file);
    field.typeAnew(diskText, joined);
    return true;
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

  async function resolveConflict(mayAsk: boolean): Promise<SaveOutcome> {
    if ((await goAlong()) || (await takeIn())) return write(disk.mtimeMs, mayAsk);
    if (!mayAsk) return { error: t('files.changedMeanwhile') };
    const agrees = async (text: string, yes: string) => {
      isAsking = true;
      const answer = await confirmDialog({ title: disk.name, text, yes, trigger });
      isAsking = false;
      return answer;
    };
    // An agent may change it again until the person answers: they don't agree to lose that.
    const asked = await read();
    const stamp = asked.ok && asked.kind === 'text' ? asked.mtimeMs : null;
    if (await agrees(t('files.conflictOverwrite'), t('files.overwrite'))) return write(stamp, mayAsk, true);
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
  if (unsaved) {
    // Saved under the old stamp: a file that has changed since is not written over unasked.
    disk = { ...opened, mtimeMs: unsaved.mtimeMs };
    isOnDiskText = unsaved.mtimeMs === opened.mtimeMs;
    field.value = unsaved.text;
  }
  /** Another window on the same file may keep a text of its own there. */
  let isKept = unsaved !== undefined;

  function forget(): void {
    if (isKept) keepUnsaved(place.path);
    isKept = false;
  }

  return {
    isDirty,
    isBehind: () => isBehind,
    /** A save waits for the person's answer. */
    isAsking: () => isAsking,
    /** Writes down what is typed, or that nothing waits any more. */
    keep(): void {
      if (isDirty()) keepUnsaved(place.path, { text: field.value, mtimeMs: disk.mtimeMs });
      else forget();
      isKept = isDirty();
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
