// The montage becomes one file: among the studio's videos, or by way of the export window.

import type { MontageResult } from '../../../shared/channels/video.ts';
import { cutText } from '../../../shared/montage/history.ts';
import { cutJob } from '../../../shared/montage/job.ts';
import { cutAudioKeys, cutAudioOf, cutHears, cutOverKey } from '../../../shared/montage/lanes.ts';
import { cutFrame, cutItemLen, cutLayout, fileNamed, NEAR } from '../../../shared/montage/layout.ts';
import type { Cut, TimeRange } from '../../../shared/montage/record.ts';
import type { CutOffFilm, ExportRequest } from '../../../shared/video/video-library.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { exportDoneText } from '../../media/export/export-record.ts';
import type { ExportSource } from '../../media/section-table.ts';
import { mediaCard } from '../../media-kit/cards.ts';
import { leftRuns } from '../../media-kit/runs-over-reload.ts';
import { soundTime } from '../../media-kit/sound-wav.ts';
import { mediaWarn } from '../../media-kit/warn.ts';
import { vtlAudioName, vtlAwayName, vtlPictureName } from '../../timeline/index.ts';
import { captionFonts, captionPainter } from '../monitor/caption-picture.ts';
import { say } from '../properties/rows.ts';
import { type VideoHost, type VideoOrder, videoItem, videoTitleOf } from '../video-state.ts';
import { sayFailure, videoRun, whileRunning } from './run.ts';
import { videoJobLine } from './run-views.ts';

declare module '../video-state.ts' {
  interface VideoState {
    /** What the last film lacks, as it stands on the screen. */
    lacks?: HTMLElement[];
  }
}

function warnLacks({ film, studio }: VideoHost, text: string): void {
  film.lacks = [...(film.lacks ?? []), mediaWarn(studio, text)];
}

const textsIn = ({ hide, texts }: Cut) => (hide.t ? [] : texts);
const overIn = (cut: Cut) => cut.over.filter((x) => !x.off && cutHears(cut, cutOverKey(x)));

/** What comes after the last clip is there in the monitor, but the film is over by then. */
export function leftOutOf(host: VideoHost): string[] {
  const { cut } = host.film;
  const end = cutLayout(host.film).total - 1 / cut.fps;
  const isBehind = ({ at }: { at: number }) => at > end;
  const texts = textsIn(cut)
    .filter(isBehind)
    .map(({ text }) => text.split('\n')[0]);
  const sounds = cutAudioKeys(cut).flatMap((key) =>
    cutHears(cut, key) ? cutAudioOf(cut, key).filter(({ off }) => !off) : [],
  );
  // Of a song that is heard in the film, no one misses the rest.
  const heard = new Set(sounds.filter((x) => !isBehind(x)).map(({ name }) => name));
  const unheard = sounds.filter(({ name }) => !heard.has(name)).map((x) => vtlAudioName(host, x));
  const pictures = overIn(cut)
    .filter(isBehind)
    .map((x) => vtlPictureName(host, x));
  return [...new Set([...texts, ...pictures, ...unheard])].flatMap((name) => name || []);
}

/** A clip that is removed or moved leaves its time empty. A title or an overlay in its middle means that it is wanted. */
function warnBlack(host: VideoHost, range: TimeRange = { a: 0, b: Number.POSITIVE_INFINITY }): void {
  const { film } = host;
  const shown = [...overIn(film.cut), ...textsIn(film.cut)];
  const isWanted = (second: number) =>
    shown.some((x) => x.at <= second && x.at + cutItemLen(film, x) >= second);
  const times = cutLayout(film).clips.flatMap(({ c, start }) => {
    const [from, to] = [Math.max(start - c.gap, range.a), Math.min(start, range.b)];
    return to - from < NEAR || isWanted((from + to) / 2) ? [] : soundTime(from);
  });
  if (times.length > 0) warnLacks(host, t('mvideo.cut.black', { times: times.join(', ') }));
}

interface FilmOrder {
  readonly range?: TimeRange | undefined;
  readonly exp?: ExportRequest | undefined;
  /** The files of the agents' jobs that asked for it. */
  readonly orders?: readonly string[] | undefined;
  /** An earlier order: its range and its export stand, and the film is as it is now. */
  readonly cutOff?: string;
}

async function render(host: VideoHost, id: string, order: FilmOrder): Promise<MontageResult> {
  const { range, exp, orders, cutOff } = order;
  host.progPause();
  for (const words of host.film.lacks?.splice(0) ?? []) words.remove();
  if (exp?.tab !== 'photo') {
    const leftOut = range ? [] : leftOutOf(host);
    if (leftOut.length > 0) warnLacks(host, t('mvideo.cut.behind', { names: leftOut.join(', ') }));
    warnBlack(host, range);
  }
  await captionFonts(host.film.cut.texts);
  const job = cutJob(host.film, range, captionPainter);
  const answer = await (cutOff
    ? sundrel().videoAgain(id, host.film.studio, cutOff, job)
    : sundrel().videoMontage(id, host.film.studio, { ...job, orders, ...(exp && { exp }) }));
  if (answer.ok && answer.missing?.length)
    warnLacks(
      host,
      t('mvideo.cut.missing', { names: answer.missing.map((name) => vtlAwayName(host, name)).join(', ') }),
    );
  return answer;
}

async function make(
  host: VideoHost,
  work: (id: string) => Promise<MontageResult>,
  order: Omit<VideoOrder, 'kind'>,
  id?: string,
): Promise<MontageResult> {
  const job = { ...order, kind: 'montage' };
  const answer = await whileRunning(host, job, 'montage', work, undefined, id);
  if (!answer.ok) sayFailure(host, job, answer);
  else {
    const done = 'file' in answer ? t('mvideo.cut.done') : exportDoneText(answer);
    // Whoever closed the studio meanwhile looks elsewhere.
    if (host.live()) say(host, done);
    else mediaWarn(host.studio, done);
  }
  if (!host.live()) return answer;
  if (answer.ok && 'file' in answer) Object.assign(host.film, { cur: answer.file, source: true, edit: null });
  await host.videoReload();
  return answer;
}

/**
 * One at a time, and none during a generation. The person's buttons are off then, but an agent may ask for a film
 * with its edits, which the one that is being built lacks.
 */
export async function videoMontage(
  host: VideoHost,
  range?: TimeRange,
  orders?: readonly string[],
): Promise<MontageResult> {
  const { film, studio } = host;
  const why = film.cut.clips.length === 0 ? 'mvideo.cut.empty' : film.running.size > 0 && 'mvideo.cut.later';
  if (!why) return make(host, (id) => render(host, id, { range, orders }), { prompt: film.cut.title });
  mediaWarn(studio, t(why));
  return { ok: false, error: t(why) };
}

/** What was ordered before the page was loaded anew. */
export function videoAwaitLeft(host: VideoHost): void {
  const answerTo = (id: string) => sundrel().mediaAnswer(id) as Promise<MontageResult>;
  for (const { id, job, options } of leftRuns('video', host.film.studio)) {
    const order = job as VideoOrder;
    if (order.kind === 'montage') void make(host, answerTo, order, id);
    else void videoRun(host, order, options, 0, id);
  }
}

/** What wasn't finished: a word, and a button that makes it, a film with the edits made since. */
export function cutOffCard(
  host: VideoHost,
  { id: cutOff, title, isFilm, download, why }: CutOffFilm,
): HTMLElement {
  const { film } = host;
  const order = { prompt: title, download };
  const drop = () => {
    film.cutOff = film.cutOff.filter(({ id }) => id !== cutOff);
    host.videoPaintMain();
  };
  const cancel = () => {
    drop();
    void sundrel().videoLetGo(film.studio, cutOff);
  };
  const again = () => {
    drop();
    const work = (id: string) =>
      isFilm && film.cut.clips.length > 0
        ? render(host, id, { cutOff })
        : sundrel().videoAgain(id, film.studio, cutOff);
    return make(host, work, order);
  };
  const line = videoJobLine({ ...order, kind: 'montage' });
  const words = why ? ([line, why] as const) : ([t('mvideo.cutOff'), line] as const);
  const card = mediaCard(...words, null, cancel, again);
  card.querySelector('.primary')?.replaceChildren(t('mstudio.retry'));
  return card;
}

function filmSource(host: VideoHost): ExportSource | undefined {
  const { film } = host;
  const first = film.cut.clips.map(({ name, image }) => !image && fileNamed(film.items, name)).find(Boolean);
  if (!first) return undefined;
  const [width, height] = cutFrame(film.cut);
  return {
    path: first.path,
    at: film.prog.T,
    name: film.cut.title || t('mexport.filmName'),
    captions: !film.cut.hide.t && film.cut.texts.length > 0,
    film: {
      dur: cutLayout(film).total,
      width,
      height,
      key: () => cutText(film),
      render: (id, exp) => render(host, id, { exp }),
    },
  };
}

/** Without a choice it is what the middle shows. */
export function videoExportSource(host: VideoHost, choice?: 'film' | 'clip'): ExportSource | undefined {
  const item = videoItem(host.film, host.film.cur);
  const film = filmSource(host);
  const clip = item && {
    path: item.path,
    at: host.sourcePlayer()?.currentTime ?? 0,
    name: videoTitleOf(item),
    captions: item.meta?.captions,
  };
  const [chosen, other] = (choice ? choice === 'clip' : host.film.source) ? [clip, film] : [film, clip];
  return chosen ? { ...chosen, alt: other } : other;
}
