// The measure of length that a project itself owns for a file. Its record of ceilings is only ever read.
import { join, relative, sep } from 'node:path';
import { PROJECT_MEASURE_RECORD as RECORD } from '../../../control-core/words/file-kinds.ts';
import { UNMEASURED } from '../../../control-core/words/quality-report-words.ts';
import { countOf, isRecord, parseRecord } from '../../../shared/values.ts';
import { dropOldest } from '../../core/drop-oldest.ts';
import { disk, isWithin, resolveSafe } from '../../core/safe/index.ts';
import { isStudioPage } from '../../core/studio-place.ts';
import { enabledRoots } from '../files/places.ts';

type Limits = Readonly<Record<string, unknown>> | null;

const RECORDS_KEPT = 16;
const records = new Map<string, { stamp: string; limits: Limits }>();

/**
 * The plan's number, else the project's record; null leaves the measure of the file's kind. How long a page in a chat's
 * studio is, the person decides.
 */
export function fileLineMeasure(target: unknown, planned?: number | null): number | typeof UNMEASURED | null {
  if (countOf(planned) > 0) return countOf(planned);
  if (typeof target !== 'string' || target === '') return null;
  // An enabled folder inside a project is a project of its own.
  const [root] = enabledRoots()
    .map((folder) => resolveSafe(folder))
    .filter((folder) => isWithin(target, folder))
    .sort((a, b) => b.length - a.length);
  if (!root) return null;
  const path = relative(root, target).split(sep).join('/');
  if (isStudioPage(path)) return UNMEASURED;
  const limits = recordedLimits(root);
  if (!limits) return null;
  return RECORD.unmeasured.includes(path) ? UNMEASURED : countOf(limits[path]) || null;
}

/** The person alone decides how long a file may grow, so no agent touches the record. Systems may ignore case. */
export function isMeasureRecord(path: string): boolean {
  const lower = (place: string) => resolveSafe(place).toLowerCase();
  return enabledRoots().some((root) => lower(join(root, RECORD.path)) === lower(path));
}

function recordedLimits(root: string): Limits {
  const file = join(root, RECORD.path);
  try {
    const stats = disk().stat(file);
    if (!stats) return null;
    const stamp = `${stats.size}:${stats.mtimeMs}`;
    const known = records.get(file);
    if (known?.stamp === stamp) return known.limits;
    const member = stats.isFile() ? parseRecord(disk().bytes(file).toString())?.[RECORD.field] : null;
    const limits = isRecord(member) ? member : null;
    dropOldest(records.set(file, { stamp, limits }), RECORDS_KEPT);
    return limits;
  } catch {
    return null;
  }
}
