// Speech on the left of the board. Every list follows the chosen model.
import type { Gender, SpeechCatalogModel } from '../../../shared/media/sound.ts';
import { el } from '../../base/el.ts';
import { t, uiLang, uiNumberLocale } from '../../base/i18n.ts';
import type { ModelChoice } from '../../media-kit/model-drawer.ts';
import { mediaMoney } from '../../media-kit/money.ts';
import { soundSeg } from '../../media-kit/widgets.ts';
import { SOUND_PITCHES, SOUND_SPEEDS } from '../catalogues.ts';
import { speechPrice } from '../estimates.ts';
import { type SoundHost, type SoundState, soundChanged } from '../sound-state.ts';
import {
  areaOf,
  type Block,
  block,
  type GoFace,
  pickOf,
  soundField,
  soundTitleRow,
  wordsOf,
} from './fields.ts';
import { soundOwnBlock } from './own-voice.ts';

/**
 * A stored id that the catalogue doesn't have falls back to the first model. The result is
 * undefined while there is no catalogue or its list is empty.
 */
const soundSpeechModel = ({ voiceCat, speech }: SoundState): SpeechCatalogModel | undefined =>
  voiceCat?.speech.find(({ id }) => id === speech.model) ?? voiceCat?.speech[0];

export const soundSpeechModels = ({
  sound: { voiceCat, speech },
}: SoundHost): ModelChoice<SpeechCatalogModel> => ({
  items: voiceCat?.speech ?? [],
  on: speech.model,
  head: t('msound.modelForSpeech'),
  price: ({ perK }) => t('msound.perK', { price: mediaMoney(perK) }),
  // Own voice is switched off as well, since it would otherwise go on deciding the price and the
  // fields in place of the picked model.
  pick: (model) => Object.assign(speech, { model, own: false }),
});

/**
 * What is lacking is named one thing at a time: the key first, then the text, then the file of the
 * own voice. The price follows the own voice if that is chosen, else the model in use.
 */
export function soundSpeechGo({ sound }: SoundHost): GoFace {
  const { speech, voiceCat, ownVoice, key } = sound;
  const price = speechPrice(speech.own ? voiceCat?.own : soundSpeechModel(sound), speech.text);
  // Text of spaces alone counts as none. With text and an ordinary voice the result is false,
  // which means that nothing is lacking.
  const missing = speech.text.trim() ? speech.own && !ownVoice?.file && 'msound.ownNeed' : 'msound.needText';
  return {
    label: t('msound.speak', { price: mediaMoney(price) }),
    hasModel: voiceCat !== null,
    lacks: key ? missing : 'mstudio.start.noKey',
  };
}

function soundSpeechWho(host: SoundHost): HTMLElement {
  const { speech } = host.sound;
  const pick = (who: Gender | 'own') => {
    // Three choices are kept in two fields. Choosing own leaves the gender as it was, while
    // choosing a gender always ends own voice.
    Object.assign(speech, who === 'own' ? { own: true } : { own: false, gender: who });
    soundChanged(host);
  };
  const choices = soundSeg(
    ['male', 'female', 'own'] as const,
    speech.own ? 'own' : speech.gender,
    wordsOf('g'),
    pick,
  );
  return el('div', 'snd-grid', soundField('who', choices, '', true));
}

/**
 * Steps of 2, 0 and -2 read as +2, 0 and −2, the last with a real minus sign instead of a hyphen.
 */
const pitchLabel = (steps: number): string => (steps > 0 ? `+${steps}` : String(steps).replace('-', '−'));

/**
 * Own voice overrides the model's kind, and without a catalogue the minimax set is shown. Building
 * the fields may also change host.sound.speech, because offered corrects stored values on the way.
 */
function soundSpeechFields(host: SoundHost): Block[] {
  const { speech, voiceCat: cat } = host.sound;
  const kind = speech.own ? 'own' : (soundSpeechModel(host.sound)?.kind ?? 'minimax');
  const speedLabel = (speed: number) => t('msound.speedX', { x: speed.toLocaleString(uiNumberLocale()) });
  const speed = soundField('speed', pickOf(host, speech, 'speed', SOUND_SPEEDS, speedLabel), 'speedHint');
  const anyLanguage = soundField('speechLang', el('span', 'snd-plain', t('msound.langAny')), 'langAnyHint');
  /** A value that this model doesn't offer becomes the first that it does. */
  const offered = (
    field: 'voice' | 'emotion' | 'stability' | 'age' | 'tone' | 'accent',
    keys: readonly string[] = [],
    label = wordsOf(field),
  ) => {
    // The correction comes before pickOf so that the list and the stored value agree. With keys a
    // and b, a stored c becomes a. An empty list, as before the catalogue has come, leaves the
    // stored value alone.
    if (!keys.includes(speech[field])) speech[field] = keys[0] ?? speech[field];
    return pickOf(host, speech, field, keys, label);
  };
  const voice = (
    all: readonly { id: string; gender: Gender }[] = [],
    label: (id: string) => string,
  ): Block => {
    // An empty array vanishes in flatMap, so this filters by gender and takes the ids in one pass.
    // The result is a new array, and sorting it below doesn't reorder the catalogue.
    const ids = all.flatMap(({ id, gender }) => (gender === speech.gender ? id : []));
    // Who works in English mostly wants English spoken.
    const isRussian = (id: string) => Number(id.startsWith('Russian_'));
    // Ids that start with Russian_ count 1 and the others 0, so they move to the end, and the
    // stable sort keeps the order within each group. It must precede offered, which takes the
    // first id when the stored voice isn't in the list.
    if (uiLang() === 'en') ids.sort((one, other) => isRussian(one) - isRussian(other));
    // With no voice of this gender the field is left out and the stored voice stays untouched.
    return ids.length > 0 ? soundField('modelVoice', offered('voice', ids, label)) : '';
  };
  // Every family writes to the same emotion field, so a change of model can reset it to the first
  // key of the new list.
  const delivery = (keys: readonly string[] | undefined, family: string) =>
    soundField('delivery', offered('emotion', keys, wordsOf(family)));

  // Only the branch that is returned calls offered, so values that belong to other kinds survive
  // until their own fields are built again.
  if (kind === 'own') return [anyLanguage, speed];
  if (kind === 'eleven')
    return [
      voice(cat?.eleven, String),
      anyLanguage,
      delivery(cat?.tags, 'tag'),
      soundField('stability', offered('stability', cat?.stability, wordsOf('stab')), 'stabilityHint'),
    ];
  if (kind === 'omni')
    return [
      anyLanguage,
      delivery(cat?.omni.delivery, 'emo'),
      speed,
      soundField('age', offered('age', cat?.omni.ages)),
      soundField('tone', offered('tone', cat?.omni.tones)),
      soundField('accent', offered('accent', cat?.omni.accents)),
    ];
  // Any kind not named above ends here too. The lang list goes straight to pickOf, without the
  // correction that offered makes.
  return [
    voice(cat?.voices, wordsOf('vn')),
    soundField(
      'speechLang',
      pickOf(host, speech, 'lang', cat?.langs ?? [], wordsOf('lang'), 'msound.langText'),
      'langMinimaxHint',
    ),
    delivery(cat?.emotions, 'emo'),
    speed,
    soundField('pitch', pickOf(host, speech, 'pitch', SOUND_PITCHES, pitchLabel), 'pitchHint'),
  ];
}

/**
 * Typing updates only the counter and the go buttons, since a full repaint would replace the area
 * under the cursor. The count is in UTF-16 units, so an emoji counts as two or more.
 */
function soundSpeechText(host: SoundHost): HTMLElement {
  const { speech } = host.sound;
  const counted = () => t('msound.chars', { n: speech.text.length });
  const counter = el('div', 'side-note snd-count', counted());
  const area = areaOf(host, speech, 'text', 7, 'msound.textPh', () => {
    counter.textContent = counted();
    host.paintGo();
  });
  return el('div', '', area, counter);
}

export const soundSpeechBlocks = (host: SoundHost): Block[] => [
  soundSpeechWho(host),
  host.sound.speech.own ? soundOwnBlock(host) : '',
  el('div', 'snd-grid', ...soundSpeechFields(host)),
  el('div', 'side-note snd-col-note', t('msound.listsFromModel')),
  block(host, 'text', soundSpeechText(host), 'msound.fromChat'),
  soundTitleRow(host, host.sound.speech),
];
