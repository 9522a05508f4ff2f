// The person's own videos come into the library. They are copied by the file system: several gigabytes are usual.
import { stat } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join } from 'node:path';
import { isRecorded, PHOTOS, RECORDED } from '../../../shared/media/names.ts';
import type { Imported } from '../../../shared/media/runs.ts';
import { titleOfAttached } from '../../../shared/telling-name.ts';
import { listOf, textOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { isFolder } from '../../core/look-up.ts';
import { isThere } from '../../core/safe/index.ts';
import type { Desk } from '../media/media-desk.ts';
import {
  contentMark,
  copyWhole,
  type FfResult,
  firstBytes,
  has,
  input,
  isCutOff,
  mp4Seconds,
  probe,
  write,
} from '../media/media-ffmpeg.ts';
import { str } from '../media/media-util.ts';
import { IMPORT_MAX, noneTaken, notTaken, ofOtherKind } from '../media/not-taken.ts';
import type { CutOffFilms, OrderedFilm } from './cut-off-films.ts';
import { FAST_START } from './encoding.ts';
import { ffWords } from './progress.ts';
import { NO, newName, sniffVideo, stemOf, type VideoDirs } from './video-folders.ts';
import { enter, readEntries, setMeta } from './video-index.ts';

const IMPORT_MAX_BYTES = 40 * 2 ** 30;
const CAMCORDER_RE = /\.(mts|m2ts)$/i;
const KINDS = 'MP4, MOV, M4V, MTS';

/** What is on its way into the library, by the path that it will have: the title, and the place among those that came along. */
const coming = new Map<string, string>();

export const videosComing = (d: VideoDirs): string[] =>
  [...coming].flatMap(([file, title]) =>
    dirname(file) === d.video ? t('mvideo.bin.coming', { title }) : [],
  );

type Take = (source: string, file: string, stop: AbortSignal) => Promise<FfResult>;

/** The picture stays as it was recorded. Its sound, AC-3 or PCM, becomes one that browsers play. */
const unpack: Take = (source, file, stop) => {
  const streams = ['-map', '0:v:0', '-map', '0:a:0?', '-c:v', 'copy', '-c:a', 'aac', '-b:a', '320k'];
  return write([...input(source), ...streams, ...FAST_START], file, { stop, onTime: () => {} });
};

/** Whether a file begins as a video does. Of one that doesn't, no second look will say more. */
async function isVideo(source: string): Promise<boolean> {
  const facts = await stat(source).catch(() => undefined);
  if (!facts?.isFile() || facts.size > IMPORT_MAX_BYTES) return false;
  const head = firstBytes(source);
  // A camcorder's packets begin with this byte, mostly behind four of their time.
  return CAMCORDER_RE.test(source) ? head[0] === 0x47 || head[4] === 0x47 : !!sniffVideo(head);
}

/** How a video comes into the library; nothing for one of which too little is there. */
async function wayOf(source: string): Promise<Take | undefined> {
  if (CAMCORDER_RE.test(source)) return unpack;
  // A phone that went off while it recorded leaves a file that tells nothing of what is in it.
  // What is there of one that was cut off later comes in alone: a film would stand still in place of the rest.
  if (isCutOff(source)) return (await probe(source)) ? unpack : undefined;
  const isWhole = mp4Seconds(source) > 0 || !has() || !!(await probe(source));
  return isWhole ? copyWhole : undefined;
}

/** For a video that is in the library already. */
const leave: Take = async () => ({ ok: true });

export function createImport(desk: Desk, films: CutOffFilms, ending: AbortSignal) {
  /** With what the person stops each by. */
  const underWay = new Map<OrderedFilm, AbortController>();

  /** Whoever misses their videos after a crash may choose them again while they are copied on. */
  const comingAnyway = ({ dir }: OrderedFilm): readonly string[] =>
    [...underWay.keys()]
      .filter((other) => other.dir === dir)
      .flatMap(({ sources = [], copied = [] }) => [...sources, ...copied]);

  const takeIn = (order: OrderedFilm, d: VideoDirs): Promise<Imported> => {
    const twice = comingAnyway(order);
    const stopping = new AbortController();
    underWay.set(order, stopping);
    const stop = AbortSignal.any([ending, stopping.signal]);
    return copyAll(order, d, twice, stop).finally(() => underWay.delete(order));
  };

  const copyAll = (
    order: OrderedFilm,
    d: VideoDirs,
    twice: readonly string[],
    stop: AbortSignal,
  ): Promise<Imported> =>
    films.noted(order, async (note) => {
      const { sources = [], title, joins, copying } = order;
      const last = copying ? join(d.video, basename(copying.name)) : '';
      const arrived = [...(order.arrived ?? [])];
      const files: string[] = [];
      const taken: string[] = [];
      const refused: string[] = [];
      let failed = '';
      const left = () => sources.filter((source) => !taken.includes(source) && !refused.includes(source));
      const noteRest = (now?: OrderedFilm['copying']) =>
        note({
          ...order,
          arrived,
          copying: now,
          sources: left(),
          copied: [...(order.copied ?? []), ...taken],
        });
      const all = sources.slice(0, IMPORT_MAX);
      const here = new Map([...readEntries(d)].map(([name, { origin }]) => [origin, join(d.video, name)]));
      const come = (source: string, file: string) => {
        files.push(file);
        taken.push(source);
        arrived.push(basename(file));
        noteRest();
      };
      for (const [index, source] of all.entries()) {
        if (stop.aborted) break;
        if (twice.includes(source)) {
          refused.push(source);
          failed = t('main.mvideo.underWay');
          continue;
        }
        // The workspace may have ended right after this one was copied.
        const hasArrived = source === copying?.source && isThere(last);
        const isFit = hasArrived || (await isVideo(source));
        const origin = `${basename(source)} ${contentMark(source)}`;
        const known = here.get(origin);
        // The person looked through the same memory card before.
        if (isFit && known && isThere(known)) {
          come(source, known);
          continue;
        }
        const take = hasArrived ? leave : isFit && (await wayOf(source));
        const file = hasArrived ? last : take && newName(d);
        if (!isFit) refused.push(source);
        if (!take || !file) {
          if (isFolder(source)) failed = t('main.mvideo.folder');
          if (!isThere(source)) failed = t('main.mvideo.gone');
          continue;
        }
        const name = str((sources.length === 1 && title) || titleOfAttached(stemOf(source)), 80);
        coming.set(file, all.length > 1 ? `${index + 1}/${all.length} · ${name}` : name);
        noteRest({ source, name: basename(file) });
        const copied = await take(source, file, stop).finally(() => coming.delete(file));
        if (!copied.ok && stop.aborted) break;
        if (!copied.ok) {
          // The person hears of it at once. At the next start it would come in beside what they have chosen again.
          if (copied.unwritten) refused.push(source);
          failed = copied.missing ? t('main.mvideo.noFfmpeg') : ffWords(copied);
          continue;
        }
        enter(d, file, { kind: 'import', title: name, origin });
        here.set(origin, file);
        come(source, file);
      }
      if (ending.aborted) return NO;
      if (refused.length > 0) noteRest();
      // All at once: an undo meanwhile is to take back what the person did, not a clip that came.
      if (joins) {
        note({ ...order, arrived: [], sources: left() });
        setMeta(d, Object.fromEntries(arrived.map((name) => [name, { joins }])));
      }
      if (stop.aborted) return { ok: true, files };
      const away = all.filter((source) => !taken.includes(source));
      const why = failed || ofOtherKind(away, isRecorded, t('main.mvideo.otherKind', { kinds: KINDS }));
      if (files.length === 0 && !order.arrived?.length)
        return noneTaken(sources, KINDS, why, 'main.mvideo.badFile');
      return {
        ok: true,
        files,
        ...notTaken(sources, taken, KINDS, why, taken.filter(isCutOff)),
      };
    });

  return {
    choose: async (): Promise<string[]> =>
      (await desk.chooseFiles({ name: t('main.mvideo.filmFiles'), extensions: [...RECORDED, ...PHOTOS] })) ??
      [],
    /** `joins` is the chat at whose film's end they are to stand. */
    take(d: VideoDirs, paths: unknown, shownName: unknown, joins: string): Promise<Imported> {
      const sources = listOf(paths).map(textOf).filter(isAbsolute);
      return takeIn({ dir: d.video, title: stemOf(textOf(shownName).trim()), sources, joins }, d);
    },
    /** Copies on what an end of the workspace cut off. */
    async takeRest(d: VideoDirs): Promise<Imported> {
      const [rest] = films.list(d.video);
      const order = rest && films.take(d.video, rest.id);
      return order ? takeIn(order, d) : NO;
    },
    /** The person wants no more of what is being copied into this library. What has come stays. */
    stop(library: string): boolean {
      const those = [...underWay].filter(([{ dir }]) => dir === library);
      for (const [, stopping] of those) stopping.abort();
      return those.length > 0;
    },
  };
}
