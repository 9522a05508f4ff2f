// Times as the editor writes and reads them, and the steps of its ruler.

const two = (value: number) => String(value).padStart(2, '0');

/** hh:mm:ss:ff */
export function progCode(time: number, fps: number): string {
  const frames = Math.floor(Math.max(0, time) * fps + 0.000001);
  const sec = Math.floor(frames / fps);
  return [Math.floor(sec / 3600), Math.floor(sec / 60) % 60, sec % 60, frames % fps].map(two).join(':');
}

/** The short time of a marker: 00:07, 1:05. */
export function vtlTime(seconds: number): string {
  const sec = Math.round(seconds);
  return sec < 60 ? `00:${two(sec)}` : `${Math.floor(sec / 60)}:${two(sec % 60)}`;
}

function typedFields(body: string): number[] {
  if (/^\d+$/.test(body)) return (body.padStart(8, '0').slice(-8).match(/../g) ?? []).map(Number);
  const fields = body.split(/[:.;]/).map(Number);
  return fields.length < 4 ? [0, ...fields] : fields;
}

/** The second that a typed timecode means; with a sign it counts from the playhead `time`. */
export function vtlCodeParse(raw: string, time: number, fps: number): number | null {
  const [, sign, body] = /^([+-]?)([\d:.;]+)$/.exec(raw.trim().replace(/[−–]/g, '-')) ?? [];
  if (!body) return null;
  const [h = 0, m = 0, s = 0, f = 0] = typedFields(body);
  const inFrames = sign && /^\d+$/.test(body);
  const sec = inFrames ? Number(body) / fps : h * 3600 + m * 60 + s + Math.min(f, fps - 1) / fps;
  return Math.max(0, sign ? time + (sign === '-' ? -sec : sec) : sec);
}

const RULER_LABEL_PX = 72;
const RULER_TICK_PX = 6;

const rulerSteps = (fps: number): number[] => [
  ...[1, 2, 5, 10].map((frames) => frames / fps),
  ...[0.5, 1, 2, 5, 10, 15, 30, 60, 120, 300, 600],
];

export const isMultiple = (value: number, step: number): boolean =>
  Math.abs(value / step - Math.round(value / step)) < 1e-6;

/** The seconds between labels (`major`), between ticks (`minor`) and between middle ticks (0 for none). */
export function rulerScale(pps: number, fps: number): { major: number; minor: number; mid: number } {
  const steps = rulerSteps(fps);
  const major = steps.find((step) => step * pps >= RULER_LABEL_PX) ?? 600;
  const minor =
    steps.find((step) => step * pps >= RULER_TICK_PX && step < major && isMultiple(major, step)) ?? major;
  return { major, minor, mid: major / 2 > minor + 1e-6 ? major / 2 : 0 };
}

export function rulerLabel(s: number, major: number, fps: number): string {
  const frames = Math.round(s * fps);
  const sec = Math.floor(frames / fps);
  const hours = sec >= 3600 ? `${Math.floor(sec / 3600)}:` : '';
  return `${hours}${two(Math.floor(sec / 60) % 60)}:${two(sec % 60)}${major < 1 ? `.${two(frames % fps)}` : ''}`;
}
