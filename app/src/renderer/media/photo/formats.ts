// The proportions of a picture, and what a model can do.
import { type PhotoCatalogModel, RATIOS } from '../../../shared/media/photo.ts';
import { t } from '../../base/i18n.ts';

/**
 * Only the ratio is sure to be there. One without a common name has neither `key` nor `size`.
 */
interface Format {
  readonly ratio: string;
  readonly key?: string;
  readonly size?: string;
}

const NAMED: readonly Format[] = [
  { ratio: '9:16', key: 'mstudio.fmt.story', size: '1080×1920' },
  { ratio: '4:5', key: 'mstudio.fmt.post', size: '1080×1350' },
  { ratio: '1:1', key: 'mstudio.fmt.square', size: '1080×1080' },
  { ratio: '16:9', key: 'mstudio.fmt.wide', size: '1920×1080' },
];

/**
 * Never fails for an unnamed ratio: "3:2" simply gives a format with that ratio alone, which
 * `mediaFormatName` then shows as it is.
 */
export const mediaFormatOf = (ratio: string): Format =>
  NAMED.find((format) => format.ratio === ratio) ?? { ratio };

/** Those with a name come first. */
export const FORMATS = RATIOS.map(mediaFormatOf);

export const mediaFormatName = ({ key, ratio }: Format): string => (key ? `${t(key)} ${ratio}` : ratio);

/**
 * Width divided by height: "4:5" gives 0.8. A text without numbers gives NaN, which falls back to
 * the square's 1, and a missing second number counts as 1.
 */
export function mediaRatio(ratio: string): number {
  const [width = 1, height = 1] = ratio.split(':').map(Number);
  return width / height || 1;
}

/**
 * An unknown model, or one with no list of ratios, is taken to accept everything. Only a list with
 * entries can refuse.
 */
export const takesRatio = (model: PhotoCatalogModel | undefined, ratio: string): boolean =>
  !model?.ratios?.length || model.ratios.includes(ratio);

/** The same replacement as the service makes. */
export const ratioFor = (model: PhotoCatalogModel | undefined, wanted: string): string =>
  [wanted, '1:1'].find((ratio) => takesRatio(model, ratio)) ?? model?.ratios[0] ?? wanted;

/**
 * The last key of `res` is taken as the highest resolution, so the catalog must list them in
 * rising order. It is left out when the model's description already mentions it.
 */
export function mediaModelCan(model: PhotoCatalogModel): string {
  const about = t(`mstudio.m.${model.id}`);
  const res = Object.keys(model.res).at(-1)?.toUpperCase();
  const lacking = RATIOS.filter((ratio) => !takesRatio(model, ratio));
  return [
    about,
    t(model.edit ? 'mstudio.canEdit' : 'mstudio.textOnly'),
    res && !about.includes(res) ? t('mstudio.upTo', { res }) : '',
    lacking.length > 0 ? t('mstudio.noFormats', { list: lacking.join(', ') }) : '',
  ]
    .filter(Boolean)
    .join(' · ');
}
