// A chat's montage on disk, with its previous save as a backup, and the snapshot of it that agents read.
// Both are only text here: the timeline knows what they hold.
import { dirname, join } from 'node:path';
import { videoBridge } from '../../../shared/channels/video.ts';
import { MEDIA_FOLDERS } from '../../../shared/media/names.ts';
import { orElse } from '../../core/attempt.ts';
import { readPlainFile } from '../../core/safe/index.ts';
import { type Registry, serve } from '../../core/serve.ts';
import { noteFilm } from '../edits/film-edit.ts';
import { writeDenyReason } from '../files/index.ts';
import { setAside } from '../files/set-aside.ts';
import { leaveOutOfGit, saveFile } from '../media/media-files.ts';
import { NO, type Studios, type VideoDirs } from './video-folders.ts';

const CUT_FILE = 'montage.json';
const CUT_BAK = 'montage.bak.json';
const TIMELINE_FILE = 'timeline.json';
const CUT_MAX = 8 * 2 ** 20;
const TIMELINE_MAX = 512 * 1024;

const pathOf = (d: VideoDirs, name: string) => join(d.cut, MEDIA_FOLDERS.timeline, name);

const stored = (path: string): string | undefined =>
  writeDenyReason(path) ? undefined : orElse(() => readPlainFile(path).toString(), undefined);

const isJson = (text: string | undefined): text is string =>
  text !== undefined && orElse(() => JSON.parse(text) !== undefined, false);

/** At every moment one of the two files holds a whole montage, and a damaged one never becomes the backup. */
function saveCut(d: VideoDirs, text: string): boolean {
  const path = pathOf(d, CUT_FILE);
  if (writeDenyReason(path)) return false;
  const before = stored(path);
  if (before === text) return true;
  if (isJson(before)) return saveFile(pathOf(d, CUT_BAK), before) && saveFile(path, text);
  return orElse(() => {
    setAside(path);
    return saveFile(path, text);
  }, false);
}

function saveSnapshot(d: VideoDirs, text: string): boolean {
  const path = pathOf(d, TIMELINE_FILE);
  noteFilm(text);
  if (stored(path) === text) return true;
  // It changes with every click. As a part of the project's versions it would keep git from leaving the branch.
  leaveOutOfGit(dirname(path), TIMELINE_FILE);
  return saveFile(path, text);
}

export function registerMontageFiles<Event>(registry: Registry<Event>, studios: Studios): void {
  const saving = (most: number, save: typeof saveCut) => (_event: Event, dir: string, text: string) => {
    const d = typeof text === 'string' && text.length <= most && studios.ensure(dir);
    return d && save(d, text) ? ({ ok: true } as const) : NO;
  };
  serve(registry, videoBridge, {
    videoSaveCut: saving(CUT_MAX, saveCut),
    videoSaveTimeline: saving(TIMELINE_MAX, saveSnapshot),
    videoLoadCut(_event, dir) {
      const d = studios.check(dir);
      if (!d) return NO;
      return {
        ok: true,
        text: [CUT_FILE, CUT_BAK].map((name) => stored(pathOf(d, name))).find(isJson) ?? '',
      };
    },
  });
}
