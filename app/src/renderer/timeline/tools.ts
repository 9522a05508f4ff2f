// The tool bar above the lanes.
import { cutSplit } from '../../shared/montage/edits.ts';
import { cutLayout } from '../../shared/montage/layout.ts';
import { CUT_OVER_LANES } from '../../shared/montage/limits.ts';
import { vtlUnderHead } from '../../shared/montage/selection.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { lengthTime, soundTime } from '../media-kit/sound-wav.ts';
import { vtlMarkToggle, vtlRangeExtract, vtlRemoveSel, vtlTool, vtlTrimToHead, vtlUndo } from './actions.ts';
import { type Control, control, type Drawn, drawn, plain, setAttributes, sync } from './drawn.ts';
import type { TimelineHost } from './host.ts';
import { VTL_ICON, withKey } from './icons.ts';
import { vtlToggle } from './listen.ts';
import { openMenu, vtlAddMenu, vtlOverMenu } from './menus.ts';
import { dotted } from './names.ts';
import { cutsRange } from './range-marks.ts';
import { keyOf, type ShortcutName } from './shortcuts.ts';
import { repaint, say, selectionChanged, settle, VTL_ZOOM, viewOf, vtlEdit } from './view.ts';
import { showZoom, vtlFit, vtlZoomBy } from './zoom.ts';

/**
 * Each pair is a tool's id and the name of its text. The id also picks the icon and the shortcut,
 * so it must exist in both tables. The two differ for trim alone, whose text stands under
 * trimTool.
 */
const TOOLS = [
  ['select', 'select'],
  ['blade', 'blade'],
  ['trim', 'trimTool'],
  ['fwd', 'fwd'],
  ['range', 'range'],
] as const;

const hint = (name: string, shortcut?: ShortcutName) =>
  withKey(t(`mvideo.tl.${name}`), shortcut && keyOf(shortcut));

/**
 * The extras are spread last and so win over the defaults. A caller can thus keep the icon of one
 * key but register the control under another, as the play button does.
 */
const iconed = (
  key: keyof typeof VTL_ICON,
  title: string,
  press: Control['press'],
  more?: Partial<Control>,
) => control({ key, className: 'iconbtn', face: VTL_ICON[key], title, press, ...more });

/**
 * A text named after the key plus "Hint" becomes the title, unless the extras bring their own, as
 * mark does to show its shortcut.
 */
const worded = (key: string, press: Control['press'], more?: Partial<Control>) =>
  control({ key, className: 'btn small quiet', face: hint(key), title: hint(`${key}Hint`), press, ...more });

function editTools(host: TimelineHost): Drawn[] {
  const { film } = host;
  // The press reads the flag afresh instead of using the value from the last paint. The pressed
  // look is fixed when the list is built, hence the repaint.
  const toggle = (name: 'magnet' | 'link') => {
    const press = () => {
      film[name] = !film[name];
      repaint(host);
    };
    return iconed(name, hint(name), press, { pressed: film[name] });
  };
  // Playing and paused differ in icon and title but share the key play, so both are one and the
  // same control.
  const play = film.prog.playing ? 'pause' : 'play';
  // With a range to cut, the bin extracts that range and needs no selection. Otherwise it removes
  // the selection and is disabled while there is none.
  const bin = cutsRange(host)
    ? iconed('trash', withKey(t('mvideo.io.delCut'), keyOf('cutRange')), () => vtlRangeExtract(host), {
        className: 'iconbtn danger',
      })
    : iconed('trash', hint('remove', 'remove'), () => vtlRemoveSel(host), { disabled: !film.sel });
  // The pressed test compares by prefix, so a tool value that merely begins with an id, such as
  // trim plus a suffix, still lights that id's button. The split reads the playhead's time at the
  // press, not at the paint.
  return [
    ...TOOLS.map(([tool, name]) =>
      iconed(tool, hint(name, tool), () => vtlTool(host, tool), {
        className: 'tool',
        pressed: film.tool.startsWith(tool),
      }),
    ),
    toggle('magnet'),
    toggle('link'),
    plain('sep1', 'tool-sep'),
    iconed(play, withKey(t(`mvideo.prog.${play}`), keyOf('play')), () => vtlToggle(host), { key: 'play' }),
    iconed('undo', hint('undo', 'undo'), () => vtlUndo(host), {
      disabled: film.hist.length === 0,
      repeats: true,
    }),
    iconed('redo', hint('redo', 'redo'), () => vtlUndo(host, true), {
      disabled: film.redo.length === 0,
      repeats: true,
    }),
    iconed('cut', hint('split', 'split'), () => settle(host, cutSplit(film, film.prog.T)), {
      disabled: film.cut.clips.length === 0,
    }),
    iconed('trimL', hint('trimL', 'trimL'), () => vtlTrimToHead(host, 'l')),
    iconed('trimR', hint('trimR', 'trimR'), () => vtlTrimToHead(host, 'r')),
    bin,
  ];
}

function vtlTrackMenu(host: TimelineHost, anchor: HTMLElement): void {
  const { film } = host;
  // The limit is tested again at the pick, as the lane count can change while the menu stands
  // open.
  const addLane = () =>
    film.cut.vn < CUT_OVER_LANES ? vtlEdit(host, () => film.cut.vn++) : say(host, 'mvideo.v2.max');
  // At the limit the entry for another lane is false instead of an object. Its label counts on
  // from the lanes there are: with vn at 1 it offers V3.
  openMenu(host, anchor, [
    { label: hint('trackVideo'), pick: () => host.videoImport(null, true) },
    { label: t('mvideo.v2.track'), pick: () => vtlOverMenu(host, anchor) },
    film.cut.vn < CUT_OVER_LANES && {
      label: t('mvideo.v2.more', { key: `V${2 + film.cut.vn}` }),
      pick: addLane,
    },
    { label: hint('trackVoice'), pick: () => vtlAddMenu(host, anchor, 'a1') },
    { label: hint('trackMusic'), pick: () => vtlAddMenu(host, anchor, 'a2') },
  ]);
}

/** The picture in the corner is that of the clip under the playhead. */
function openLayer(host: TimelineHost): void {
  const sel = vtlUnderHead(host.film);
  // With no clip under the playhead the selection stays as it was.
  if (!sel) {
    say(host, 'mvideo.tl.layerNone');
    return;
  }
  // The selection is set before the two calls, so that both find the new clip in the film.
  host.film.sel = sel;
  selectionChanged(host);
  host.videoPickLayer();
}

function labelledTools(host: TimelineHost): Drawn[] {
  const { film } = host;
  const newScene = () => {
    film.tab = 'create';
    host.videoSavePrefs();
    host.videoPaintPanel();
  };
  // A shoot takes precedence over a plain recording, here for the seconds shown and below for what
  // the button stops.
  const running = film.shoot ?? film.rec;
  return [
    worded('track', (anchor) => vtlTrackMenu(host, anchor)),
    worded('layer', () => openLayer(host), { disabled: film.cut.clips.length === 0 }),
    worded('sceneNew', newScene),
    running
      ? control({
          key: 'rec',
          className: 'btn small danger',
          face: t('mvideo.tl.recStop', { t: soundTime(running.sec) }),
          // Looked up at the press, since the recording may have ended after the last paint; then
          // nothing happens.
          press: () => (film.shoot ? host.vtlShootStop() : film.rec?.stop()),
        })
      : worded('rec', (anchor) => host.vtlShootMenu(anchor)),
    worded('mark', () => vtlMarkToggle(host), { title: hint('markHint', 'marker') }),
  ];
}

function zoomSlider(host: TimelineHost): HTMLInputElement {
  const slider = Object.assign(el('input', 'slider'), {
    type: 'range',
    max: String(VTL_ZOOM.max),
  });
  // The slider stands for the wanted pps, but the zoom takes a factor: at a pps of 40, dragging to
  // 60 passes 1.5. Dividing by the current pps at each event keeps the steps of one drag from
  // adding up.
  slider.addEventListener('input', () => vtlZoomBy(host, Number(slider.value) / host.film.pps, 0));
  return slider;
}

function filmTools(host: TimelineHost): Drawn[] {
  const { film } = host;
  const { total } = cutLayout(film);
  // The timeline's paint hides the body but not this bar, so the button stays there to unfold it.
  const fold = () => {
    film.tlOff = !film.tlOff;
    host.videoSavePrefs();
    repaint(host);
  };
  return [
    drawn({
      key: 'zoom',
      // The listener is attached on making the slider; in the update, a repeated run would add it
      // again.
      make: () => zoomSlider(host),
      update(slider) {
        setAttributes(slider, { title: hint('zoom'), 'aria-label': hint('zoom') });
        showZoom(host, slider);
      },
    }),
    worded('fit', () => vtlFit(host)),
    control({
      key: 'build',
      className: 'btn small primary',
      face: dotted(t('mvideo.cut.go'), total && lengthTime(total)),
      title: t(!film.ffmpeg ? 'mvideo.noFfmpeg' : total ? 'mvideo.cut.free' : 'mvideo.cut.empty'),
      disabled: !total || !film.ffmpeg || film.running.size > 0,
      press: () => host.videoMontage(),
    }),
    iconed(film.tlOff ? 'up' : 'down', hint(film.tlOff ? 'show' : 'hide'), fold, {
      key: 'fold',
      expanded: !film.tlOff,
    }),
  ];
}

/** Cheap enough for the monitor to call when playing starts or stops, and for a recording every second. */
export function vtlPaintTools(host: TimelineHost): void {
  // Before the timeline is first mounted there is no bar, and a call does nothing.
  const tools = viewOf(host).parts?.tools;
  if (!tools) return;
  // All groups go into one list, so a key must be unique across the whole bar, separators
  // included.
  sync(tools, [
    ...editTools(host),
    plain('sep2', 'tool-sep'),
    ...labelledTools(host),
    plain('gap', 'spacer'),
    ...filmTools(host),
  ]);
}
