import { isMissing } from '../../../shared/errors.ts';
import { renameSync } from '../../core/safe/patient-fs.ts';

/** Moves a file that can't be read out of the way of the next write. Throws when it stays where it is. */
export function setAside(file: string): void {
  try {
    renameSync(file, `${file}.unreadable-${Date.now()}`);
  } catch (error) {
    if (!isMissing(error)) throw error;
  }
}
