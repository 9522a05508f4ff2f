// An agent's edit of a film is a job file: it names seconds and clips of the film as the agent read it.
import { basename, dirname, join } from 'node:path';
import { MEDIA_FOLDERS } from '../../../shared/media/names.ts';
import { timelineJobProblem } from '../../../shared/montage/op-fields.ts';
import { orElse } from '../../core/attempt.ts';
import { readFileSync } from '../../core/safe/patient-fs.ts';

/** Why the file at `path` must not get `text`, for the agent; the empty text for any other file. */
export function filmEditProblem(path: string, text: string): string {
  const folder = dirname(path);
  if (basename(folder) !== MEDIA_FOLDERS.jobs) return '';
  const snapshot = join(folder, '..', MEDIA_FOLDERS.timeline, 'timeline.json');
  return timelineJobProblem(
    text,
    orElse(() => readFileSync(snapshot, 'utf8'), ''),
  );
}
