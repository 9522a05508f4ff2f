// Repairs. The main process makes a processed copy of the whole file, and the clip then uses that.
import type { Repaired } from '../../../shared/channels/video.ts';
import { cutSwapFile } from '../../../shared/montage/ai-results.ts';
import { cutStep } from '../../../shared/montage/history.ts';
import { cutFind } from '../../../shared/montage/lanes.ts';
import { fileNamed } from '../../../shared/montage/layout.ts';
import { type AudioPiece, isCaption, type Selection, type Stretch } from '../../../shared/montage/record.ts';
import { FIX_MODES, type FixMode } from '../../../shared/video/video-library.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { settle, vtlSilenceBtn } from '../../timeline/index.ts';
import { newEdit, videoShowSource } from '../source-clip.ts';
import { openHost, type VideoHost } from '../video-state.ts';
import { binActs, binButton, binSec, refuseLocked, say } from './rows.ts';

declare module '../video-state.ts' {
  interface VideoState {
    /** The item's id and the mode of the one fix that runs. */
    fixing?: string;
  }
}

/** Edits made meanwhile stay: the item is looked up again, and left alone when it has another file by now. */
async function vtlFix(
  asked: VideoHost,
  sel: Selection,
  { id, name }: Stretch,
  mode: FixMode,
  isSoundFile: boolean,
) {
  const { film } = asked;
  if (film.fixing || refuseLocked(asked, sel.track)) return;
  film.fixing = id + mode;
  asked.videoPaintSide();
  const call = isSoundFile
    ? sundrel().videoCleanSound(film.studio, name)
    : sundrel().videoFix(film.studio, name, mode);
  const copy = await call.catch((): Repaired => ({ ok: false }));
  film.fixing = '';
  const host = openHost(asked);
  if (!host) return;
  host.videoPaintSide();
  if (!copy.ok) return say(host, copy.busy ? t('mvideo.fix.busy') : copy.error || t('mvideo.fix.fail'));
  await host.videoReload();
  const item = cutFind(host.film, sel);
  if (!host.live() || !item || isCaption(item) || item.name !== name) return;
  const swap = () => cutSwapFile(host.film.cut, item, copy.name);
  if (copy.name === name || settle(host, cutStep(host.film, swap), true))
    say(host, t(`mvideo.fix.done.${mode}`));
}

function fixButton(
  host: VideoHost,
  sel: Selection,
  item: Stretch,
  mode: FixMode,
  hint: string,
  isSoundFile = false,
) {
  const { fixing } = host.film;
  const isBusy = fixing === item.id + mode;
  const made = binButton(
    `mvideo.fix.${isBusy ? 'busy' : mode}`,
    () => vtlFix(host, sel, item, mode, isSoundFile),
    hint,
  );
  return Object.assign(made, { disabled: !!fixing && !isBusy, ariaBusy: String(isBusy) });
}

export const vtlCleanBtn = (host: VideoHost, sel: Selection, piece: AudioPiece): HTMLElement =>
  fixButton(host, sel, piece, 'voice', 'mvideo.fix.soundHint', piece.src === 'sound');

function binNobg(host: VideoHost, sel: Selection, { name }: Stretch): void {
  const video = fileNamed(host.film.items, name);
  if (video && !refuseLocked(host, sel.track)) videoShowSource(host, video, newEdit('nobg', sel));
}

export const binFixActs = (host: VideoHost, sel: Selection, clip: Stretch): HTMLElement[] => [
  binSec('mvideo.fix.sec'),
  binActs(
    ...FIX_MODES.map((mode) => fixButton(host, sel, clip, mode, `mvideo.fix.${mode}Hint`)),
    sel.track === 'v' ? vtlSilenceBtn(host, sel) : '',
    binButton('mvideo.fix.nobg', () => binNobg(host, sel, clip), 'mvideo.actHint.nobg'),
  ),
];
