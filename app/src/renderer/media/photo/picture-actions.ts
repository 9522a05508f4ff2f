// The row under the canvas: what can be done with the chosen picture as a whole.
import { type PhotoItem, pictureName, type ToolKind } from '../../../shared/media/photo.ts';
import { button } from '../../base/buttons.ts';
import { el, icon } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { svgIcon } from '../../base/icons.ts';
import { answerOf } from '../../base/setting-row.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashStatus, flashUnsaved } from '../../base/toast.ts';
import { focusKey } from '../../media-kit/keep-focus.ts';
import { mediaMenu, mediaMenuClose, mediaMenuItem } from '../../media-kit/menu.ts';
import { mediaMoney } from '../../media-kit/money.ts';
import { trashedWords } from '../../media-kit/warn.ts';
import { planIconBtn } from '../../plan/plan-elements.ts';
import { STUDIO_ICON } from '../../studio/studio-icons.ts';
import type { StudioState } from '../../studio/studio-state.ts';
import { neededByFilm } from '../film-files.ts';
import { mediaShows, mediaState } from '../media-state.ts';
import { mediaPaint } from '../media-view.ts';
import { loadMediaSection } from '../section-table.ts';
import { areaPrompt } from './edit-prompts.ts';
import { FORMATS, mediaFormatName } from './formats.ts';
import { mediaRun, priceTip, reloadPhoto } from './photo-runs.ts';
import { choosePicture, mediaBusy, mediaItem, type PhotoOrder, photoState } from './photo-state.ts';

/**
 * The rows of the fix menu, in this order. Each needs nothing but the chosen picture; trying on
 * needs a second one and gets its own row.
 */
const FIXES = ['restore', 'colorize', 'enhance', 'idphoto'] as const;
const GARMENTS_SHOWN = 12;

/**
 * The job names its source by file name, not by path. The extras are spread last, so they would
 * win over kind and source.
 */
const runTool = (studio: StudioState, { name }: PhotoItem, kind: ToolKind, more: PhotoOrder = {}) =>
  void mediaRun(studio, { kind, source: name, ...more });

/**
 * Repeats the picture's order with its own settings where the caption has them, and the studio's
 * present ones elsewhere; the count is the studio's in any case. An empty model or ratio falls
 * back too, but an empty quality is kept. Of a title such as "A · B · C" only "C" is taken. The
 * face is asked for only while there are reference photos.
 */
function moreLikeThis(studio: StudioState, { meta }: PhotoItem): PhotoOrder {
  const media = mediaState(studio);
  return {
    kind: 'create',
    model: meta?.modelId || media.model,
    prompt: meta?.prompt ?? '',
    title: meta?.title?.split(' · ').at(-1) ?? '',
    ratio: meta?.ratio || media.ratio,
    quality: meta?.quality ?? media.quality,
    count: media.count,
    face: meta?.face === true && photoState(studio).refs.length > 0,
    source: meta?.source ?? '',
  };
}

/**
 * A row orders at once, with its format's ratio as the shape to expand to.
 */
function expandMenu(studio: StudioState, item: PhotoItem, anchor: HTMLElement): void {
  const rows = FORMATS.filter(({ ratio }) => ratio !== '21:9').map((format) =>
    mediaMenuItem(mediaFormatName(format), format.size, false, () =>
      runTool(studio, item, 'expand', { ratio: format.ratio }),
    ),
  );
  mediaMenu(studio, anchor, (menu) => menu.append(...rows));
}

function tryOnMenu(studio: StudioState, item: PhotoItem, anchor: HTMLElement): void {
  // The items run from oldest to newest, so the last twelve are the newest, and reversing puts the
  // latest on top. Of 30 others, those at 18 to 29 are offered, 29 first. The picture itself is
  // left out, as it can't be its own garment.
  const others = photoState(studio).items.filter(({ path }) => path !== item.path);
  const rows = others
    .slice(-GARMENTS_SHOWN)
    .reverse()
    .map((other) =>
      mediaMenuItem(pictureName(other), t('mstudio.tryonPick'), false, () =>
        runTool(studio, item, 'tryon', { garments: [other.name] }),
      ),
    );
  // This menu hangs on the same button as the fix menu it was chosen from, so that one is closed
  // first. The last function below builds the menu again on another anchor, for the picture chosen
  // by then.
  mediaMenuClose(studio);
  mediaMenu(
    studio,
    anchor,
    (menu, close) =>
      menu.append(...(rows.length ? rows : [mediaMenuItem(t('mstudio.tryonNone'), '', false, close)])),
    (next) => tryOnMenu(studio, mediaItem(photoState(studio)) ?? item, next),
  );
}

function fixMenu(studio: StudioState, item: PhotoItem, anchor: HTMLElement): void {
  const row = (kind: ToolKind, choose: () => void) => {
    // The catalog is null until a listing has come in; the rows then show without a price but
    // still work.
    const price = photoState(studio).catalog?.tools[kind];
    return mediaMenuItem(t(`mstudio.act.${kind}`), price ? mediaMoney(price) : '', false, choose);
  };
  const fixes = FIXES.map((kind) => row(kind, () => runTool(studio, item, kind)));
  mediaMenu(studio, anchor, (menu) =>
    menu.append(
      ...fixes,
      row('tryon', () => tryOnMenu(studio, item, anchor)),
    ),
  );
}

async function saveAs(studio: StudioState, { path }: PhotoItem): Promise<void> {
  const answer = await answerOf(() => sundrel().mediaSaveAs(path));
  if (answer?.ok) flashStatus(t('mstudio.saved'), studio.sheet);
  flashUnsaved(answer, t('mstudio.saveFail'), studio.sheet);
}

async function trash(studio: StudioState, { name, path }: PhotoItem): Promise<void> {
  // A picture that the film needs stays, and nothing is sent to the trash.
  if (await neededByFilm(studio, name)) return;
  const answer = await answerOf(() => sundrel().mediaTrash(studio.folder, path));
  if (answer?.ok) {
    flashStatus(trashedWords(answer, name), studio.sheet);
    const photo = photoState(studio);
    // The order matters: choosing resets emptied, so the flag is set afterwards. Without it the
    // reload would choose the newest picture, and a further press on the trash button would hit
    // that one.
    choosePicture(photo, null);
    Object.assign(photo, { emptied: true, ask: null, brush: null });
    await reloadPhoto(studio);
  } else if (answer?.error) flashStatus(answer.error, studio.sheet);
}

async function toCut(studio: StudioState, item: PhotoItem): Promise<void> {
  // Loading the section takes a while, and the person may have gone elsewhere by then; the picture
  // is handed over only if the photo section still shows.
  const video = await loadMediaSection('video');
  if (mediaShows(studio, 'photo')) video?.takePhoto?.(studio, item);
}

/**
 * Builds the row anew on each call, so what is disabled or pressed holds for the state at that
 * moment and changes only with the next paint.
 */
export function mediaActions(studio: StudioState, item: PhotoItem): HTMLElement {
  const photo = photoState(studio);
  const action = (
    name: string,
    press: (studio: StudioState, item: PhotoItem, anchor: HTMLElement) => unknown,
    isOff = false,
  ) => {
    // The button is its own menu anchor. Its handler may name it here because it runs only on a
    // press, after the assignment.
    const made: HTMLButtonElement = button(
      'btn small quiet',
      () => press(studio, item, made),
      t(`mstudio.act.${name}`),
    );
    made.disabled = isOff || mediaBusy(photo);
    return focusKey(made, name);
  };
  // The job that is priced in the tip is the same object that a press orders.
  const order = (name: string, job: PhotoOrder, isOff?: boolean) =>
    priceTip(
      studio,
      job,
      action(name, () => mediaRun(studio, job), isOff),
    );
  const tool = (kind: ToolKind): PhotoOrder => ({ kind, source: item.name });
  // What was painted isn't kept with the picture, and without it the same words ask for nothing.
  const isPainted = item.meta?.prompt?.startsWith(areaPrompt('brush', '', ''));
  // The painted case skips the quote, since its button can't order anything. Otherwise the button
  // is on only for a created picture that has a prompt.
  const more = isPainted
    ? Object.assign(
        action('more', () => {}, true),
        { title: t('mstudio.act.morePainted') },
      )
    : order('more', moreLikeThis(studio, item), item.meta?.kind !== 'create' || !item.meta.prompt);
  const [expand, fix] = [action('expand', expandMenu), action('fix', fixMenu)];
  // Both open a menu instead of ordering, which the arrow shows and the popup attribute tells
  // screen readers.
  for (const made of [expand, fix]) Object.assign(made, { ariaHasPopup: 'menu' }).append(icon('down'));
  const flip = () => {
    photo.compare = !photo.compare;
    mediaPaint(studio);
  };
  // Needs the picture that this one was made from. Choosing another picture turns comparing off
  // again.
  const compare = action('compare', flip, !item.meta?.source);
  compare.ariaPressed = String(photo.compare);
  if (!item.meta?.source) compare.title = t('mstudio.act.compareOff');
  // A cross would close the picture.
  const remove = planIconBtn(
    '',
    svgIcon(STUDIO_ICON.trash),
    t('mstudio.trash'),
    (event) => event.detail < 2 && void trash(studio, item),
  );
  // The handler above skips a click whose detail is 2 or more, the later part of a double click,
  // so that trashes once. A press by keyboard has detail 0 and passes.
  remove.disabled = mediaBusy(photo);
  return el(
    'div',
    'toolbar photo-actions',
    more,
    order('upscale', tool('upscale')),
    priceTip(studio, tool('expand'), expand),
    order('cutout', tool('cutout')),
    fix,
    compare,
    el('span', 'spacer'),
    Object.assign(action('toCut', toCut), { title: t('mstudio.act.toCutHint') }),
    planIconBtn('', svgIcon(STUDIO_ICON.download), t('common.save'), () => void saveAs(studio, item)),
    remove,
  );
}
