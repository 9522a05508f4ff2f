// The Create tab: a clip from words, from a photo as its first frame, or a singing portrait.
import type { PhotoFile } from '../../../shared/montage/record.ts';
import type { VideoCatalogModel } from '../../../shared/video/video-jobs.ts';
import { button, named } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { focusKey } from '../../media-kit/keep-focus.ts';
import { mediaMoney } from '../../media-kit/money.ts';
import { type PanelUi, soundCard, soundModelBtn, soundSeg } from '../../media-kit/widgets.ts';
import { projectBaseName } from '../../state/projects.ts';
import { photoPicture } from '../bin/pictures.ts';
import { binActs, binButton, binHint } from '../properties/rows.ts';
import { imported } from '../runs/import.ts';
import type { VideoHost } from '../video-state.ts';
import { setDraft } from './draft.ts';
import { videoPromptBody } from './prompt-block.ts';
import { videoMoreBody } from './settings-block.ts';
import { talkBody } from './talk-block.ts';

/**
 * Assembles the create form as a list of blocks, picked by `draft.from`. The draft on the film is
 * the state that the blocks share: a control writes its field through `setDraft`, which fits the
 * draft, saves it and repaints the panel, so the form is built anew from the draft instead of
 * being patched.
 */
const VIDEO_PHOTOS_MAX = 24;
const SOURCES = ['text', 'photo', 'talk'] as const;

/**
 * Takes the minimum of the price table: with no flat price and `res` values of 0.1 and 0.2, the
 * label says 0.1 per second.
 */
const lowestPrice = ({ flat, res }: VideoCatalogModel): string =>
  t(flat ? 'mvideo.perClip' : 'mvideo.perSec', {
    price: mediaMoney(Math.min(...Object.values(flat?.t2v ?? res))),
  });

function modelButton(host: VideoHost, ui: PanelUi): HTMLElement {
  const { cat, draft } = host.film;
  // When starting from words, models without `t2v` are left out. Before the catalogue is there,
  // the list is empty.
  const choice = {
    items: (cat?.models ?? []).filter(({ t2v }) => t2v || draft.from !== 'text'),
    on: draft.model,
    head: t('mvideo.modelFor'),
    price: lowestPrice,
    // Writes the model and nothing else. Fitting, saving and repainting belong to `setDraft`,
    // which `ui.repaint` calls.
    pick: (model: string) => void Object.assign(host.film.draft, { model }),
  };
  return focusKey(soundModelBtn(host.studio, choice, ui), 'model');
}

/**
 * Of several imported photos the last becomes the frame. When nothing was imported, `at(-1)` is
 * undefined and the draft stays as it was.
 */
async function videoAddPhoto(host: VideoHost): Promise<void> {
  const file = (await imported(host, sundrel().mediaImport(host.film.studio))).at(-1);
  if (file) setDraft(host, { image: projectBaseName(file) });
}

function frameTile(host: VideoHost, photo: PhotoFile): HTMLElement {
  const isOn = host.film.draft.image === photo.name;
  // A press on the chosen photo clears the choice, so the tile works as a toggle.
  const tile = button(
    'thumb',
    () => setDraft(host, { image: isOn ? '' : photo.name }),
    photoPicture(host, photo),
  );
  tile.ariaPressed = String(isOn);
  return focusKey(named(tile, photo.meta?.title || photo.meta?.prompt || photo.name), photo.path);
}

function videoFrameBody(host: VideoHost): HTMLElement {
  // Takes the end of the list, and the reversal below puts the last photo first: of 30 photos,
  // indexes 29 down to 6 are shown.
  const tiles = host.film.photos.slice(-VIDEO_PHOTOS_MAX).map((photo) => frameTile(host, photo));
  return el(
    'div',
    '',
    tiles.length ? el('div', 'thumbs vid-frames', ...tiles.reverse()) : binHint(t('mvideo.noPhotos')),
    binActs(binButton('mvideo.addPhoto', () => videoAddPhoto(host), 'mvideo.addPhotoHint')),
  );
}

/**
 * From words the blocks are prompt and settings; from a photo the frame comes before them; a talk
 * has frame, talk and prompt, with neither model button nor settings.
 */
export function videoCreateForm(host: VideoHost): (Node | string)[] {
  const { from } = host.film.draft;
  const ui: PanelUi = {
    open: host.film.open,
    block: 'mvideo.block.',
    hint: 'mvideo.m.',
    // Without fields `setDraft` changes no value of its own, but still fits, saves and repaints.
    repaint: () => setDraft(host),
  };
  const block = (key: string, body: Node, note = '') => soundCard(host.studio, key, body, note, ui);
  const source = soundSeg(
    SOURCES,
    from,
    (name) => t(`mvideo.from.${name}`),
    (name) => setDraft(host, { from: name }),
  );
  return [
    el('div', 'vid-from', source, from === 'talk' ? '' : modelButton(host, ui)),
    from === 'text' ? '' : block('frame', videoFrameBody(host)),
    from === 'talk' ? block('talk', talkBody(host)) : '',
    block('prompt', videoPromptBody(host), t('msound.fromChat')),
    from === 'talk' ? '' : block('more', videoMoreBody(host)),
  ];
}
