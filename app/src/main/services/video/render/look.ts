// What is the same in every frame of a piece: its colour, key, crop and mirror, and its fit into the film's frame.
import { colourFilters } from '../../../../shared/video/video-colour.ts';
import { gradeCropOn, gradeFilters } from '../../../../shared/video/video-grade.ts';
import type { FrameSize } from './film.ts';
import { type Chain, type Graph, through } from './graph.ts';
import type { RenderPicture, RenderSource } from './render-spec.ts';

/** The film's own, RGB for effects, and RGB with transparency for layers. */
export type PixelFormat = 'yuv420p' | 'gbrp' | 'gbrap';

/** Left to itself ffmpeg converts by BT.601, which a player of a BT.709 film shows as other colours. */
export function convert(format: string, source: RenderSource['video'] = null, size = 'iw:ih'): string[] {
  const from = source ? `:in_color_matrix=${source.matrix}` : '';
  const to = format.startsWith('yuv') ? ':out_color_matrix=bt709:out_range=tv' : '';
  return [`scale=${size}${from}${to}`, `format=${format}`];
}

/** For `scale`: the largest size of the picture's shape within w × h. ffmpeg's own way makes a thin one 0 high. */
export const sizeInside = (w: number, h: number): string =>
  `'clip(round(${h}*a),2,${w})':'clip(round(${w}/a),2,${h})'`;

export const FILM_TO_RGB = ['scale=in_color_matrix=bt709:in_range=tv', 'format=gbrp'];

export const fieldOf = (format: PixelFormat): string => (format === 'gbrap' ? 'black@0' : 'black');

/** Some colour filters drop transparency, so it goes round them. */
function keepingAlpha(graph: Graph, picture: Chain, filters: readonly string[]): Chain {
  const [colour, alpha] = graph.split(through(picture, 'format=gbrap'));
  const coloured = through(colour, ...filters, 'format=gbrap');
  return graph.join([coloured, through(alpha, 'alphaextract')], 'alphamerge');
}

/** As in the monitor, colour does not touch what is keyed out or cropped away: that stays black or clear. */
export function withLook(
  graph: Graph,
  picture: Chain,
  piece: RenderPicture,
  format: PixelFormat,
  { w, h }: FrameSize,
): Chain {
  const { fx, video } = piece;
  const inside = sizeInside(w, h);
  const framed = [
    ...(fx.mirror ? ['hflip'] : []),
    `pad=${w}:${h}:(ow-iw)/2:(oh-ih)/2:color=${fieldOf(format)}`,
    'setsar=1',
  ];
  const lutFile = piece.lutFile ? graph.lut(piece.lutFile) : '';
  const uncropped = gradeFilters({ ...fx, crop: { l: 0, r: 0, t: 0, b: 0 } }, { layer: true, lutFile });
  const colour = [...uncropped.color, ...colourFilters(fx)];
  const hasAlpha = !video || !!fx.key;
  if (!hasAlpha && !colour.length && !gradeCropOn(fx))
    return through(picture, ...convert(format, video, inside), ...framed);

  let chain = through(picture, ...convert(hasAlpha ? 'gbrap' : 'gbrp', video, inside));
  if (fx.key) chain = through(chain, ...uncropped.pre);
  chain = hasAlpha && colour.length ? keepingAlpha(graph, chain, colour) : through(chain, ...colour);
  const layer = format === 'gbrap';
  if (hasAlpha && !layer) chain = through(chain, 'format=gbrap', 'premultiply=inplace=1');
  const crop = gradeCropOn(fx) ? gradeFilters({ ...fx, key: null }, { layer }).pre : [];
  return through(
    chain,
    `format=${layer ? 'gbrap' : 'gbrp'}`,
    ...crop,
    ...convert(format, null, inside),
    ...framed,
  );
}
