// Finds the pauses in a clip's or a piece's sound, and takes them out of the film.
import { closesUpAlone, cutPauses } from '../../shared/montage/extract.ts';
import { LOCKED } from '../../shared/montage/history.ts';
import { cutFind, cutLocked } from '../../shared/montage/lanes.ts';
import { cutAudioLen, cutTo } from '../../shared/montage/layout.ts';
import { isAudio, isClip, type Selection } from '../../shared/montage/record.ts';
import { cutSelect } from '../../shared/montage/selection.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus } from '../base/toast.ts';
import { planButtonEl } from '../plan/plan-elements.ts';
import type { TimelineHost, TimelineState } from './host.ts';
import { decimals } from './names.ts';
import { say, settle } from './view.ts';

/** The stretch of a file that an item plays; nothing unless it plays forwards at one speed. */
function stretchOf(film: TimelineState, sel: Selection) {
  // The result serves twice: as the arguments of the search, and joined to a string to see whether
  // the item still plays the same stretch afterwards.
  const item = cutFind(film, sel);
  if (item && isAudio(item))
    return [item.src, item.name, item.from, item.from + cutAudioLen(film, item)] as const;
  // A pause is found in seconds of the file. With a speed ramp or reversed play these don't map
  // onto the film by one factor, and a picture has no sound to search.
  if (!item || !isClip(item) || item.image || item.ramp || item.fx.rev) return undefined;
  return ['video', item.name, item.from, cutTo(film, item)] as const;
}

export async function vtlSilenceCut(host: TimelineHost, sel: Selection): Promise<void> {
  const { film } = host;
  // One search at a time for the whole film: a second call returns silently, also for another
  // item.
  if (!cutFind(film, sel) || film.silBusy) return;
  if (cutLocked(film.cut, sel.track)) return say(host, LOCKED);
  const searched = stretchOf(film, sel);
  if (!searched) return say(host, 'mvideo.sil.noRamp');
  const [where, name, from, to] = searched;
  // Set before the first `await`, so that a second press during the search already meets the guard
  // above.
  film.silBusy = sel.id;
  host.videoPaintSide();
  const answer = await sundrel()
    .videoSilences(film.studio, where, name, from, to)
    .catch(() => null);
  // Cleared before the check for a closed section, and also after a failed call, which `catch` has
  // turned into null. Otherwise the film would stay busy and its buttons disabled.
  film.silBusy = '';
  if (!host.live()) return;
  host.videoPaintSide();
  if (!answer?.ok) return flashStatus(answer?.error || t('mvideo.sil.fail'), host.studio.sheet);
  // The item may have moved meanwhile, and is then cut where it lies now. Trimmed, it has other pauses.
  if (stretchOf(film, sel)?.join() !== searched.join()) return say(host, 'mvideo.sil.changed');
  // Some quiet stays around a cut: of a pause from 2 to 4 the test sees 1.7 s go, not 2.
  const { count, seconds } = cutPauses(film, sel, answer.list);
  if (seconds > 0) cutSelect(film);
  else if (!film.refusal) return say(host, 'mvideo.sil.none');
  if (settle(host, seconds > 0)) say(host, 'mvideo.sil.done', { n: count, s: decimals(seconds) });
}

export function vtlSilenceBtn(host: TimelineHost, sel: Selection): HTMLButtonElement {
  const { silBusy, ffmpeg } = host.film;
  const hint = closesUpAlone(cutFind(host.film, sel)) ? 'mvideo.sil.soundHint' : 'mvideo.sil.hint';
  // Busy marks this item's button alone, while `disabled` below holds for every item as long as
  // one is searched.
  const busy = silBusy === sel.id;
  const text = t(busy ? 'mvideo.sil.busy' : 'mvideo.sil.btn');
  const made = planButtonEl('btn small', text, t(hint), () => void vtlSilenceCut(host, sel));
  return Object.assign(made, { disabled: !!silBusy || !ffmpeg, ariaBusy: String(busy) });
}
