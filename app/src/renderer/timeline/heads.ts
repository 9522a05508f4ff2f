// The column of lane heads: each lane's name, its switches, and the grip that sets its height.
import { cutRefuse, LOCKED } from '../../shared/montage/history.ts';
import {
  cutAudioKeys,
  cutIsOver,
  cutLaneCode,
  cutLaneItems,
  cutLaneName,
  cutLocked,
  cutTrackOf,
  FIXED_LANES,
  vtlOverKeys,
} from '../../shared/montage/lanes.ts';
import { CUT_MAX, LANE_H } from '../../shared/montage/limits.ts';
import { cutLocks } from '../../shared/montage/normalize.ts';
import type { OwnTrack } from '../../shared/montage/record.ts';
import { cutSelect, vtlSelAll } from '../../shared/montage/selection.ts';
import { cutTrackNew, cutTrackRemove } from '../../shared/montage/tracks.ts';
import { clamp } from '../../shared/video/numbers.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { type Control, control, type Drawn, drawn, plain, setAttributes, setVars, sync } from './drawn.ts';
import type { TimelineHost, TimelineState } from './host.ts';
import { VTL_ICON } from './icons.ts';
import { vtlTrackPlay } from './listen.ts';
import { openMenu, vtlAddMenu, vtlOverMenu } from './menus.ts';
import { dotted } from './names.ts';
import { follow, zoomOf } from './pointer.ts';
import { repaint, vtlEdit } from './view.ts';

/**
 * The percentages offered in a track's menu. A row is marked only on an exact match, so a volume
 * of 110 would mark none of them.
 */
const TRACK_VOLUMES = [0, 25, 50, 75, 100, 125, 150, 200];

/** Top to bottom. */
export const laneKeys = (film: TimelineState): string[] => [
  't',
  ...vtlOverKeys(film),
  'v',
  ...cutAudioKeys(film.cut),
];
/**
 * A stored height wins. Without one the text lane gets 32, V1 gets 66 and the others get 44, so
 * deleting the entry in `lh` is enough to go back to the default.
 */
export const laneHeight = (film: TimelineState, key: string): number =>
  film.cut.lh[key] ?? { t: 32, v: 66 }[key] ?? 44;
export const laneHue = (key: string): string => FIXED_LANES[key] ?? (cutIsOver(key) ? 'video' : 'sound');
export const addHint = (key: string): string =>
  t({ a1: 'mvideo.tl.addVoice', a2: 'mvideo.tl.addMusic' }[key] ?? 'mvideo.tk.add');

/**
 * `pressed` is passed on only when it was given: a switch that is off carries false, while a plain
 * button such as `add` carries no pressed state.
 */
const small = (
  key: string,
  face: Control['face'],
  title: string,
  press: Control['press'],
  pressed?: boolean,
) => control({ key, className: 'row-btn', face, title, press, ...(pressed !== undefined && { pressed }) });

/** A switch of the record: its press is one undo step. */
const flip = (
  host: TimelineHost,
  key: string,
  face: Control['face'],
  title: string,
  on: boolean,
  set: (on: boolean) => unknown,
) => small(key, face, title, () => vtlEdit(host, () => void set(!on)), on);

function lockButton(host: TimelineHost, key: string): Drawn {
  const { film } = host;
  const locked = cutLocked(film.cut, key);
  return flip(
    host,
    'lock',
    VTL_ICON.lock,
    t(locked ? 'mvideo.tk.unlock' : 'mvideo.tk.lock'),
    locked,
    (on) => {
      // cutLocks is handed a function that answers by lane key: the pressed lane gets the new
      // state, any other keeps its present one.
      film.cut.lock = cutLocks((other) => (other === key ? on : cutLocked(film.cut, other)));
      // Locking a lane also takes its items out of the selection; unlocking leaves the selection
      // alone.
      if (on) cutSelect(film, ...vtlSelAll(film).filter(({ track }) => track !== key));
    },
  );
}

/**
 * Here "on" means hidden: the button counts as pressed while the lane is out of sight, and `set`
 * receives true to hide it. The caller decides which field of the record holds that state.
 */
const eyeButton = (
  host: TimelineHost,
  hidden: boolean,
  words: string,
  key: string,
  set: (on: boolean) => unknown,
) =>
  flip(
    host,
    'eye',
    hidden ? VTL_ICON.eyeOff : VTL_ICON.eye,
    t(`${words}.${hidden ? 'show' : 'hide'}`, { key }),
    hidden,
    set,
  );

/**
 * Listening goes past vtlEdit, unlike the switches made by `flip`, because it belongs to playback
 * and not to the record.
 */
function listenButton(host: TimelineHost, key: string): Drawn {
  const on = host.film.listen?.id === key;
  return small(
    'listen',
    on ? VTL_ICON.pause : VTL_ICON.play,
    t('mvideo.tl.listen'),
    () => vtlTrackPlay(host, key),
    on,
  );
}

function vtlTrackMoreMenu(host: TimelineHost, anchor: HTMLElement, shown: OwnTrack, key: string): void {
  const { film } = host;
  const edit = (change: (track: OwnTrack) => unknown) => () =>
    vtlEdit(host, () => {
      // `shown` is the track as it was when the head was drawn. The pick finds it again by id in
      // the present record, and changes nothing if it is gone.
      const track = film.cut.tracks.find(({ id }) => id === shown.id);
      return !!track && change(track);
    });
  // The lock is tested at the pick, inside the edit. After a removal the selection is cleared, so
  // that it cannot name an item of the removed track.
  const remove = (track: OwnTrack) => {
    if (cutLocked(film.cut, key)) return cutRefuse(film, LOCKED);
    cutTrackRemove(film, track);
    return cutSelect(film);
  };
  const n = shown.items.length;
  openMenu(host, anchor, [
    { heading: t('mvideo.tk.vol') },
    ...TRACK_VOLUMES.map((vol) => ({
      label: `${vol}%`,
      on: vol === shown.vol,
      pick: edit((track) => Object.assign(track, { vol })),
    })),
    { heading: '' },
    { label: t('mvideo.tk.remove'), sub: n ? t('mvideo.tk.removeN', { n }) : '', pick: edit(remove) },
  ]);
}

function buttonsOf(host: TimelineHost, key: string): (Drawn | false)[] {
  const { film } = host;
  const { cut } = film;
  const lock = lockButton(host, key);
  const upper = key.toUpperCase();
  // The setters go through `film.cut` and not through the `cut` read above, so they write to the
  // record that the film holds at the time of the press.
  const mute = (on: boolean) => Object.assign(film.cut.mute, { [key]: on });
  if (key === 't' || key === 'v') {
    const eye = eyeButton(host, cut.hide[key], 'mvideo.tk', upper, (on) =>
      Object.assign(film.cut.hide, { [key]: on }),
    );
    if (key === 't') return [eye, lock];
    return [
      eye,
      lock,
      listenButton(host, key),
      flip(host, 'mute', VTL_ICON.mute, t('mvideo.tl.mute'), !!cut.mute.v, mute),
    ];
  }
  // These lanes keep their hidden state in `mute`, where the text lane and V1 use `hide`. vtlLane
  // reads it by the same split.
  if (cutIsOver(key)) {
    // Only the topmost of these lanes can be dropped, and only while it is empty and is not V2,
    // since the press merely lowers the count `vn` by one. An empty lane further down gets no
    // minus button.
    const spare = key !== 'v2' && key === vtlOverKeys(film)[0] && cutLaneItems(film, key).length === 0;
    return [
      eyeButton(host, !!cut.mute[key], 'mvideo.v2', upper, mute),
      lock,
      small('add', VTL_ICON.plus, t('mvideo.v2.add'), (anchor) => vtlOverMenu(host, anchor, key)),
      spare &&
        small('drop', VTL_ICON.minus, t('mvideo.v2.drop', { key: upper }), () =>
          vtlEdit(host, () => film.cut.vn--),
        ),
    ];
  }
  const own = cutTrackOf(cut, key);
  const listen = listenButton(host, key);
  const add = small('add', VTL_ICON.plus, addHint(key), (anchor) => vtlAddMenu(host, anchor, key));
  // A fixed sound lane has no track record, hence no mute switch and no menu here. Ducking is one
  // setting of the whole film, shown on A2 alone.
  if (!own) {
    const duck = (on: boolean) => Object.assign(film.cut, { duck: on });
    return [
      lock,
      listen,
      add,
      key === 'a2' && flip(host, 'duck', VTL_ICON.duck, t('mvideo.tl.duck'), cut.duck, duck),
    ];
  }
  const silence = (on: boolean) => Object.assign(cutTrackOf(film.cut, key) ?? own, { mute: on });
  return [
    listen,
    flip(host, 'mute', VTL_ICON.mute, t(own.mute ? 'mvideo.tk.unmute' : 'mvideo.tk.mute'), own.mute, silence),
    lock,
    add,
    small('more', VTL_ICON.more, t('mvideo.tk.more'), (anchor) => vtlTrackMoreMenu(host, anchor, own, key)),
  ];
}

function nameOf({ cut }: TimelineState, key: string): Drawn {
  const own = cutTrackOf(cut, key);
  // The volume joins the name only when it differs from 100: a track at 150 shows "150%", one at
  // 100 just its name.
  const name = dotted(cutLaneName(key), own && own.vol !== 100 && `${own.vol}%`);
  return plain(
    'name',
    'cut',
    name,
    own ? dotted(t('mvideo.tk.title', { key: key.toUpperCase() }), name) : name,
  );
}

/** A lane's height belongs to the view: it is saved, but makes no undo step. */
function heightGrip(host: TimelineHost, key: string): HTMLElement {
  const grip = el('i', 'tl-grip');
  grip.addEventListener('pointerdown', (press) => {
    if (press.button !== 0) return;
    // Each move is measured from this height and the place of the press, so rounding does not add
    // up. Starting at 44, a pointer 30 pixels lower at a zoom of 1.5 gives 44 + 20 = 64, before
    // the limits apply.
    const start = laneHeight(host.film, key);
    follow(host, press, {
      move(event) {
        host.film.cut.lh[key] = clamp(
          Math.round(start + (event.clientY - press.clientY) / zoomOf(host)),
          LANE_H.min,
          LANE_H.max,
        );
        repaint(host);
      },
      // A plain click, or a drag that ends at the starting height, saves nothing.
      end: () => laneHeight(host.film, key) !== start && host.videoSavePrefs(),
    });
  });
  grip.addEventListener('dblclick', () => {
    delete host.film.cut.lh[key];
    host.videoSavePrefs();
    repaint(host);
  });
  return grip;
}

function vtlHead(host: TimelineHost, key: string): Drawn {
  // A lane without a code gets the `is-own` look and no code badge.
  const code = cutLaneCode(key);
  return drawn({
    key,
    make: () => el('div', code ? 'tl-head' : 'tl-head is-own'),
    update(head) {
      setAttributes(head, { 'data-media': laneHue(key), 'data-lane': key });
      setVars(head, { height: `${laneHeight(host.film, key)}px` });
      sync(head, [
        !!code && drawn({ key: 'key', make: () => el('b', '', code) }),
        nameOf(host.film, key),
        ...buttonsOf(host, key),
        drawn({
          key: 'grip',
          // The grip's listeners are attached when it is made. Its own drag repaints the heads at
          // every move, and those updates only renew the title.
          make: () => heightGrip(host, key),
          update: (grip) => setAttributes(grip, { title: t('mvideo.tl.laneH') }),
        }),
      ]);
    },
  });
}

export function paintHeads(host: TimelineHost, heads: HTMLElement, code: HTMLElement): void {
  const { film } = host;
  const add = control({
    key: 'add-track',
    className: 'linkbtn',
    face: `+ ${t('mvideo.tk.new')}`,
    title: t('mvideo.tk.newHint'),
    disabled: film.cut.tracks.length >= CUT_MAX.tracks,
    // The button is disabled by the track count at drawing time; if cutTrackNew still yields no
    // track at the press, the refusal is shown instead.
    press: () => vtlEdit(host, () => cutTrackNew(film) ?? cutRefuse(film, 'mvideo.tk.full')),
  });
  code.title = t('mvideo.tl.codeHint');
  // The rows must match those of vtlRedrawBody, which takes the same laneKeys and laneHeight. The
  // last head stands beside the drop lane there.
  sync(heads, [
    drawn({ key: 'code', make: () => el('div', 'tl-head tl-code', code) }),
    ...laneKeys(film).map((key) => vtlHead(host, key)),
    drawn({ key: 'drop', make: () => el('div', 'tl-head tl-drop'), update: (head) => sync(head, [add]) }),
  ]);
}
