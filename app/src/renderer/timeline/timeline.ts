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

function makeParts(H: TimelineHost): Parts {
  const div = (className: string, ...children: Node[]) => el('div', className, ...children);
  const [ruler, rows, band, playhead, hover] = [
    div('tl-ruler'),
    div(''),
    div('tl-range'),
    div('tl-playhead'),
    div('tl-hover'),
  ];
  const lanes = div('tl-lanes', ruler, rows, band, playhead, hover);
  const [heads, scroll] = [div('tl-heads'), div('tl-scroll', lanes)];
  const [body, code] = [div('tl', heads, scroll), el('button', 'timecode')];
  const [tools, bar, ghost] = [div('toolbar tl-tools'), div('toolbar tl-range-bar'), div('tl-ghost')];
  const parts = { tools, bar, body, heads, code, scroll, lanes, ruler, rows, band, playhead, hover, ghost };
  tools.role = 'toolbar';
  hover.hidden = true;
  listenToLanes(H, lanes);
  vtlHover(H, parts);
  vtlCodeEdit(H, code);
  vtlWheelZoom(H, scroll);
  scroll.addEventListener('scroll', () => scroll.scrollLeft !== viewOf(H).left && vtlRedrawBody(H));
  body.addEventListener('scroll', () => vtlRedrawBody(H));
  const watch = sizeWatch(() => (H.V.fitNext ? videoPaintTimeline : vtlRedrawBody)(H));
  watch.observe(scroll);
  H.S.signal.addEventListener('abort', watch.disconnect);
  return parts;
}

function mount(H: TimelineHost, container: HTMLElement): Parts {
  const view = viewOf(H);
  view.parts ??= makeParts(H);
  const { parts, left } = view;
  if (parts.body.parentElement === container) return parts;
  container.replaceChildren(parts.tools, parts.bar, parts.body);
  parts.scroll.scrollLeft = left;
  view.paint = () => videoPaintTimeline(H);
  view.draw = (scrollTo) => vtlRedrawBody(H, scrollTo);
  view.paintRange = () => {
    const { hidden } = parts.bar;
    drawBand(H);
    paintRangeBar(H, parts.bar);
    if (parts.bar.hidden !== hidden) H.videoTlFit();
  };
  return parts;
}

export function videoPaintTimeline(H: TimelineHost): void {
  const [{ V }, container] = [H, H.container()];
  if (!container || !H.live()) return;
  vtlKeysOn(H);
  const parts = mount(H, container);
  container.parentElement?.classList.toggle('is-tl-off', V.tlOff);
  parts.body.hidden = V.tlOff;
  parts.playhead.title = t('mvideo.io.headHint');
  paintRangeBar(H, parts.bar);
  paintHeads(H, parts.heads, parts.code);
  // Lanes without a width yet, or without the files' lengths, are fitted at a later paint.
  const width = V.fitNext && V.dirs ? parts.scroll.clientWidth : 0;
  if (width > 0) {
    Object.assign(V, { fitNext: false, pps: fittingZoom(H, width) });
    vtlRedrawBody(H, 0);
  } else vtlRedrawBody(H);
  vtlPaintTools(H);
  parts.ghost.replaceChildren();
  H.vtlShootGhost(parts.ghost);
  mediaMenuCheck(H.S);
  H.videoTlFit();
  // The snapshot names the selection and the red lines too.
  videoAiSync(H);
  if (!V.cut.ratioSet) queueMicrotask(() => videoRatioFromClip(H));
}

/** The height in pixels at which all lanes are in sight; 0 while the timeline is folded. */
export function vtlNeed(H: TimelineHost): number {
  const { parts } = viewOf(H);
  if (!parts || H.V.tlOff) return 0;
  return (
    parts.tools.offsetHeight +
    parts.bar.offsetHeight +
    Math.max(parts.heads.offsetHeight, parts.scroll.offsetHeight) +
    2
  );
}
