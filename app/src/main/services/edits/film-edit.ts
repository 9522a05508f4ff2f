// An agent's edit of a film is a job file: it names seconds and clips of the film as the agent read it.
import { basename, dirname, join } from 'node:path';
import { MEDIA_FOLDERS } from '../../../shared/media/names.ts';
import { JOB_MAX_BYTES } from '../../../shared/media/runs.ts';
import {
  captionsLaidOver,
  type HasFile,
  inParts,
  isMeantAlike,
  timelineJobProblem,
} from '../../../shared/montage/job-problem.ts';
import { parseRecord } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { t } from '../../core/i18n.ts';
import { readdirSync, readFileSync } from '../../core/safe/patient-fs.ts';

const textAt = (path: string) => orElse(() => readFileSync(path, 'utf8'), '');

type Film = Readonly<Record<string, unknown>>;

const FILMS_MAX = 100;
/** The last films, as agents may have read them, by version: the person edits on while an agent thinks or a card waits. */
const films = new Map<unknown, string>();

/** `text` is what a chat's timeline.json gets, or holds. */
export function noteFilm(text: string): void {
  const version = parseRecord(text)?.version;
  films.delete(version);
  films.set(version, text);
  for (const old of [...films.keys()].slice(0, -FILMS_MAX)) films.delete(old);
}

const filmRead = (version: unknown): Film | undefined => parseRecord(films.get(version) ?? '');

/** The name of another edit of the same film that isn't in the film yet. It may shift the seconds of the one at `path`. */
function waitingEdit(path: string, version: unknown, isForNow: (job: Film) => boolean): string | undefined {
  const folder = dirname(path);
  const others = orElse(() => readdirSync(folder), []).filter((name) => name !== basename(path));
  return others.find((name) => {
    const other = name.endsWith('.json') ? parseRecord(textAt(join(folder, name))) : undefined;
    return other?.kind === 'timeline' && !other.status && (other.version === version || isForNow(other));
  });
}

/** Looks into the project's library, which lies beside the studios of its chats. */
function libraryOf(jobs: string): HasFile {
  const photo = join(jobs, '../../../..', MEDIA_FOLDERS.shared, MEDIA_FOLDERS.media);
  const folders = { photo, video: join(photo, MEDIA_FOLDERS.video), sound: join(photo, MEDIA_FOLDERS.sound) };
  return (kind, name) => orElse(() => readdirSync(folders[kind]), [name]).includes(name);
}

/** The film as the agent reads it. */
const snapshotOf = (path: string): string =>
  join(dirname(path), '..', MEDIA_FOLDERS.timeline, 'timeline.json');

const isJob = (path: string): boolean => basename(dirname(path)) === MEDIA_FOLDERS.jobs;

const editsFilm = ({ kind }: Film): boolean => kind === 'montage' || kind === 'timeline';
const ordersFilm = ({ kind, render }: Film): boolean => kind === 'montage' || render === true;

/**
 * What the person has yet to see of the film edit at `path`, for the end of an answer: it waits until its chat shows the film.
 * That may be another chat than the answer's.
 */
export function filmToCome(path: string): string {
  const job = isJob(path) ? parseRecord(textAt(path)) : undefined;
  if (!job || !editsFilm(job) || job.files || job.error) return '';
  const studio = basename(join(dirname(path), '../../..'));
  if (!job.status) return t('main.tasks.filmWaits', { studio });
  return job.status === 'applied' && ordersFilm(job) ? t('main.tasks.filmInWork', { studio }) : '';
}

/** What an agent hears that has edited a film: its write is answered before the film has the edit, which may take hours. */
export function filmEditRemark(path: string, text: string): string {
  const job = isJob(path) && parseRecord(text);
  if (!job || !editsFilm(job)) return '';
  const over = captionsLaidOver(job.ops, parseRecord(textAt(snapshotOf(path))) ?? {}).join(', ');
  const remark =
    'This is not in the film yet: it is taken up only while the chat of this film shows Media, Video. Read this file again before you answer. Without a "status" nothing has changed: tell the person so, and ask them to open Media, Video.';
  return [
    remark,
    ordersFilm(job) &&
      'With one the film is being built, which takes minutes: wait until "files" names it, or tell the person that it is being built.',
    over &&
      `These captions will lie one on the other for a while, where nobody can read them: ${over}. Move or shorten one in a further job.`,
  ]
    .filter(Boolean)
    .join(' ');
}

/** Why the file at `path` must not get `text`, for the agent; the empty text for any other file. */
export function filmEditProblem(path: string, text: string): string {
  const folder = dirname(path);
  if (!isJob(path)) return '';
  const film = textAt(snapshotOf(path));
  const now = parseRecord(film) ?? {};
  const { kind, version } = parseRecord(text) ?? {};
  noteFilm(film);
  const problem = timelineJobProblem(text, film, libraryOf(folder), filmRead(version));
  if (problem || kind !== 'timeline') return problem;
  if (Buffer.byteLength(text) > JOB_MAX_BYTES) return inParts(`${JOB_MAX_BYTES} bytes`);
  const isForNow = (job: Film) => {
    const its = filmRead(job.version);
    return its !== undefined && isMeantAlike(job, its, now);
  };
  const waiting = version && waitingEdit(path, version, isForNow);
  if (!waiting) return '';
  return `Not written: the edit "${waiting}" is not in the film yet, and it may shift the seconds of this one. Read "${waiting}" again. Once it has a "status", read timeline.json again, and write this job with the "version" there. Until then it waits for the person: ask them to open Media, Video.`;
}
