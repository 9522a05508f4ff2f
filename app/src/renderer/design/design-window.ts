// A design system that belongs to no studio, shown beside its agent's chat. It saves by itself and follows the disk.
import type { FsChange } from '../../shared/channels/files.ts';
import { dsMerge, parseDesignSystem } from '../../shared/design/document.ts';
import { oneAtATime } from '../../shared/one-at-a-time.ts';
import { t } from '../base/i18n.ts';
import { saveBeforeLeaving } from '../base/last-edits.ts';
import { answerOf } from '../base/setting-row.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus, flashUnsaved } from '../base/toast.ts';
import { typingRest } from '../base/typing-rest.ts';
import { type PlanStage, planStageOf } from '../plan/plan-stage.ts';
import { openPlanWindow } from '../plan/plan-window.ts';
import { performSend } from '../send/perform-send.ts';
import { renderDesignSheet } from './design-sheet.ts';

const DS_SAVE_MS = 500;

/**
 * Gives undefined for a failed read and for a file that is not text. Both copies of the content
 * start equal; later "text" takes the edits, while "saved" remains the common base for a merge.
 */
async function readText(path: string) {
  const read = await answerOf(() => sundrel().readFile(path));
  return read?.ok && read.kind === 'text'
    ? {
        ...{ path, name: read.name, mtimeMs: read.mtimeMs, truncated: read.truncated },
        /** As the disk has it. */
        saved: read.content,
        text: read.content,
      }
    : undefined;
}

type OpenFile = NonNullable<Awaited<ReturnType<typeof readText>>>;

/**
 * Binds one file to the stage until its life ends. All the functions inside share the one file
 * object and change it in place, so a redraw or a queued save sees the latest text and time.
 */
function takeStage(stage: PlanStage, file: OpenFile): void {
  const { _sheet: sheet, _col: col } = stage;
  const { path } = file;
  // Compared by identity in isOwner, so a later opening of the same path does not pass for this
  // one.
  const owner = { design: path };
  const life = new AbortController();
  const isOwner = () => !life.signal.aborted && stage._owner === owner;
  const remark = (text: string, quote: string) =>
    void performSend(col, { text, atts: [], quotes: [{ text: quote }] });
  const draw = () => renderDesignSheet({ sheet, file, onChange, remark });
  // A count and not a flag, since a second write can queue up while the first still runs.
  // Following stays off until the last has ended.
  let writing = 0;

  function take(read: OpenFile): void {
    // The text about to be replaced must not be saved by a timer that is still running.
    rest.stop();
    Object.assign(file, read);
    draw();
  }

  async function save(): Promise<void> {
    // Kept aside because typing may go on during the write; only what was sent may count as saved.
    const { text } = file;
    const answer = await answerOf(() => sundrel().writeFile(path, text, file.mtimeMs));
    if (answer?.ok) Object.assign(file, { saved: text, mtimeMs: answer.mtimeMs });
    // Success, a missing answer and plain failures end here. Only a conflict goes on to the merge.
    if (answer?.ok !== false || !answer.conflict) return flashUnsaved(answer, t('ds.saveFail'), sheet);
    flashStatus(t('ds.changedOutside'), sheet);
    const read = await readText(path);
    if (!read) return;
    // Both edits stay. Where they meet, the disk wins.
    const joined = dsMerge(file.saved, read.text, file.text);
    // Merging the disk's text with itself gives it the same form as the joined text, so mere
    // formatting is no difference. With 8px saved, 9px typed and 20px on disk, the joined text
    // equals the disk's and no second write follows.
    const isNew = joined !== undefined && joined !== dsMerge(read.text, read.text, read.text);
    const next = isNew ? { ...read, text: joined } : read;
    // A sheet that has lost the window is not drawn again, but its file still needs the joined
    // text and the new time for the save below.
    if (isOwner()) take(next);
    else Object.assign(file, next);
    // Calls save directly, since this already runs within writeText's turn. It repeats if the disk
    // has changed yet again.
    if (isNew) await save();
  }
  /** One after another: each must name the time that the one before left. */
  const writeText = oneAtATime(save);

  async function write(): Promise<void> {
    rest.stop();
    writing += 1;
    await writeText();
    writing -= 1;
  }
  const rest = typingRest(DS_SAVE_MS, write);

  function onChange(text: string): void {
    file.text = text;
    rest.typed();
  }

  // The conditions are checked before the read and again after it, because the person may type,
  // save or close while it is under way. An unchanged time means there is nothing to draw.
  const follow = oneAtATime(async () => {
    const { mtimeMs } = file;
    const mayFollow = () => isOwner() && !rest.waits() && !writing && file.mtimeMs === mtimeMs;
    const read = mayFollow() && (await readText(path));
    if (read && read.mtimeMs !== mtimeMs && mayFollow()) take(read);
  });

  // Both kinds of slash count: "/p/a.design.json" gives "/p".
  const folder = path.replace(/[/\\][^/\\]*$/, '');
  const unfollow = sundrel().onFsChanged((change: FsChange) => {
    if (change.all ? folder.startsWith(change.root) : change.dirs?.includes(folder)) void follow();
  });
  saveBeforeLeaving(() => (rest.waits() || writing) && write(), life.signal);
  // The abort ends the ownership but not the saving: an edit still at rest is written at once,
  // without a redraw.
  life.signal.addEventListener('abort', () => {
    unfollow();
    if (rest.waits()) void write();
  });
  const release = () => life.abort();
  // Tied to this file's own life, so the listener leaves the stage once the file is released.
  stage._life.signal.addEventListener('abort', release, { signal: life.signal });
  Object.assign(stage, { _owner: owner, _release: release, _back: null });
  draw();
}

/** False when the file is no design system: the viewer shows it then. */
export async function openDesignSheet(col: HTMLElement, path: string): Promise<boolean> {
  const owner = planStageOf(col)?._owner;
  // It is there already, perhaps with an edit that is still on its way to the disk.
  if (owner && 'design' in owner && owner.design === path) return Boolean(openPlanWindow(col, owner));
  const file = await readText(path);
  // The column is checked after the read, since it can leave the document in the meantime.
  if (!file || !parseDesignSystem(file.text) || !col.isConnected) return false;
  // The window has to be open before the stage is taken, which the cast below relies on.
  openPlanWindow(col);
  takeStage(planStageOf(col) as PlanStage, file);
  return true;
}
