// The montage lies in two places: at once in the window's storage, and a moment later in the studio's folder.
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
  if (text !== film.cutChanged.text) film.cutChanged = { text, at: Date.now() };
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
    const text = JSON.stringify(storedCut(film));
    // The file may be away with its git branch. Written without an edit, it would bar the way back.
    if (text === film.cutSaved) return;
    const saved = await ask(() => sundrel().videoSaveCut(film.studio, text));
    if (saved.ok) {
      film.cutSaved = text;
      return;
    }
    if (film.cutTimer === timer && isFilmOpen(film)) videoCutFile(film, SAVE_AGAIN_MS);
    if (film.cutWarned) return;
    film.cutWarned = true;
    flashDismiss(t('mvideo.cutNoSave'), WARNING_MS, t('docs.dismiss'));
  }, delay);
}

/** Once for each opening. Until it has succeeded, the file is never written. */
export async function videoCutRead(film: VideoState): Promise<void> {
  if (film.cutRead) return;
  const file = await ask(() => sundrel().videoLoadCut(film.studio));
  if (!file.ok || film.cutRead) return;
  film.cutRead = true;
  const stored = parseRecord(file.text);
  const at = toNumber(stored?.changedAt) || 0;
  if (film.hist.length > 0 || (film.cutLocal && at <= film.cutChanged.at)) return videoCutFile(film);
  if (!stored) return;
  film.cut = cutNormalize(stored);
  film.cutChanged = { text: JSON.stringify(film.cut), at };
  film.cutSaved = JSON.stringify(storedCut(film));
}
