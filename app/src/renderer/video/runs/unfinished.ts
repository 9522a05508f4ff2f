// Films of scenes that ended half-way. They are stored, so that the card of yesterday's film is there today.
import { isRecord, listOf, recordOf } from '../../../shared/values.ts';
import type { videoDraftJob } from '../../../shared/video/video-orders.ts';
import { saveBeforeLeaving } from '../../base/last-edits.ts';
import { readStoredRecord, writeStored } from '../../base/stored.ts';
import { mediaRunId } from '../../media-kit/progress.ts';

const KEY = 'vnt.unfinishedFilms';
/** The browser writes its storage down within a second. */
const ON_DISK_MS = 1500;

export interface SceneSeries {
  /** Of its stored record. Every record has a new one, so that an outdated card finds none. */
  id?: string;
  readonly job: ReturnType<typeof videoDraftJob>;
  readonly n: number;
  readonly each: number;
  /** What one scene costs. */
  price: number;
  permit?: string | undefined;
  /** The person said yes to the price on a card. */
  agreed?: boolean;
  /** What is still to be made, once the idea is split. */
  prompts?: string[];
  /** The scene before these was being made when the studio or the workspace closed. */
  cutOff?: boolean;
  /** The undo step that the scenes share. */
  step?: string | undefined;
  stored?: boolean;
}

interface Films {
  readonly studio: string;
  unfinished: SceneSeries[];
}

/** By the record of their rest, the films that are being made: whether the studio that makes them is open. */
const making = new Map<string, () => boolean>();

function isSeries(value: unknown): value is SceneSeries & { readonly id: string } {
  const { id, job, n, each, price, prompts } = recordOf(value);
  const texts = [id, ...listOf(prompts)];
  return (
    isRecord(job) &&
    texts.length > 1 &&
    texts.every((text) => typeof text === 'string') &&
    [n, each, price].every((number) => typeof number === 'number')
  );
}

const recordsOf = (studio: string) => listOf(readStoredRecord(KEY)[studio]).filter(isSeries);

/** The films that wait for a card. */
export const storedFilms = (studio: string): SceneSeries[] =>
  recordsOf(studio).filter(({ id }) => !making.get(id)?.());

function store(studio: string, films: readonly SceneSeries[]): void {
  const kept = films.length ? films : undefined;
  writeStored(KEY, JSON.stringify({ ...readStoredRecord(KEY), [studio]: kept }));
}

function addRecord(studio: string, film: SceneSeries): string {
  const { step: _step, permit: _permit, ...kept } = film;
  const id = mediaRunId('v');
  store(studio, [...recordsOf(studio), { ...kept, id, stored: true }]);
  return id;
}

/** False when there is none. */
function dropRecord(studio: string, film: SceneSeries): boolean {
  const films = recordsOf(studio);
  const others = films.filter(({ id }) => id !== film.id);
  store(studio, others);
  return others.length < films.length;
}

export function keepFilm(state: Films, film: SceneSeries): void {
  state.unfinished.push(film);
  film.id = addRecord(state.studio, film);
  film.stored = recordsOf(state.studio).some(({ id }) => id === film.id);
}

/** Takes a film off its card. False when another view of the studio did so first: nobody pays for it twice. */
export function takeFilm(state: Films, film: SceneSeries): boolean {
  state.unfinished = state.unfinished.filter((each) => each !== film);
  return dropRecord(state.studio, film) || !film.stored;
}

/**
 * Orders a film's next scene by `run`. The scenes after it are stored meanwhile, in case the answer never comes.
 * This one is noted by the main process, like any order, and comes back on a card of its own.
 */
export async function withRestStored<Answer>(
  host: { readonly film: Films; live(): boolean },
  film: SceneSeries,
  run: () => Promise<Answer>,
): Promise<Answer> {
  const { studio } = host.film;
  const rest = film.prompts?.slice(1) ?? [];
  const before = film.id;
  film.cutOff = false;
  if (rest.length > 0) film.id = addRecord(studio, { ...film, prompts: rest, cutOff: true });
  making.set(film.id ?? '', () => host.live());
  // An earlier record, which has this scene too, must be off the disk before the scene is paid for.
  if (before) {
    const pause = new AbortController();
    let isLeaving = false;
    const putBack = () => {
      isLeaving = true;
      dropRecord(studio, film);
      film.id = addRecord(studio, film);
    };
    saveBeforeLeaving(putBack, pause.signal);
    await new Promise((resolve) => setTimeout(resolve, ON_DISK_MS));
    pause.abort();
    // A quit may take longer than the pause: the scene is on tomorrow's card, and nobody would hear of one ordered now.
    if (isLeaving) return new Promise(() => undefined);
  }
  const answer = await run();
  if (host.live()) dropRecord(studio, film);
  return answer;
}
