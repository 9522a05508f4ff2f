// The montage lies in two places: at once in the window's storage, and a moment later in the studio's folder.
import { cutNormalize } from '../../shared/montage/normalize.ts';
import { parseRecord } from '../../shared/values.ts';
import { toNumber } from '../../shared/video/numbers.ts';
import { ask } from '../base/ask.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashDismiss } from '../base/toast.ts';
import { storePrefs } from './video-prefs.ts';
import type { VideoState } from './video-state.ts';

const VIDEO_CUT_SAVE_MS = 800;
const WARNING_MS = 20_000;

const isOwnCopy = (V: VideoState) => V.cutLocal || V.hist.length > 0;

/**
 * A lane that is being listened to is no part of the film: after a crash the others would stay silent.
 * The browser writes its storage down up to a minute later, so that after a crash the file may be the newer copy.
 */
function storedCut(V: VideoState) {
  const cut = V.listen ? { ...V.cut, solo: V.listen.solo } : V.cut;
  const text = JSON.stringify(cut);
  if (text !== V.cutChanged.text) V.cutChanged = { text, at: Date.now() };
  return { ...cut, changedAt: V.cutChanged.at };
}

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
  const stored = parseRecord(file.text);
  const at = toNumber(stored?.changedAt) || 0;
  if (V.hist.length > 0 || (V.cutLocal && at <= V.cutChanged.at)) return videoCutFile(V);
  if (!stored) return;
  V.cut = cutNormalize(stored);
  V.cutChanged = { text: JSON.stringify(V.cut), at };
}
