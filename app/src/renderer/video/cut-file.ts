// The montage lies in two places: at once in the window's storage, and a moment later in the studio's folder.
import { cutNormalize } from '../../shared/montage/normalize.ts';
import { parseRecord } from '../../shared/values.ts';
import { ask } from '../base/ask.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashDismiss } from '../base/toast.ts';
import { storePrefs } from './video-prefs.ts';
import type { VideoState } from './video-state.ts';

const VIDEO_CUT_SAVE_MS = 800;
const WARNING_MS = 20_000;

const isOwnCopy = (V: VideoState) => V.cutLocal || V.hist.length > 0;

/** A lane that is being listened to is no part of the film: after a crash the others would stay silent. */
const storedCut = ({ cut, listen }: VideoState) => (listen ? { ...cut, solo: listen.solo } : cut);

export function videoSavePrefs(V: VideoState): void {
  videoCutFile(V);
  V.cutLocal = V.cutRead || isOwnCopy(V);
  storePrefs({ ...V, cut: storedCut(V) }, V.cutLocal);
}

function videoCutFile(V: VideoState): void {
  if (!V.cutRead) return;
  window.clearTimeout(V.cutTimer);
  V.cutTimer = window.setTimeout(async () => {
    const saved = await ask(() => sundrel().videoSaveCut(V.studio, JSON.stringify(storedCut(V))));
    if (saved.ok || V.cutWarned) return;
    V.cutWarned = true;
    flashDismiss(t('mvideo.cutNoSave'), WARNING_MS, t('docs.dismiss'));
  }, VIDEO_CUT_SAVE_MS);
}

/** Once for each opening. Until it has succeeded, the file is never written. */
export async function videoCutRead(V: VideoState): Promise<void> {
  if (V.cutRead) return;
  const file = await ask(() => sundrel().videoLoadCut(V.studio));
  if (!file.ok || V.cutRead) return;
  V.cutRead = true;
  if (isOwnCopy(V)) return videoCutFile(V);
  const stored = parseRecord(file.text);
  if (stored) V.cut = cutNormalize(stored);
}
