// The left panel: a rail of tabs, and the pane of the open one.
import './panels.css';
import { button, firstPress } from '../base/buttons.ts';
import { el, icon } from '../base/el.ts';
import { focusableIn } from '../base/focus-order.ts';
import { t } from '../base/i18n.ts';
import { svgIcon } from '../base/icons.ts';
import { focusKey } from '../media-kit/keep-focus.ts';
import { mediaMenuCheck } from '../media-kit/menu.ts';
import { libraryRuns } from '../media-kit/progress.ts';
import { binLayouts, binProject } from './bin/film-tabs.ts';
import { binColor, binMotion } from './bin/look-tabs.ts';
import { binText } from './bin/text-tab.ts';
import { binMedia } from './bin/tiles.ts';
import { binTrans } from './bin/transitions-tab.ts';
import { videoCreateForm } from './create/create-tab.ts';
import { videoGoButton } from './create/go-button.ts';
import { isHeld } from './panel-hold.ts';
import { binButton, repaintPane } from './properties/rows.ts';
import { VIDEO_RAIL_ICON } from './rail-icons.ts';
import { VIDEO_TABS, type VideoTab } from './video-prefs.ts';
import { videoPaintSide } from './video-side.ts';
import { type VideoHost, videoParts } from './video-state.ts';

/**
 * The tab that paintLib painted last, unset until the first paint. A difference from film.tab
 * tells it that the tab was changed since then.
 */
declare module './video-state.ts' {
  interface VideoState {
    tabShown?: VideoTab;
  }
}

/**
 * The builders return the children of .pane-body. The Record type demands an entry for every name
 * in VIDEO_TABS, so a new tab doesn't compile without one.
 */
const BODIES: Readonly<Record<VideoTab, (host: VideoHost) => (Node | string)[]>> = {
  media: binMedia,
  create: videoCreateForm,
  motion: binMotion,
  layouts: binLayouts,
  text: binText,
  trans: binTrans,
  color: binColor,
  project: binProject,
};

/** What a pane of the Media tab was built from. Few edits change that, and there may be hundreds of tiles. */
const builtFrom = new WeakMap<Element, readonly unknown[]>();

function videoRail(host: VideoHost): HTMLElement {
  const { film } = host;
  const tabs = VIDEO_TABS.map((tab) => {
    const open = () => {
      // The literal is worked out before film.tab is overwritten, so it compares with the old tab.
      // With text open, a press on text folds the pane, a second one unfolds it, and a press on
      // color opens that one unfolded.
      Object.assign(film, { tab, libOff: film.tab === tab && !film.libOff });
      host.videoSavePrefs();
      videoPaintPanel(host);
    };
    const made = focusKey(
      button('', firstPress(open), svgIcon(VIDEO_RAIL_ICON[tab]), t(`mvideo.rail.${tab}`)),
      `tab-${tab}`,
    );
    const hint =
      tab === 'create' ? t('mvideo.makeAiHint') : tab === film.tab ? t('mvideo.rail.foldHint') : '';
    made.dataset.tab = tab;
    return Object.assign(made, { role: 'tab', ariaSelected: String(tab === film.tab), title: hint });
  });
  return Object.assign(el('nav', 'rail', ...tabs), { role: 'tablist', ariaOrientation: 'vertical' });
}

function paneHead(host: VideoHost): HTMLElement {
  const head = el('div', 'pane-head', el('h2', 'pane-title cut', t(`mvideo.rail.${host.film.tab}`)));
  if (host.film.tab !== 'media') return head;
  const own = binButton('mvideo.ownVideo', () => host.videoImport(null, false), 'mvideo.dropHint');
  own.prepend(icon('plus'));
  head.append(own);
  return head;
}

function paintPane(host: VideoHost, lib: HTMLElement): void {
  const { film } = host;
  const shown = lib.querySelector<HTMLElement>('.vid-pane');
  if (film.libOff) return void shown?.remove();
  const same = shown?.dataset.tab === film.tab ? shown : null;
  // Compared by identity, so a list must be replaced, not changed in place, to show up here; a
  // reload puts new arrays in. Names and run ids are joined because a fresh array would differ
  // each time. The translated label rebuilds the tiles after a change of language.
  const sources = [
    film.items,
    film.photos,
    film.music,
    [...new Set(film.cut.voice.map(({ name }) => name))].join(),
    libraryRuns('video', film.studio)
      .map(([id]) => id)
      .join(),
    film.source && film.cur,
    t('mvideo.trash'),
  ];
  // Leaves before the body is built, so the tiles and their scroll position stay as they are.
  if (same && film.tab === 'media' && builtFrom.get(same)?.every((each, at) => each === sources[at])) return;
  // Read while the old pane is still on the page, and set again only after the new one is
  // appended: an element outside the page can't scroll. Another tab starts at 0.
  const scrolled = same?.querySelector('.pane-body')?.scrollTop ?? 0;
  const body = el('div', 'pane-body', ...BODIES[film.tab](host));
  const pane = el('div', 'pane vid-pane', paneHead(host), body);
  if (film.tab === 'create') pane.append(el('div', 'vid-foot', videoGoButton(host)));
  pane.dataset.tab = film.tab;
  builtFrom.set(pane, sources);
  shown?.remove();
  lib.append(pane);
  // A pane of text alone is scrolled by the arrows.
  if (focusableIn(body).length === 0) body.tabIndex = 0;
  if (scrolled) body.scrollTop = scrolled;
}

function paintLib(host: VideoHost, lib: HTMLElement): void {
  const { film } = host;
  // A tab that was opened from elsewhere unfolds the panel.
  if (film.tabShown && film.tabShown !== film.tab) film.libOff = false;
  // Set after the comparison above. At the first paint tabShown is unset, so a panel that was
  // stored folded stays folded.
  film.tabShown = film.tab;
  repaintPane(lib, () => {
    lib.querySelector('.rail')?.remove();
    lib.prepend(videoRail(host));
    paintPane(host, lib);
  });
}

/**
 * While isHeld answers true the rail and the pane stay untouched, but the menu check and the side
 * panel still run. Its callback is this whole function, so a later call passes the endDrag check
 * again.
 */
export function videoPaintPanel(host: VideoHost): void {
  const { studio, film } = host;
  const lib = videoParts(host)?.lib;
  if (!lib || film.endDrag) return;
  if (!isHeld(lib, () => videoPaintPanel(host))) paintLib(host, lib);
  mediaMenuCheck(studio);
  videoPaintSide(host);
}
