// The model, format, quality and number of new pictures, and the zoom.
import { type PhotoCatalogModel, QUALITIES } from '../../../shared/media/photo.ts';
import { button } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { svgIcon } from '../../base/icons.ts';
import { focusKey } from '../../media-kit/keep-focus.ts';
import {
  mediaMenu,
  mediaMenuClose,
  mediaMenuItem,
  mediaMenuSep,
  mediaPickBtn,
} from '../../media-kit/menu.ts';
import { mediaModelMenu } from '../../media-kit/model-drawer.ts';
import { mediaModelIcon } from '../../media-kit/model-marks.ts';
import { mediaMoney } from '../../media-kit/money.ts';
import { planIconBtn } from '../../plan/plan-elements.ts';
import type { StudioState } from '../../studio/studio-state.ts';
import { COUNTS, type MediaPrefs, mediaSavePrefs, mediaState } from '../media-state.ts';
import { mediaPaint } from '../media-view.ts';
import { FORMATS, mediaFormatName, mediaFormatOf, mediaModelCan, ratioFor, takesRatio } from './formats.ts';
import { type PhotoState, photoState } from './photo-state.ts';
import { mediaZoomBy, setZoom, zoomText } from './zoom.ts';

/**
 * One press on plus multiplies the scale by 1.25 and one on minus by 1 / 1.25 = 0.8, so 100% goes
 * to 125% and back to 100%, as long as no zoom limit is met.
 */
const ZOOM_STEP = 1.25;

/**
 * Every choice in the bar ends here. The change is merged into the studio's media state in place,
 * and the whole merged state goes to `mediaSavePrefs`. An empty change is allowed: it saves and
 * paints what a caller has already written into the state.
 */
export function setPrefs(studio: StudioState, change: Partial<MediaPrefs>): void {
  mediaMenuClose(studio);
  mediaSavePrefs(Object.assign(mediaState(studio), change));
  mediaPaint(studio);
}

function modelButton(
  studio: StudioState,
  items: readonly PhotoCatalogModel[],
  shown: PhotoCatalogModel,
): HTMLElement {
  const choice = {
    items,
    on: shown.id,
    head: t('mstudio.modelFor'),
    hint: mediaModelCan,
    // The lowest of the model's prices is shown: with 0.04 and 0.12 in `res` it is 0.04. `res`
    // must hold at least one price, because `Math.min` of nothing is Infinity.
    price: ({ res }: PhotoCatalogModel) =>
      t('mstudio.perImg', { price: mediaMoney(Math.min(...Object.values(res))) }),
    // Only writes the model into the state. Saving and painting are left to the `setPrefs(studio,
    // {})` that is handed to the menu below.
    pick: (model: string) => Object.assign(mediaState(studio), { model }),
  };
  const value = el('span', 'media-pick-value', mediaModelIcon(shown, true), shown.label);
  return mediaPickBtn(t('mstudio.model'), value, (anchor) =>
    mediaModelMenu(studio, anchor, choice, () => setPrefs(studio, {})),
  );
}

function zoomGroup(photo: PhotoState): HTMLElement[] {
  // The buttons give no point, so `mediaZoomBy` zooms about the middle of the canvas.
  const step = (key: string, path: string, factor: number) =>
    focusKey(
      planIconBtn('', svgIcon([path]), t(key), () => mediaZoomBy(photo, factor)),
      key,
    );
  // `mediaApplyZoom` finds the percentage by its class `photo-pct` and rewrites it without
  // painting the bar, so the class must be the same in both places. The last button passes null,
  // which drops the person's own placement for the fitted one.
  return [
    step('mstudio.zoomOut', 'M6 12h12', 1 / ZOOM_STEP),
    el('span', 'side-note photo-pct', zoomText(photo)),
    step('mstudio.zoomIn', 'M6 12h12M12 6v12', ZOOM_STEP),
    button('btn small quiet', () => setZoom(photo, null), t('mstudio.fit')),
  ];
}

export function mediaToolbar(studio: StudioState, hasPicture: boolean): HTMLElement {
  const media = mediaState(studio);
  const photo = photoState(studio);
  const models = photo.catalog?.models ?? [];
  // A saved model that is no longer in the catalog gives way to the first one, though
  // `media.model` keeps its value. Before the catalog is there `model` is undefined, and the bar
  // has no model button.
  const model = models.find(({ id }) => id === media.model) ?? models[0];
  // This must come before the menus and the label, which read the ratio from the state. It is not
  // saved here; the next `setPrefs` passes it on with the rest.
  media.ratio = ratioFor(model, media.ratio);
  const pick = (key: string, value: string, fill: (menu: HTMLElement) => void, sub?: string) =>
    focusKey(
      mediaPickBtn(t(key), value, (anchor) => mediaMenu(studio, anchor, fill), sub),
      key,
    );
  const formats = (menu: HTMLElement) => {
    const taken = FORMATS.filter(({ ratio }) => takesRatio(model, ratio));
    for (const format of taken) {
      const { ratio, size } = format;
      // The heading goes before the first format without a key, and only once: with the keys a, b,
      // none, none it stands before the third. If all have keys, `find` gives undefined and there
      // is no heading.
      if (format === taken.find(({ key }) => !key)) mediaMenuSep(menu, t('mstudio.fmt.other'));
      menu.append(
        mediaMenuItem(mediaFormatName(format), size, ratio === media.ratio, () =>
          setPrefs(studio, { ratio }),
        ),
      );
    }
  };
  // The text key is made from the quality's own name, so a new entry in `QUALITIES` needs a text
  // under `mstudio.q.` as well.
  const qualities = (menu: HTMLElement) =>
    menu.append(
      ...QUALITIES.map((quality) =>
        mediaMenuItem(quality.toUpperCase(), t(`mstudio.q.${quality}`), quality === media.quality, () =>
          setPrefs(studio, { quality }),
        ),
      ),
    );
  const counts = (menu: HTMLElement) =>
    menu.append(
      ...COUNTS.map((count) =>
        mediaMenuItem(String(count), '', count === media.count, () => setPrefs(studio, { count })),
      ),
    );
  // Looked up from the ratio as corrected above, so the button names a format that goes with the
  // shown model.
  const format = mediaFormatOf(media.ratio);
  return el(
    'div',
    'toolbar photo-tools',
    model ? focusKey(modelButton(studio, models, model), 'model') : '',
    pick('mstudio.format', mediaFormatName(format), formats, format.size && `· ${format.size}`),
    pick('mstudio.quality', media.quality.toUpperCase(), qualities),
    pick('mstudio.count', String(media.count), counts),
    hasPicture ? el('span', 'photo-zoom', ...zoomGroup(photo)) : '',
  );
}
