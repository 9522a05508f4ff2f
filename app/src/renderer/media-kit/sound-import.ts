import type { Imported } from '../../shared/media/runs.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { toastWhile } from '../base/toast.ts';
import type { StudioState } from '../studio/studio-state.ts';

/** Copies these sounds, or those that the person picks, into the studio. A phone's song is made into MP3 first, which takes its time. */
export const importSounds = ({ folder, sheet }: StudioState, files?: readonly File[]): Promise<Imported> =>
  toastWhile(t('msound.importing'), sundrel().soundImport(folder, files), sheet);
