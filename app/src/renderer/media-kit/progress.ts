// What every section knows of a run that is under way.
import { t } from '../base/i18n.ts';
import type { StudioState } from '../studio/studio-state.ts';

export interface RunRecord {
  stage: string;
  /** Seconds that the provider has been working. */
  sec: number;
  /** The share done, from 0 to 1, of work on this computer. */
  pct?: number | undefined;
  /** The provider accepted a paid task. */
  paid?: boolean;
  /** What keeps a finished result from being written. */
  waits?: 'disk' | 'project' | undefined;
  /** What shows its text, in every window on the studio. */
  places?: Set<HTMLElement>;
}

/** Keeps the text of a place in step with the run. */
export function followRun<Place extends HTMLElement>(run: RunRecord, place: Place): Place {
  run.places = (run.places ?? new Set()).add(place);
  return place;
}

/** By section and studio. */
const runs = new Map<string, Map<string, RunRecord>>();

/** What a studio has ordered goes on when its window closes, and shows again in the next one: nobody orders it twice. */
export function studioRuns<Run extends RunRecord>(section: string, studio: string): Map<string, Run> {
  const key = `${section} ${studio}`;
  const known = runs.get(key) ?? new Map<string, RunRecord>();
  runs.set(key, known);
  return known as Map<string, Run>;
}

/** The folder of a project's studios, which share one library. */
export const studiosOf = (studio: string): string => studio.replace(/[/\\][^/\\]*$/, '');

/** What all chats of the studio's project have ordered. It comes into their one library, so each of them shows it. */
export const libraryRuns = <Run extends RunRecord>(section: string, studio: string): [string, Run][] =>
  [...runs].flatMap(([key, known]) =>
    studiosOf(key) === `${section} ${studiosOf(studio)}` ? [...(known as Map<string, Run>)] : [],
  );

/** Takes the runs along to where their studios lie now. What is running in the new place stays. */
export function moveRuns(placeOf: (studio: string) => string): void {
  for (const [key, known] of [...runs]) {
    const at = key.indexOf(' ') + 1;
    const moved = key.slice(0, at) + placeOf(key.slice(at));
    if (moved === key || runs.get(moved)?.size) continue;
    runs.delete(key);
    runs.set(moved, known);
  }
}

interface Progress {
  readonly id: string;
  readonly type: string;
  readonly stage?: string;
  readonly sec?: number;
  readonly pct?: number;
  readonly for?: RunRecord['waits'];
}

/** The empty text for a run that waits for nothing. */
export const waitText = ({ waits }: RunRecord): string => (waits ? t(`mstudio.waits.${waits}`) : '');

/** What the person is asked before these runs are stopped; the empty text when nothing is lost. */
export function stopQuestion(runs: Iterable<RunRecord>): string {
  const all = [...runs];
  if (all.some(({ waits }) => waits)) return t('mstudio.stopReady');
  return all.some(({ paid }) => paid) ? t('mstudio.stopPaid') : '';
}

export const mediaRunId = (prefix: string): string =>
  prefix + Date.now().toString(36) + Math.random().toString(36).slice(2, 6).padEnd(4, '0');

/**
 * Follows a section's progress events; gives the end of the subscription.
 * `runs` leads from a run's id to its studio, `part` to the section's state. `also` sees each event of a known run.
 */
export function mediaListenProgress<Run extends RunRecord, Event extends Progress>(
  subscribe: (listener: (event: Event) => void) => () => void,
  runs: ReadonlyMap<string, StudioState>,
  part: (studio: StudioState) => { readonly running: ReadonlyMap<string, Run> } | null | undefined,
  text: (run: Run) => string,
  also?: (event: Event, run: Run, studio: StudioState) => void,
): () => void {
  return subscribe((event) => {
    const studio = runs.get(event.id);
    const run = studio && part(studio)?.running.get(event.id);
    if (!studio || !run) return;
    if (event.type === 'stage') run.stage = event.stage ?? run.stage;
    if (event.type === 'tick') run.sec = event.sec ?? run.sec;
    if (event.type === 'pct') run.pct = event.pct;
    if (event.type === 'paid') run.paid = true;
    if (event.type === 'waits') run.waits = event.for;
    also?.(event, run, studio);
    for (const place of run.places ?? [])
      if (place.isConnected) place.replaceChildren(text(run));
      else run.places?.delete(place);
  });
}
