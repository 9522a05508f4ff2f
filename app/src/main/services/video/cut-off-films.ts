// To make a film or to copy big videos takes long, so it is written down meanwhile. When the workspace ends first, the
// studio offers to make the film again, and copies on. It also offers a film that could not be built.
import { randomUUID } from 'node:crypto';
import { mkdirSync, readFileSync, rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import { isRecord, parseRecord, recordOf } from '../../../shared/values.ts';
import type { CutOffFilm } from '../../../shared/video/video-library.ts';
import { orElse } from '../../core/attempt.ts';
import { userDataDir } from '../../core/user-data.ts';
import { inNewPlace, onProjectMove, writeFileAtomic } from '../files/index.ts';
import { listFiles } from '../media/media-files.ts';

/** At a shutdown the system may end ffmpeg before it ends the workspace. */
const SHUTDOWN_MS = 10_000;

export interface OrderedFilm {
  /** The studio; of videos that are copied in, the library. */
  readonly dir: string;
  readonly title: string;
  /** The film itself, or one video of the library that is exported. */
  readonly film?: unknown;
  readonly video?: unknown;
  /** Folders that the person had chosen for exports. */
  readonly picked?: readonly string[];
  /** The person's own videos that are still to be copied in. */
  readonly sources?: readonly string[];
  /** Those of them that were copied before the workspace ended. */
  readonly copied?: readonly string[];
  /** The chat whose film they are for, and those that are there already. */
  readonly joins?: string;
  readonly arrived?: readonly string[];
  /** The one being copied, and its name in the library. */
  readonly copying?: { readonly source: string; readonly name: string } | undefined;
  /** Why it could not be built, when it was not the workspace that ended. */
  readonly why?: string;
}

interface Outcome {
  readonly ok: boolean;
  readonly stopped?: boolean;
  readonly unwritten?: boolean | undefined;
  /** What of the film failed. */
  readonly notTaken?: string;
  readonly error?: string;
}

/** A film has changed since it was ordered, but not what was wanted of it. */
function isSameOrder(one: OrderedFilm, other: OrderedFilm): boolean {
  const [wanted, had] = [one, other].map(({ dir, film }) => {
    const { range, exp } = recordOf(film);
    return film && JSON.stringify([dir, range, exp]);
  });
  return wanted !== undefined && wanted === had;
}

export type CutOffFilms = ReturnType<typeof createCutOffFilms>;

/** `onMade` hears of each order that a film fulfils: its own, and those that had waited on cards. */
export function createCutOffFilms(onMade: (order: OrderedFilm, answer: object) => void) {
  const folder = join(userDataDir(), 'cut-off-films');
  const pathOf = (id: string) => join(folder, `${id}.json`);
  let known: Map<string, OrderedFilm> | undefined;
  let isQuitting = false;

  /** Those of earlier runs of the workspace: they are read before this one writes its first. */
  function cutOff(): Map<string, OrderedFilm> {
    if (known) return known;
    known = new Map();
    for (const { path } of listFiles(folder, /\.json$/)) {
      const order = orElse(() => parseRecord(readFileSync(path, 'utf8')), undefined) as
        | OrderedFilm
        | undefined;
      if (!isRecord(order)) continue;
      // Ordered anew after it had failed, it was cut off once.
      for (const [id, earlier] of known) if (isSameOrder(earlier, order)) take(earlier.dir, id);
      known.set(basename(path, '.json'), order);
    }
    return known;
  }

  const forget = (id: string) => rmSync(pathOf(id), { force: true });

  function write(id: string, order: OrderedFilm): void {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    writeFileAtomic(pathOf(id), JSON.stringify(order), { mode: 0o600 });
  }

  /** Takes it off its card. Nothing when another view of the studio did so first. */
  function take(dir: string, id: string): OrderedFilm | undefined {
    const order = cutOff().get(id);
    if (order?.dir !== dir) return undefined;
    cutOff().delete(id);
    forget(id);
    return order;
  }

  onProjectMove((from, to) => {
    for (const [id, order] of cutOff()) {
      const moved = inNewPlace(order, from, to);
      if (moved.dir === order.dir) continue;
      cutOff().set(id, moved);
      write(id, moved);
    }
  });

  return {
    /** `make` may write down anew what is left. `isAgain`: it was ordered from its card. */
    async noted<Answer extends Outcome>(
      order: OrderedFilm,
      make: (note: (rest: OrderedFilm) => void) => Promise<Answer>,
      isAgain = false,
    ): Promise<Answer> {
      cutOff();
      const id = randomUUID();
      let isDone = false;
      // On a full disk the film is made all the same.
      const note = (rest: OrderedFilm) =>
        orElse(() => {
          isDone = rest.sources?.length === 0;
          write(id, rest);
        }, undefined);
      note(order);
      const answer = await make(note);
      // The export window keeps a failed export itself.
      const hasCard = isAgain || (order.film !== undefined && !recordOf(order.film).exp);
      const why = hasCard && !answer.ok && !answer.stopped ? answer.error : undefined;
      const end = () => {
        if (isQuitting) return;
        const failed = cutOff().get(id);
        // A full disk has room for it only in its own place.
        forget(id);
        if (failed) orElse(() => write(id, failed), undefined);
      };
      // Built by the button below the card, it isn't unfinished any more. One that failed twice has one card.
      const same = answer.ok || why ? [...cutOff()].filter(([, each]) => isSameOrder(each, order)) : [];
      for (const [earlier, { dir }] of same) take(dir, earlier);
      if (answer.ok) for (const each of [order, ...same.map(([, waiting]) => waiting)]) onMade(each, answer);
      if (why) cutOff().set(id, { ...order, why });
      if (isDone || (answer.ok && !answer.notTaken)) forget(id);
      else if (answer.stopped || answer.unwritten) end();
      else setTimeout(end, SHUTDOWN_MS).unref();
      return answer;
    },

    list: (dir: string): CutOffFilm[] =>
      [...cutOff()]
        .filter(([, order]) => order.dir === dir)
        .map(([id, { title, film, video, why }]) => {
          const exp = video ?? recordOf(film).exp;
          const { w, h } = recordOf(exp);
          const download = w && h ? `${w}×${h}` : '';
          return { id, title, isFilm: film !== undefined, ...(exp !== undefined && { download }), why };
        }),

    take,

    quit(): void {
      isQuitting = true;
    },
  };
}
