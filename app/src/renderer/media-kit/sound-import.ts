import type { Imported } from '../../shared/media/runs.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { toastWhile } from '../base/toast.ts';
import type { StudioState } from '../studio/studio-state.ts';

/** Copies these sounds, or those that the person picks, into the studio. A phone's song is made into MP3 first, which takes its time. */
export function importSounds(
  { folder, sheet }: StudioState,
  files?: readonly (File | string)[],
): Promise<Imported> {
  const work = sundrel().soundImport(folder, files);
  const tell = () => toastWhile(t('msound.importing'), work, sheet);
  if (files) return tell();
  // The system's dialog has the focus until the sounds are chosen.
  const page = sheet.ownerDocument.defaultView ?? window;
  page.addEventListener('focus', tell, { once: true });
  return work.finally(() => page.removeEventListener('focus', tell));
}
