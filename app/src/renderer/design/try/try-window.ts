// The try-on panel floats over the page, outside it: inside a size container nothing can stand fixed.
import { appZoom } from '../../base/elements.ts';
import { WIN_TOP } from '../../base/win-dots.ts';
import { planDrag } from '../../plan/plan-drag.ts';
import { styled } from '../controls/parts.ts';
import { keepFocus } from '../keep-place.ts';
import type { PageContext } from '../page-context.ts';
import { dsTryPanel } from './try-panel.ts';

const WATCH_MS = 300;
const WIDTH = 440;

interface Place {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

/** At most one in the whole application. */
let shown: { readonly panel: HTMLElement; readonly ctx: PageContext; readonly watch: number } | undefined;
let remembered: Place | undefined;

function roomOf({ ownerDocument: page }: HTMLElement) {
  const { clientWidth, clientHeight } = page.documentElement;
  return { w: clientWidth / appZoom(page), h: clientHeight / appZoom(page) };
}

/** Its head can always be reached, and never lies under the window's own buttons. */
function put(panel: HTMLElement, { left, top, width, height }: Place): void {
  const { w, h } = roomOf(panel);
  styled(panel, {
    left: `${Math.max(0, Math.min(left, w - 80))}px`,
    top: `${Math.max(WIN_TOP, Math.min(top, h - 40))}px`,
    width: `${width}px`,
    height: `${height}px`,
  });
}

/** The handle in its corner writes the size into the style as well. */
function placeOf({ style }: HTMLElement): Place {
  const pixels = (key: keyof Place) => Number.parseFloat(style[key]);
  return { left: pixels('left'), top: pixels('top'), width: pixels('width'), height: pixels('height') };
}

function dsTryUnmount(): void {
  if (!shown) return;
  remembered = placeOf(shown.panel);
  window.clearInterval(shown.watch);
  shown.panel.remove();
  shown = undefined;
}

function followPage(panel: HTMLElement, ctx: PageContext): void {
  if (!ctx.page.isConnected) dsTryUnmount();
  else if (ctx.page.ownerDocument !== panel.ownerDocument) dsTryShow(ctx);
  else panel.hidden = ctx.page.getClientRects().length === 0;
}

/** To the right, and in a small window below the page's own buttons. */
function firstPlace({ page }: PageContext): Place {
  const { w, h } = roomOf(page);
  const left = Math.max(8, w - WIDTH - 24);
  const zoom = appZoom(page.ownerDocument);
  const tools = page.querySelector('.ds-tools')?.getBoundingClientRect();
  const top = tools && tools.right > left * zoom ? Math.ceil(tools.bottom / zoom) + 8 : 64;
  return { left, top, width: WIDTH, height: Math.min(Math.round(h * 0.7), h - top - 8) };
}

function dsTryMount(panel: HTMLElement, ctx: PageContext): void {
  ctx.page.ownerDocument.body.append(panel);
  put(panel, remembered ?? firstPlace(ctx));
  let start = placeOf(panel);
  const onStart = () => {
    start = placeOf(panel);
  };
  planDrag(panel.firstElementChild as HTMLElement, 'grabbing', onStart, (dx, dy) =>
    put(panel, { ...start, left: start.left + dx, top: start.top + dy }),
  );
  shown = { panel, ctx, watch: window.setInterval(() => followPage(panel, ctx), WATCH_MS) };
}

/** Brings the panel in line with the page: built anew in the place of the old one, or gone. */
export function dsTryShow(ctx: PageContext): void {
  const old = shown?.ctx === ctx ? shown.panel : undefined;
  if (!ctx.tryOpen) {
    if (old) dsTryUnmount();
    return;
  }
  const listOf = (panel?: HTMLElement) => panel?.querySelector('.ds-try-props');
  const scrollTop = listOf(old)?.scrollTop ?? 0;
  const restoreFocus = old && keepFocus(old, '.ds-try-head, .ds-try-prop');
  const other = old ? undefined : shown?.ctx;
  dsTryUnmount();
  if (other) Object.assign(other, { tryOpen: false }).rebuild();
  const panel = dsTryPanel(ctx);
  dsTryMount(panel, ctx);
  Object.assign(listOf(panel) ?? {}, { scrollTop });
  restoreFocus?.(panel);
}
