// A sound effect on the left of the board, within the limits of the chosen model.
import type { SfxCatalogModel } from '../../../shared/media/sound.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import type { ModelChoice } from '../../media-kit/model-drawer.ts';
import { mediaMoney } from '../../media-kit/money.ts';
import { soundTime } from '../../media-kit/sound-wav.ts';
import { soundLine, soundSeg } from '../../media-kit/widgets.ts';
import { lengthLabel } from '../captions.ts';
import { SOUND_SFX_IDEAS, SOUND_SFX_LENGTHS } from '../catalogues.ts';
import { sfxPrice } from '../estimates.ts';
import { withIdea } from '../lyrics.ts';
import type { SoundHost, SoundState } from '../sound-state.ts';
import {
  areaOf,
  type Block,
  block,
  chip,
  type GoFace,
  lineOf,
  pickOf,
  row,
  setter,
  soundTitleRow,
  ticksOf,
} from './fields.ts';

/**
 * Stands in while there is no catalogue or it lists no effects: lengths up to 30 seconds, no extra
 * controls and a price of 0.
 */
const NO_MODEL = { max: 30, loop: false, exclude: false, perSec: 0 };

/**
 * A stored id that the catalogue lacks falls back to the first model. The form keeps the stored
 * id.
 */
const soundSfxModel = ({ voiceCat, sfx }: SoundState) =>
  voiceCat?.sfx.find(({ id }) => id === sfx.model) ?? voiceCat?.sfx[0] ?? NO_MODEL;

export const soundSfxModels = ({ sound }: SoundHost): ModelChoice<SfxCatalogModel> => ({
  items: sound.voiceCat?.sfx ?? [],
  on: sound.sfx.model,
  head: t('msound.modelForSfx'),
  price: ({ perSec }) => t('msound.perSec', { price: mediaMoney(perSec) }),
  pick(model) {
    sound.sfx.model = model;
    // A length over the new model's limit is cut to it: 20 seconds become 10 when `max` is 10.
    // `soundSfxMore` then moves it to a length on offer.
    sound.sfx.duration = Math.min(sound.sfx.duration, soundSfxModel(sound).max);
  },
});

/**
 * A missing key is named before a missing description. `lacks` is false when neither is missing.
 */
export const soundSfxGo = ({ sound }: SoundHost): GoFace => ({
  label: t('msound.makeSfx', {
    price: mediaMoney(sfxPrice(soundSfxModel(sound).perSec, sound.sfx.duration)),
  }),
  hasModel: sound.voiceCat !== null,
  lacks: sound.key ? !sound.sfx.prompt.trim() && 'msound.needSound' : 'mstudio.start.noKey',
});

/**
 * Typing repaints only the go button, so the field keeps its caret. The ideas reach the form the
 * same way, through the input event that `chip` sends.
 */
function soundSfxText(host: SoundHost): HTMLElement {
  const area = areaOf(host, host.sound.sfx, 'prompt', 3, 'msound.soundPh', host.paintGo);
  const ideas = SOUND_SFX_IDEAS.map((idea) => chip(t(`msound.idea.${idea}`), area, withIdea));
  return el('div', '', area, el('div', 'pane-acts snd-chips', ...ideas));
}

/**
 * Building this card may change the stored duration, because the picker has to show one of its
 * offers. When no offer fits under `max`, the duration becomes `max` itself.
 */
function soundSfxMore(host: SoundHost): HTMLElement {
  const { sfx } = host.sound;
  const { max, loop, exclude } = soundSfxModel(host.sound);
  const lengths = SOUND_SFX_LENGTHS.filter((seconds) => seconds <= max);
  // With 4 and 8 on offer and 6 stored, both distances are 2; the sort is stable, so the one that
  // comes first in the list wins.
  const distance = (seconds: number) => Math.abs(seconds - sfx.duration);
  // The nearest that is offered; of two equally near, the shorter.
  sfx.duration = lengths.toSorted((one, other) => distance(one) - distance(other))[0] ?? max;
  const onOrOff = (isOn: boolean) => t(isOn ? 'msound.on' : 'msound.off');
  // Controls that the model lacks are left out, but their values stay in the form and show again
  // with a model that has them.
  return el(
    'div',
    '',
    soundLine(
      t('msound.length'),
      pickOf(host, sfx, 'duration', lengths, lengthLabel),
      t('msound.sfxLenHint', { n: soundTime(max) }),
    ),
    loop
      ? row('loop', soundSeg([false, true], sfx.loop, onOrOff, setter(host, sfx, 'loop')), 'loopHint')
      : '',
    loop ? row('precision', ticksOf(host, sfx, 'influence'), 'precisionHint') : '',
    exclude ? row('exclude', lineOf(host, sfx, 'exclude', 'msound.excludeSfxPh'), 'excludeSfxHint') : '',
  );
}

export const soundSfxBlocks = (host: SoundHost): Block[] => [
  block(host, 'sound', soundSfxText(host), 'msound.fromChat'),
  block(host, 'sfxMore', soundSfxMore(host)),
  soundTitleRow(host, host.sound.sfx),
];
