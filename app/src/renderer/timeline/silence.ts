// Finds the pauses in a clip's or a piece's sound, and takes them out of the film.
import { cutPauses } from '../../shared/montage/extract.ts';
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
function stretchOf(V: TimelineState, sel: Selection) {
  const item = cutFind(V, sel);
  if (item && isAudio(item))
    return [item.src, item.name, item.from, item.from + cutAudioLen(V, item)] as const;
  if (!item || !isClip(item) || item.image || item.ramp || item.fx.rev) return undefined;
  return ['video', item.name, item.from, cutTo(V, item)] as const;
}

export async function vtlSilenceCut(host: TimelineHost, sel: Selection): Promise<void> {
  const { V } = host;
  if (!cutFind(V, sel) || V.silBusy) return;
  if (cutLocked(V.cut, sel.track)) return say(host, LOCKED);
  const searched = stretchOf(V, sel);
  if (!searched) return say(host, 'mvideo.sil.noRamp');
  const [where, name, from, to] = searched;
  V.silBusy = sel.id;
  host.videoPaintSide();
  const answer = await sundrel()
    .videoSilences(V.studio, where, name, from, to)
    .catch(() => null);
  V.silBusy = '';
  if (!host.live()) return;
  host.videoPaintSide();
  if (!answer?.ok) return flashStatus(answer?.error || t('mvideo.sil.fail'), host.S.sheet);
  // The item may have moved meanwhile, and is then cut where it lies now. Trimmed, it has other pauses.
  if (stretchOf(V, sel)?.join() !== searched.join()) return say(host, 'mvideo.sil.changed');
  const { count, seconds } = cutPauses(V, sel, answer.list);
  if (seconds > 0) cutSelect(V);
  else if (!V.refusal) return say(host, 'mvideo.sil.none');
  if (settle(host, seconds > 0)) say(host, 'mvideo.sil.done', { n: count, s: decimals(seconds) });
}

export function vtlSilenceBtn(host: TimelineHost, sel: Selection): HTMLButtonElement {
  const { silBusy, ffmpeg } = host.V;
  const busy = silBusy === sel.id;
  const text = t(busy ? 'mvideo.sil.busy' : 'mvideo.sil.btn');
  const made = planButtonEl('btn small', text, t('mvideo.sil.hint'), () => void vtlSilenceCut(host, sel));
  return Object.assign(made, { disabled: !!silBusy || !ffmpeg, ariaBusy: String(busy) });
}
