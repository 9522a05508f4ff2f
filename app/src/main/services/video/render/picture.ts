// The whole picture of a stretch of the film: V1, the layers over it, the captions, and an export's fit.
import { gradeBlendBase } from '../../../../shared/video/video-grade.ts';
import { textFxFilters } from '../../../../shared/video/video-textfx.ts';
import { common, type Film, lengthOf, meets, type Placed, partOf, type Span } from './film.ts';
import { plainColour, sourceFrames, stamp, stillFrames } from './frames.ts';
import { type Chain, type Graph, through } from './graph.ts';
import { convert, FILM_TO_RGB, withLook } from './look.ts';
import { mainLane } from './main-lane.ts';
import { isFaded, motionFilters, opacityFilters, withPlace } from './place.ts';
import type { RenderCaption, RenderLayer } from './render-spec.ts';

function layerPicture(graph: Graph, film: Film, layer: Placed<RenderLayer>, part: Span): Chain {
  const { item } = layer;
  const frames = sourceFrames(
    graph,
    { ...item, speed: 1, ramp: 0, reversed: false },
    part,
    film.fps,
    (picture) => withLook(graph, picture, item, 'gbrap', film),
  );
  const placed = withPlace(graph, frames, item.fx, part, 'gbrap', film);
  return through(placed, ...motionFilters(item.fx, lengthOf(layer), part, film), 'format=gbrap');
}

/** Blended in RGB: in YUV a black "screen" layer would turn red to pink. Such a layer lasts for the whole stretch. */
function blended(graph: Graph, film: Film, below: Chain, layer: Placed<RenderLayer>, stretch: Span): Chain {
  const { fx } = layer.item;
  const part = partOf(layer, stretch);
  const backInFilm = (rgb: Chain) => through(rgb, ...convert('yuv420p'), ...stamp(stretch.start, film.fps));
  const neutral = plainColour(gradeBlendBase(fx.blend), 'gbrp', part, film);
  const flat = graph.join([neutral, layerPicture(graph, film, layer, part)], 'overlay=format=gbrp');
  const base = through(below, ...FILM_TO_RGB, ...stamp(part.start, film.fps));
  const blend = `blend=all_mode=${fx.blend}`;
  if (!isFaded(fx)) return backInFilm(graph.join([base, flat], blend));
  // The blend's own opacity would take its keyframes too early: ffmpeg 7 reads one input ahead of the other.
  const [under, beneath] = graph.split(base);
  const mixed = through(
    graph.join([beneath, flat], blend),
    'format=gbrap',
    ...opacityFilters(graph, fx, 'gbrap'),
  );
  return backInFilm(graph.join([under, mixed], 'overlay=format=gbrp'));
}

function withLayer(graph: Graph, film: Film, below: Chain, layer: Placed<RenderLayer>, stretch: Span): Chain {
  if (layer.item.fx.blend) return blended(graph, film, below, layer, stretch);
  const picture = through(
    layerPicture(graph, film, layer, partOf(layer, stretch)),
    ...opacityFilters(graph, layer.item.fx, 'gbrap'),
    ...convert('yuva420p'),
    ...stamp(common(layer, stretch).start, film.fps),
  );
  return graph.join([below, picture], 'overlay=eof_action=pass');
}

function withCaption(
  graph: Graph,
  film: Film,
  below: Chain,
  caption: Placed<RenderCaption>,
  stretch: Span,
): Chain {
  const file = graph.path(graph.file('png', caption.item.png));
  const frames = stillFrames(graph, file, common(caption, stretch), film.fps, (picture) =>
    through(picture, ...convert('yuva420p', null, `${film.w}:${film.h}`)),
  );
  const { pre, x, y } = textFxFilters(caption.item);
  // The picture has its transparent format already; converting every frame would cost more than the encoding.
  const animated = through(frames, ...pre.filter((filter) => !filter.startsWith('format=')));
  return graph.join([below, animated], `overlay=x='${x}':y='${y}':eof_action=pass`);
}

export function pictureOf(graph: Graph, film: Film, stretch: Span): Chain {
  const { final } = film.spec;
  const layered = film.layers
    .filter((layer) => meets(layer, stretch))
    .reduce((below, layer) => withLayer(graph, film, below, layer, stretch), mainLane(graph, film, stretch));
  // An export's blurred fill is made before the captions, or their text would show in it too.
  const [sharp, fill] = final?.blur ? graph.split(layered) : [layered];
  const captioned = film.captions
    .filter((caption) => meets(caption, stretch))
    .reduce((below, caption) => withCaption(graph, film, below, caption, stretch), sharp);
  const fitted = through(captioned, ...(final?.fit ?? []));
  const whole =
    fill && final?.blur
      ? graph.join([through(fill, ...final.blur), fitted], 'overlay=(W-w)/2:(H-h)/2')
      : fitted;
  return through(whole, 'format=yuv420p', 'setsar=1', ...stamp(0, film.fps));
}
