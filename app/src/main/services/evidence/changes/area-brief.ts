// What an agent should know when it first touches a folder: who owns it, who calls the file, what must not be
// touched. It comes with a keyed provider's first read there, or else as the door's word at the first change.
// Who merely calls the file holds no change: the answer to the change names them.
import { dirname, isAbsolute } from 'node:path';
import type { AreaBriefState } from '../../../../control-core/words/context-navigation-words.ts';
import { listOf, parseRecord, textOf } from '../../../../shared/values.ts';
import { isWithin, resolveSafe } from '../../../core/safe/index.ts';
import { doorText } from '../../control/words/sentences.ts';
import type { AreaPlan } from '../../task-policy/area-plan.ts';
import { isProtectedTarget } from '../../task-policy/protected-target.ts';
import { consumers, relOfPath } from '../project/project-snapshot.ts';
import type { ReadMap } from '../reads/agent-read-map.ts';

type MaybePlan = AreaPlan | null | undefined;
type BriefMarks = { readonly noteAreaBrief?: (area: string) => unknown } | null | undefined;
type BriefPlace = 'areaPath' | 'areaOwners' | 'areaNeighbors' | 'areaCallers' | 'areaLimits' | 'areaGuarded';
type BriefWords = Record<BriefPlace, string | readonly string[]>;

interface Brief {
  readonly area: string;
  readonly owners: readonly string[];
  readonly neighbors: readonly string[];
  /** Real paths; null when the look for them did not finish. */
  readonly callers: readonly string[] | null;
  readonly limits: readonly string[];
  readonly guarded: boolean;
}

const BRIEF_UNREAD = 'REASON-G10-AREA-BRIEF-UNREAD';

const tellsOfMoreThanCallers = ({ owners, neighbors, limits, guarded }: Brief) =>
  guarded || owners.length + neighbors.length + limits.length > 0;

function briefOf(target: string, plan: MaybePlan, withCallers: boolean, isArea: boolean): Brief | null {
  const real = resolveSafe(target);
  const area = isArea ? real : dirname(real);
  const entries =
    plan?.entries.filter((entry) => entry.target === area || dirname(entry.target) === area) ?? [];
  const limits = plan?.exclusions.filter(
    ({ real }) => real === null || isWithin(real, area) || isWithin(area, real),
  );
  const look = withCallers ? consumers(real) : { state: 'SCANNED', paths: [] };
  const brief = {
    area,
    owners: [...new Set(entries.map(({ owner }) => owner).filter((owner) => owner.trim() !== ''))],
    neighbors: [...new Set(entries.flatMap(({ related }) => related))],
    callers: look.state === 'SCANNED' ? look.paths : null,
    limits: limits?.map(({ name }) => name) ?? [],
    guarded: isProtectedTarget(real) || isProtectedTarget(area),
  };
  return tellsOfMoreThanCallers(brief) || brief.callers?.length ? brief : null;
}

/** A brief that can't be built is no brief: its own trouble never holds a change or breaks a read. */
function briefOrNull(target: unknown, plan: MaybePlan, withCallers: boolean, isArea = false): Brief | null {
  try {
    return textOf(target) ? briefOf(textOf(target), plan, withCallers, isArea) : null;
  } catch {
    return null;
  }
}

function briefWords({ area, owners, neighbors, callers, limits, guarded }: Brief): BriefWords {
  const orNone = (list: readonly string[]) => (list.length > 0 ? list : doorText('areaBriefNone'));
  return {
    areaPath: `\`${relOfPath(area) || '.'}\``,
    areaOwners: orNone(owners),
    areaNeighbors: orNone(neighbors),
    areaCallers: callers ? orNone(callers.map((path) => relOfPath(path))) : doorText('areaBriefUnknown'),
    areaLimits: orNone(limits),
    areaGuarded: doorText(guarded ? 'areaBriefGuarded' : 'areaBriefNone'),
  };
}

/** `newPlan` is the confirmed plan, unless the turn holds it already: then the brief would only repeat it. */
export function briefFacts(
  areaBriefServed: unknown,
  target: unknown,
  newPlan: MaybePlan,
): { areaBriefState: AreaBriefState } {
  if (areaBriefServed === true) return { areaBriefState: 'SERVED' };
  // Without the mark the road doesn't ask: a run has already made this change.
  const isOwed = areaBriefServed === false && briefOrNull(target, newPlan, false);
  return { areaBriefState: isOwed ? 'UNREAD' : 'NOT_APPLICABLE' };
}

/** For the answer to a change: who uses the file, once in a turn, and only where the turn has not read them all. */
export function callersWord(readMap: ReadMap, target: string): string {
  const { areaBriefServed, hasRead } = readMap.readStateOf(target);
  const callers = areaBriefServed ? null : briefOrNull(target, null, true)?.callers;
  if (!callers?.some((path) => !hasRead(path)) || !readMap.noteAreaBrief(target)) return '';
  return doorText('callers', { callers: callers.map((path) => relOfPath(path)) });
}

/** The check names only its reds where it has some. The brief goes along, or the next try would be held for it. */
export function withOwedBrief(
  codes: readonly string[],
  state: AreaBriefState | undefined,
): readonly string[] {
  const isOwed = state === 'UNREAD' && codes.some((code) => code.startsWith('REASON-G10-'));
  return isOwed ? [...new Set([...codes, BRIEF_UNREAD])] : codes;
}

/** The brief for the word of a change that was held for it. */
export function wordParams(
  target: unknown,
  plan: MaybePlan,
  kind: string,
  reasonCodes: unknown,
): Partial<BriefWords> {
  if (!listOf(reasonCodes).includes(BRIEF_UNREAD)) return {};
  const brief = briefOrNull(target, plan, kind === 'EDIT');
  if (brief) return briefWords(brief);
  const unknown = doorText('areaBriefUnknown');
  return {
    areaPath: unknown,
    areaOwners: unknown,
    areaNeighbors: unknown,
    areaCallers: unknown,
    areaLimits: unknown,
    areaGuarded: unknown,
  };
}

/** The door's word was the brief, so the same change goes on at the next attempt. */
export function noteHeldBrief(readMap: BriefMarks, target: unknown, reasonCodes: unknown): void {
  if (typeof target === 'string' && listOf(reasonCodes).includes(BRIEF_UNREAD)) {
    readMap?.noteAreaBrief?.(dirname(resolveSafe(target)));
  }
}

/** A keyed provider's read or listing, with the brief of its area appended once in a turn. */
export function withAreaBrief<Result extends { readonly ok?: unknown; readonly text?: unknown }>(
  name: string,
  argsJson: string,
  result: Result,
  reads: BriefMarks,
  planOf: (target: string) => MaybePlan,
): Result {
  const isListing = name === 'list_files';
  if (!(isListing || name === 'read_file') || result.ok !== true || typeof result.text !== 'string')
    return result;
  const target = textOf(parseRecord(argsJson)?.[isListing ? 'dir' : 'path']).trim();
  const brief = isAbsolute(target) && briefOrNull(target, planOf(target), !isListing, isListing);
  if (!brief || !reads?.noteAreaBrief?.(brief.area)) return result;
  return { ...result, text: `${result.text}\n\n${doorText('areaBriefNote', briefWords(brief))}` };
}
