// What an agent's timeline job does to the film, in words. The job names clips by their ids.
import { lower } from '../change-words.ts';
import { STRINGS } from '../strings-dict.ts';
import { t } from '../t.ts';
import { listOf, parseRecord, recordOf, textOf } from '../values.ts';
import { kfNorm } from '../video/video-kf.ts';
import { cutAiClip, cutAiOp, type TimelineOp } from './agent-ops.ts';
import { cutLaneCode, cutLaneName, cutOverKey } from './lanes.ts';
import { cutLen } from './layout.ts';
import { newCaption, newClip } from './normalize.ts';
import { filmFrom } from './snapshot.ts';

const LENGTHS = ['dur', 'gap', 'hold', 'fadeIn', 'fadeOut'];
/** What the line says already, and what only the file needs. */
const UNTOLD = ['op', 'clip', 'id', 'name', 'text', 'image', 'src', 'track', 'add', 'ripple'];

const CHOICES: Readonly<Record<string, string>> = { type: 'tr', anim: 'text.anim', out: 'text.anim' };
/** What they are called when they are on, and when they are off. */
const SWITCHES: Readonly<Record<string, readonly string[]>> = {
  off: ['off', 'on'],
  mute: ['mute', 'unmute'],
  lock: ['lock', 'unlock'],
  hide: ['hide', 'show'],
};

/** 0:12, 1:05.5 */
function clock(value: unknown): string {
  const tenths = Math.round(Number(value) * 10);
  const rest = (tenths % 600) / 10;
  return `${Math.floor(tenths / 600)}:${rest < 10 ? '0' : ''}${rest}`;
}

/** 0.5 s, 1:05.5 */
const lasting = (seconds: number) => (seconds < 60 ? t('mvideo.sec', { n: seconds }) : clock(seconds));

function shownValue(key: string, value: unknown): string {
  if (key === 'at') return clock(value);
  if (key === 'ln') return cutOverKey({ ln: Number(value) }).toUpperCase();
  if (key === 'size') return `${newCaption({ size: value }).size}%`;
  if (LENGTHS.includes(key)) return lasting(Number(value));
  if (typeof value === 'boolean') return t(value ? 'msound.on' : 'msound.off');
  const choice = `mvideo.${CHOICES[key] ?? key}.${value || 'none'}`;
  return choice in STRINGS ? t(choice) : textOf(value) || JSON.stringify(value);
}

/** Of a caption, as shares of the frame. */
function placeOf(x: unknown, y: unknown): { pos?: string } {
  const percent = (share: unknown) => `${Math.round(Number(share ?? 0.5) * 100)}%`;
  return x === undefined && y === undefined ? {} : { pos: `${percent(x)} × ${percent(y)}` };
}

/**
 * "from" and "to" count in the file, unlike all other times: the person is told how long the piece gets, and where
 * in the file it begins if that is another place than before.
 */
function pieceOf({ from, to }: TimelineOp, old: TimelineOp = {}): { from?: unknown; dur?: number } {
  if (from === undefined && to === undefined) return {};
  const piece = newClip({ ...old, from: from ?? old.from, to: to ?? old.to });
  const dur = Math.round(cutLen(filmFrom({}), piece) * 10) / 10;
  return {
    ...(from !== undefined && from !== (old.from ?? 0) && { from }),
    ...(piece.to > piece.from && { dur }),
  };
}

/** Of what glides from one value to the next: "-100 → 0" */
function effectsOf(fx: unknown): object {
  const { kf, ...effects } = recordOf(fx);
  const keys = Object.entries(kfNorm(kf)).map(([name, list]) => [
    name,
    list.map(([, value]) => value).join(' → '),
  ]);
  return { ...effects, ...Object.fromEntries(keys) };
}

/** "starts at 0:12, volume 60" */
const detailsOf = ({ fx, x, y, from, to, ...fields }: TimelineOp, old?: TimelineOp): string =>
  Object.entries({ ...fields, ...pieceOf({ from, to }, old), ...effectsOf(fx), ...placeOf(x, y) })
    .filter(([key]) => !UNTOLD.includes(key))
    .map(([key, value]) => {
      const [on, off] = SWITCHES[key] ?? [];
      if (on) return lower(t(`mvideo.tk.${value ? on : off}`));
      if (key === 'from') return t('mvideo.job.from', { at: clock(value) });
      const label = ['fx', 'text', 'proj', 'job'].map((part) => `mvideo.${part}.${key}`);
      const name = key === 'move' ? 'mvideo.fx.gMove' : label.find((known) => known in STRINGS);
      return `${name ? lower(t(name)) : key} ${shownValue(key, value)}`;
    })
    .join(', ');

/** What the person calls the things of the film, by the snapshot that the agent read. */
function namesIn(snapshot: string, library: ReadonlyMap<string, string>) {
  const film = recordOf(parseRecord(snapshot));
  const clips = listOf(film.clips).map(recordOf);
  const others = [film.over, film.texts, film.voice, film.music]
    .flatMap(listOf)
    .concat(listOf(film.tracks).flatMap((track) => listOf(recordOf(track).items)))
    .map(recordOf);
  const titleOf = ({ title, name, text }: TimelineOp) =>
    textOf(title) || textOf(text) || library.get(textOf(name)) || textOf(name);
  const files = new Map<unknown, string>([
    ...library,
    ...[...clips, ...others].filter(({ name }) => name).map((item) => [item.name, titleOf(item)] as const),
  ]);
  const there = ({ id }: TimelineOp) => others.find((item) => id !== undefined && id === item.id);
  // A number names the clip that has it by then.
  const tried = filmFrom({ clips });
  return {
    clip(ref: unknown): string {
      const now = cutAiClip(tried, ref);
      const clip = clips.find(({ id }) => id === (now?.id ?? ref));
      const title = clip ? titleOf(clip) : files.get(now?.name) || now?.name;
      return [t('mvideo.tl.scene', { n: clip?.n ?? ref }), title].filter(Boolean).join(' · ');
    },
    /** What the operation changes, as it is before. */
    before(o: TimelineOp): TimelineOp | undefined {
      const { from, to } = there(o) ?? {};
      return o.clip === undefined ? { from, to } : { ...cutAiClip(tried, o.clip) };
    },
    /** What comes after it counts on what it leaves. */
    passed(o: TimelineOp): void {
      try {
        cutAiOp(tried, o);
      } catch {
        // The film skips it too.
      }
    },
    /** One that is there, or a new one by its text or file. */
    item(o: TimelineOp): string {
      const old = there(o);
      return old ? titleOf(old) : textOf(o.text) || files.get(o.name) || textOf(o.name) || String(o.id);
    },
    /** An agent may name a new one by an id of its own. */
    isNew: (o: TimelineOp): boolean => !there(o) && (o.text ?? o.name) !== undefined,
    /** The other text or file that something gets, if any. */
    becomes({ text, name }: TimelineOp): string {
      const other = text ?? (files.get(name) || name);
      return typeof other === 'string' ? `→ ${other || '—'}` : '';
    },
  };
}

const laneOf = (key: string) => `${cutLaneCode(key)} ${cutLaneName(key)}`.trim();

function lineOf(o: TimelineOp, names: ReturnType<typeof namesIn>): string {
  const differs = (what: string, how: string) => t('change.differs', { what, how });
  const added = (what: string) => t('change.new', { what: [what, detailsOf(o)].filter(Boolean).join(', ') });
  const [from, to, at] = [o.from, o.to, o.at].map(clock);
  switch (o.op) {
    case 'delete':
      return t(o.ripple === false ? 'mvideo.job.blank' : 'mvideo.job.cut', { from, to });
    case 'split':
      return t('mvideo.job.split', { at });
    case 'mark':
      return t('change.new', { what: `${t('mvideo.tl.mark')} ${at}` });
    case 'remove':
      return t('change.gone', { what: names.clip(o.clip) });
    case 'removeText':
      return t('change.gone', { what: names.item(o) });
    case 'replace':
      return differs(names.clip(o.clip), names.becomes(o));
    case 'enable':
      return differs(names.clip(o.clip), t(o.on === false ? 'mvideo.tk.off' : 'mvideo.tk.on'));
    case 'unlink':
    case 'relink':
      return differs(names.clip(o.clip), t(`mvideo.tk.${o.op}`));
    case 'add':
      return added(names.item(o));
    case 'text':
    case 'audio':
    case 'over':
      if (o.remove) return t('change.gone', { what: names.item(o) });
      return names.isNew(o)
        ? added(names.item(o))
        : differs(
            names.item(o),
            [names.becomes(o), detailsOf(o, names.before(o))].filter(Boolean).join(', '),
          );
    case 'transition':
      return differs(names.clip(o.clip), o.type && o.type !== 'none' ? detailsOf(o) : t('mvideo.tr.none'));
    case 'track':
      if (o.add) return added(t('mvideo.tk.new'));
      return o.remove
        ? t('change.gone', { what: laneOf(textOf(o.track)) })
        : differs(laneOf(textOf(o.track)), detailsOf(o));
    case 'format':
      return detailsOf(o);
    default:
      return o.clip === undefined
        ? JSON.stringify(o)
        : differs(names.clip(o.clip), detailsOf(o, names.before(o)));
  }
}

/**
 * One line for each operation; none for any other job. `readFilm` gives the film as the agent read it, and
 * `readTitles` the titles of the library's files.
 */
export function timelineInWords(
  job: string,
  readFilm: () => string,
  readTitles: () => ReadonlyMap<string, string>,
): string[] {
  const { kind, ops, render } = parseRecord(job) ?? {};
  if (kind !== 'timeline') return [];
  const names = namesIn(readFilm(), readTitles());
  // The film takes null for a field that isn't given.
  const given = (o: unknown) => Object.entries(recordOf(o)).filter(([, value]) => value !== null);
  const edits = listOf(ops)
    .map((o): TimelineOp => Object.fromEntries(given(o)))
    .filter(({ op }) => op !== 'playhead');
  // Trying the operations takes long on a long film: only numbers and lengths count on the ones before.
  const isTried = edits.some(({ clip, speed }) => typeof clip === 'number' || speed !== undefined);
  const lines = edits.map((o) => {
    const line = lineOf(o, names);
    if (isTried) names.passed(o);
    return line;
  });
  return [...lines, ...(render ? [t('mvideo.cut.go')] : [])];
}
