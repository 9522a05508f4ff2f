// The timeline as a whole. Its frame is built once for a container; a paint brings it up to date.
import '../look/studio-kit.css';
import './timeline.css';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { sizeWatch } from '../base/size-watch.ts';
import { mediaMenuCheck } from '../media-kit/menu.ts';
import { videoAiSync } from './agent.ts';
import { videoRatioFromClip } from './frames.ts';
import { paintHeads } from './heads.ts';
import type { TimelineHost } from './host.ts';
import { vtlKeysOn } from './keys.ts';
import { listenToLanes } from './lane-events.ts';
import { vtlRedrawBody } from './lanes.ts';
import { paintRangeBar } from './range-bar.ts';
import { drawBand } from './range-marks.ts';
import { vtlCodeEdit, vtlHover } from './ruler.ts';
import { vtlPaintTools } from './tools.ts';
import { type Parts, viewOf } from './view.ts';
import { fittingZoom, vtlWheelZoom } from './zoom.ts';

function makeParts(host: TimelineHost): Parts {
  const div = (className: string, ...children: Node[]) => el('div', className, ...children);
  const ruler = div('tl-ruler');
  const rows = div('');
  const band = div('tl-range');
  const playhead = div('tl-playhead');
  const hover = div('tl-hover');
  const lanes = div('tl-lanes', ruler, rows, band, playhead, hover);
  const heads = div('tl-heads');
  const scroll = div('tl-scroll', lanes);
  const body = div('tl', heads, scroll);
  const code = el('button', 'timecode');
  const tools = div('toolbar tl-tools');
  const bar = div('toolbar tl-range-bar');
  const ghost = div('tl-ghost');
  const parts = { tools, bar, body, heads, code, scroll, lanes, ruler, rows, band, playhead, hover, ghost };
  tools.role = 'toolbar';
  hover.hidden = true;
  listenToLanes(host, lanes);
  vtlHover(host, parts);
  vtlCodeEdit(host, code);
  vtlWheelZoom(host, scroll);
  scroll.addEventListener('scroll', () => scroll.scrollLeft !== viewOf(host).left && vtlRedrawBody(host));
  body.addEventListener('scroll', () => vtlRedrawBody(host));
  const watch = sizeWatch(() => (host.film.fitNext ? videoPaintTimeline : vtlRedrawBody)(host));
  // An upright film has a low timeline. Its clips are not to end up below the edge, nor the captions above it when
  // there is room again, as after the first clip.
  let moved = 0;
  const height = sizeWatch(() => {
    const top = Math.max(0, body.scrollTop - moved);
    body.scrollTop = top;
    heads.querySelector('[data-lane="v"]')?.scrollIntoView({ block: 'nearest' });
    moved = body.scrollTop - top;
  });
  // Only now, since a new watch ends those whose elements stand in no page yet.
  watch.observe(scroll);
  height.observe(body);
  for (const { disconnect } of [watch, height]) host.studio.signal.addEventListener('abort', disconnect);
  return parts;
}

function mount(host: TimelineHost, container: HTMLElement): Parts {
  const view = viewOf(host);
  view.parts ??= makeParts(host);
  const { parts, left } = view;
  if (parts.body.parentElement === container) return parts;
  container.replaceChildren(parts.tools, parts.bar, parts.body);
  parts.scroll.scrollLeft = left;
  view.paint = () => videoPaintTimeline(host);
  view.draw = (scrollTo) => vtlRedrawBody(host, scrollTo);
  view.paintRange = () => {
    const { hidden } = parts.bar;
    drawBand(host);
    paintRangeBar(host, parts.bar);
    if (parts.bar.hidden !== hidden) host.videoTlFit();
  };
  return parts;
}

export function videoPaintTimeline(host: TimelineHost): void {
  const { film } = host;
  const container = host.container();
  if (!container || !host.live()) return;
  vtlKeysOn(host);
  const parts = mount(host, container);
  container.parentElement?.classList.toggle('is-tl-off', film.tlOff);
  parts.body.hidden = film.tlOff;
  parts.playhead.title = t('mvideo.io.headHint');
  paintRangeBar(host, parts.bar);
  paintHeads(host, parts.heads, parts.code);
  // Lanes without a width yet, or without the files' lengths, are fitted at a later paint.
  const width = film.fitNext && film.dirs ? parts.scroll.clientWidth : 0;
  if (width > 0) {
    Object.assign(film, { fitNext: false, pps: fittingZoom(host, width) });
    vtlRedrawBody(host, 0);
  } else vtlRedrawBody(host);
  vtlPaintTools(host);
  parts.ghost.replaceChildren();
  host.vtlShootGhost(parts.ghost);
  mediaMenuCheck(host.studio);
  host.videoTlFit();
  // The snapshot names the selection and the red lines too.
  videoAiSync(host);
  if (!film.cut.ratioSet) queueMicrotask(() => videoRatioFromClip(host));
}

/** The height in pixels at which all lanes are in sight; 0 while the timeline is folded. */
export function vtlNeed(host: TimelineHost): number {
  const { parts } = viewOf(host);
  if (!parts || host.film.tlOff) return 0;
  return (
    parts.tools.offsetHeight +
    parts.bar.offsetHeight +
    Math.max(parts.heads.offsetHeight, parts.scroll.offsetHeight) +
    2
  );
}
