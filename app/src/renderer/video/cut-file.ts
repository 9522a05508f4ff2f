// The montage lies in two places: at once in the window's storage, and a moment later in the studio's folder.
import { cutBecome, cutPush, cutText } from '../../shared/montage/history.ts';
import { cutNormalize } from '../../shared/montage/normalize.ts';
import type { Cut } from '../../shared/montage/record.ts';
import { parseRecord } from '../../shared/values.ts';
import { toNumber } from '../../shared/video/numbers.ts';
import { ask } from '../base/ask.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { dropWarnings, flashDismiss } from '../base/toast.ts';
import { mapByPath } from '../studio/studio-notes.ts';
import { filmStudio } from './shared-film.ts';
import { storePrefs } from './video-prefs.ts';
import type { VideoState } from './video-state.ts';

const VIDEO_CUT_SAVE_MS = 800;
const SAVE_AGAIN_MS = 5000;
const WARNING_MS = 20_000;

const isOwnCopy = (film: VideoState) => film.cutLocal || film.hist.length > 0;

/**
 * A lane that is being listened to is no part of the film: after a crash the others would stay silent.
 * The browser writes its storage down up to a minute later, so that after a crash the file may be the newer copy.
 */
function storedCut(film: VideoState) {
  const { jobs } = film.cut;
  const solo = film.listen?.solo ?? film.cut.solo;
  // A drag under way may still be taken back.
  const record: Cut = film.held ? JSON.parse(film.held.before) : film.cut;
  // The words of a caption that is being typed outlive a crash.
  const texts = record.texts.map((x) => (x.id === film.typed?.id ? { ...x, ...film.typed } : x));
  const cut = { ...record, texts, jobs, solo };
  const text = JSON.stringify(cut);
  // Each edit is later than the film it began from, also when that came from a computer whose clock is ahead.
  if (text !== film.cutChanged.text)
    film.cutChanged = { text, at: Math.max(Date.now(), film.cutChanged.at + 1) };
  return { ...cut, changedAt: film.cutChanged.at };
}

export function videoSavePrefs(film: VideoState): void {
  videoCutFile(film);
  film.cutLocal = film.cutRead || isOwnCopy(film);
  storePrefs({ ...film, cut: storedCut(film) }, film.cutLocal);
}

/** Tells it in the window that shows the film. */
const tell = (film: VideoState, key: string) =>
  flashDismiss(t(key), WARNING_MS, t('docs.dismiss'), filmStudio(film)?.sheet);

/** Tries again until the film is on disk, for as long as a window shows it. */
function videoCutFile(film: VideoState, delay = VIDEO_CUT_SAVE_MS): void {
  if (!film.cutRead) return;
  window.clearTimeout(film.cutTimer);
  film.cutTimer = window.setTimeout(async () => {
    const timer = film.cutTimer;
    // The file may be away with its git branch. Written without an edit, it would bar the way back.
    if (JSON.stringify(storedCut(film)) === film.cutSaved) return;
    const other = await videoCutOther(film);
    if (other) keepOther(film, other);
    const text = JSON.stringify(storedCut(film));
    const saved = other !== undefined && (await ask(() => sundrel().videoSaveCut(film.studio, text))).ok;
    if (saved) {
      film.cutSaved = text;
      film.cutFile = text;
      if (film.cutWarned) dropWarnings(t('mvideo.cutNoSave'), filmStudio(film)?.sheet);
      film.cutWarned = false;
      if (film.cutOnDisk) return;
      film.cutOnDisk = true;
      storePrefs({ ...film, cut: storedCut(film) }, film.cutLocal);
      return;
    }
    if (film.cutTimer === timer && filmStudio(film)) videoCutFile(film, SAVE_AGAIN_MS);
    if (film.cutWarned) return;
    film.cutWarned = true;
    tell(film, 'mvideo.cutNoSave');
  }, delay);
}

/**
 * The film on disk, when somebody else put it there, such as another computer on the same stick. Null when nobody
 * did, and nothing while it can't be read.
 */
export async function videoCutOther(film: VideoState) {
  const file = await ask(() => sundrel().videoLoadCut(film.studio));
  if (!file.ok) return undefined;
  const stored = file.text !== film.cutFile && parseRecord(file.text);
  return stored ? { text: file.text, cut: cutNormalize(stored), at: toNumber(stored.changedAt) || 0 } : null;
}

type OtherFilm = NonNullable<Awaited<ReturnType<typeof videoCutOther>>>;

/** What was edited here stays, and is about to be written over the other film: that one is an undo step away. */
function keepOther(film: VideoState, { text, cut, at }: OtherFilm): void {
  film.cutFile = text;
  film.cutChanged = { ...film.cutChanged, at: Math.max(film.cutChanged.at, at + 1) };
  const step = JSON.stringify(cut);
  if (step === cutText(film) || film.hist.includes(step)) return;
  film.hist.push(step);
  tell(film, 'mvideo.cutOther');
}

function takeOther(film: VideoState, { text, cut, at }: OtherFilm): void {
  cutBecome(film, cut);
  film.cutChanged = { text: cutText(film), at };
  film.cutFile = text;
  film.cutSaved = JSON.stringify(storedCut(film));
}

/** Shows a later film of somebody else, unless this one has edits that aren't on disk yet. */
export function videoCutFollow(film: VideoState, other: OtherFilm | null | undefined): boolean {
  if (!other || film.held || film.typed || JSON.stringify(storedCut(film)) !== film.cutSaved) return false;
  if (other.at <= film.cutChanged.at) return false;
  cutPush(film);
  takeOther(film, other);
  tell(film, 'mvideo.cutLater');
  return true;
}

/** Once for each opening. Until it has succeeded, the file is never written. */
export async function videoCutRead(film: VideoState): Promise<void> {
  if (film.cutRead) return;
  const other = await videoCutOther(film);
  if (other === undefined || film.cutRead) return;
  film.cutRead = true;
  if (other && film.hist.length > 0) keepOther(film, other);
  film.cutFile = other?.text ?? '';
  const isAway = !other && film.cutOnDisk;
  film.cutOnDisk ||= other !== null;
  if (film.hist.length > 0 || (film.cutLocal && !isAway && (other?.at ?? 0) <= film.cutChanged.at))
    videoCutFile(film);
  else if (other) takeOther(film, other);
  else film.cutSaved = JSON.stringify(storedCut(film));
  bringStepsBack(film);
}

/** By studio: the film as it was shown last, with its undo steps. */
const shown = mapByPath<Pick<VideoState, 'cut' | 'hist' | 'redo'>>();

/** Who has closed the window can still undo, unless somebody else has changed the film since. */
function bringStepsBack({ studio, cut, hist, redo }: VideoState): void {
  const former = shown.get(studio);
  const look = (each: Cut) =>
    JSON.stringify({ ...cutNormalize(JSON.parse(JSON.stringify(each))), jobs: [], solo: '' });
  if (former && hist.length === 0 && look(former.cut) === look(cut)) {
    hist.push(...former.hist);
    redo.push(...former.redo);
  }
  shown.set(studio, { cut, hist, redo });
}
