// The montage lies in two places: at once in the window's storage, and a moment later in the studio's folder.
import { cutBecome, cutPush, cutText } from '../../shared/montage/history.ts';
import { cutNormalize } from '../../shared/montage/normalize.ts';
import type { Cut } from '../../shared/montage/record.ts';
import { parseRecord } from '../../shared/values.ts';
import { toNumber } from '../../shared/video/numbers.ts';
import { ask } from '../base/ask.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashDismiss } from '../base/toast.ts';
import { isFilmOpen } from './shared-film.ts';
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

/** Tries again until the film is on disk, for as long as a window shows it. */
function videoCutFile(film: VideoState, delay = VIDEO_CUT_SAVE_MS): void {
  if (!film.cutRead) return;
  window.clearTimeout(film.cutTimer);
  film.cutTimer = window.setTimeout(async () => {
    const timer = film.cutTimer;
    const again = () => film.cutTimer === timer && isFilmOpen(film) && videoCutFile(film, SAVE_AGAIN_MS);
    // The folder was away and may come back with a later film, which the next reload then shows.
    if (film.cutWarned && (await newerFile(film)) !== null) return void again();
    const text = JSON.stringify(storedCut(film));
    // The file may be away with its git branch. Written without an edit, it would bar the way back.
    if (text === film.cutSaved) return;
    const saved = await ask(() => sundrel().videoSaveCut(film.studio, text));
    if (saved.ok) {
      film.cutSaved = text;
      return;
    }
    again();
    if (film.cutWarned) return;
    film.cutWarned = true;
    flashDismiss(t('mvideo.cutNoSave'), WARNING_MS, t('docs.dismiss'));
  }, delay);
}

/**
 * The film on disk, when it was changed after this one, as on a stick that was in another computer meanwhile.
 * Null when it wasn't, and nothing while it can't be read.
 */
async function newerFile(film: VideoState) {
  const file = await ask(() => sundrel().videoLoadCut(film.studio));
  if (!file.ok) return undefined;
  const stored = parseRecord(file.text);
  const at = toNumber(stored?.changedAt) || 0;
  return stored && at > film.cutChanged.at ? { stored, at } : null;
}

/** Takes a later film from the disk; what was shown is one undo step away. */
async function takeNewer(film: VideoState): Promise<void> {
  const newer = await newerFile(film);
  if (!newer || film.held) return;
  cutPush(film);
  cutBecome(film, cutNormalize(newer.stored));
  film.cutChanged = { text: cutText(film), at: newer.at };
  film.cutSaved = JSON.stringify(storedCut(film));
}

/** Until it has succeeded once, the file is never written. */
export async function videoCutRead(film: VideoState): Promise<void> {
  if (film.cutRead) return takeNewer(film);
  const file = await ask(() => sundrel().videoLoadCut(film.studio));
  if (!file.ok || film.cutRead) return;
  film.cutRead = true;
  const stored = parseRecord(file.text);
  const at = toNumber(stored?.changedAt) || 0;
  // The film was edited before it could be read: the one on disk is an undo step away.
  const onDisk = stored && JSON.stringify(cutNormalize(stored));
  if (onDisk && film.hist.length > 0 && !film.hist.includes(onDisk)) cutPush(film, onDisk);
  if (film.hist.length > 0 || (film.cutLocal && at <= film.cutChanged.at)) return videoCutFile(film);
  if (!stored) return;
  film.cut = cutNormalize(stored);
  film.cutChanged = { text: JSON.stringify(film.cut), at };
  film.cutSaved = JSON.stringify(storedCut(film));
}
