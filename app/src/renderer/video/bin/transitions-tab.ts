// The Transitions tab acts on the selected joint of V1, or else on all of them.
import { CUT_TRANS, CUT_TRANS_DURS } from '../../../shared/montage/limits.ts';
import type { Clip } from '../../../shared/montage/record.ts';
import { cutSelect } from '../../../shared/montage/selection.ts';
import { cutJoin } from '../../../shared/montage/transitions.ts';
import { oneOf } from '../../../shared/video/numbers.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { soundPick } from '../../media-kit/widgets.ts';
import { videoPaintTimeline } from '../../timeline/index.ts';
import { binActs, binButton, binHint, binLine, binSec, changeOf, seconds } from '../properties/rows.ts';
import type { VideoHost } from '../video-state.ts';
import { choiceCard } from './choice-card.ts';

/**
 * Builds the panel rows for the transitions between neighbouring clips. A transition is stored in
 * the `tr` of the earlier clip of a pair, so a joint here is a clip whose next one has gap 0. With
 * gaps 0, 0, 2, 0 the joints are the first and third clips, and the last has no follower. The
 * cards and the length picker both write through `set`, to the chosen joint or to every joint.
 */
export function binTrans(host: VideoHost): Node[] {
  const { studio, film } = host;
  const { clips } = film.cut;
  // Over a gap no transition plays.
  const joints = clips.filter((_, at) => clips[at + 1]?.gap === 0);
  if (joints.length === 0) return [binHint(t('mvideo.tr.need'))];
  // A selected id that is no joint, say because a gap follows it now, counts as no selection.
  const chosen = film.sel?.track === 'tr' ? joints.find(({ id }) => id === film.sel?.id) : undefined;
  const targets = chosen ? [chosen] : joints;
  const set = (clips: readonly Clip[], fields: Partial<Clip['tr']>) =>
    changeOf(host)(() => cutJoin(film, clips, fields));
  const toAll = () => {
    set(joints, { ...chosen?.tr });
    cutSelect(film);
    host.videoPaintPanel();
    videoPaintTimeline(host);
  };
  const types = CUT_TRANS.map((type) => {
    // Joints of mixed types light no card, since all targets have to agree.
    const isOn = targets.every(({ tr }) => tr.type === type);
    return choiceCard(`tr-${type}`, [t(`mvideo.tr.${type || 'none'}`)], isOn, () => set(targets, { type }));
  });
  // With several targets the picker reads the length of the first one only, though a pick is
  // written to all.
  const dur = oneOf(CUT_TRANS_DURS, targets[0]?.tr.dur, 0.5);
  return [
    chosen
      ? binSec('mvideo.tr.one', { n: clips.indexOf(chosen) + 1 })
      : binSec('mvideo.tr.all', { n: joints.length }),
    el('div', 'bin-cards is-pairs', ...types),
    binLine(
      'mvideo.tr.dur',
      soundPick(studio, CUT_TRANS_DURS, dur, seconds, (dur) => set(targets, { dur })),
    ),
    chosen ? binActs(binButton('mvideo.tr.toAll', toAll)) : binHint(t('mvideo.tr.pick')),
  ];
}
