// A caption is drawn by this one routine, for the monitor and for the film: both show the same pixels.
import type { CaptionPainter } from '../../../shared/montage/job.ts';
import type { Caption } from '../../../shared/montage/record.ts';
import { el } from '../../base/el.ts';

const FAMILIES = 'Onest, Inter, "Noto Sans Armenian", -apple-system, system-ui, sans-serif';

type Box = ReturnType<CaptionPainter>['box'];

const fontOf = ({ bold }: Caption, px: number) => `${bold ? 700 : 500} ${px}px ${FAMILIES}`;

/** A font's letters come by alphabet, when first asked for. Until then a canvas draws with another font. */
export async function captionFonts(captions: readonly Caption[]): Promise<void> {
  await Promise.allSettled(captions.map((x) => document.fonts.load(fontOf(x, 16), x.text)));
}

export const hasCaptionFont = (x: Caption): boolean => document.fonts.check(fontOf(x, 16), x.text);

/** A word that is too wide by itself stays whole. */
function linesOf(text: string, fits: (line: string) => boolean): string[] {
  return text.split('\n').flatMap((paragraph) => {
    const lines: string[] = [];
    for (const word of paragraph.trim().split(/\s+/)) {
      const last = lines.at(-1);
      if (last && fits(`${last} ${word}`)) lines.splice(-1, 1, `${last} ${word}`);
      else lines.push(word);
    }
    return lines;
  });
}

/** A clear picture of the whole frame with the caption on it, and the caption's box in shares of the frame. */
export function videoTextPng(x: Caption, w: number, h: number): { canvas: HTMLCanvasElement; box: Box } {
  const canvas = Object.assign(el('canvas', 'vid-caption'), { width: w, height: h });
  const pen = canvas.getContext('2d') as CanvasRenderingContext2D;
  const s = Math.round((x.size * h) / 100);
  Object.assign(pen, { font: fontOf(x, s), textAlign: 'center', textBaseline: 'middle' });
  const widthOf = (line: string) => pen.measureText(line).width;
  const lines = linesOf(x.text, (line) => widthOf(line) <= 0.86 * w);
  const lineHeight = 1.25 * s;
  const width = Math.min(0.94 * w, Math.max(...lines.map(widthOf)) + 1.2 * s);
  const height = lines.length * lineHeight + 0.7 * s;
  /** A wide caption has as much room on one side as on the other. */
  const inside = (share: number, size: number, side: number) => {
    const margin = Math.min(0.04 * h, (side - size) / 2);
    return Math.min(side - size / 2 - margin, Math.max(size / 2 + margin, share * side));
  };
  const [cx, cy] = [inside(x.x, width, w), inside(x.y, height, h)];
  const [left, top] = [cx - width / 2, cy - height / 2];
  if (x.plate) {
    pen.fillStyle = 'rgb(0 0 0 / 0.55)';
    pen.roundRect(left, top, width, height, 0.3 * s);
    pen.fill();
  } else
    Object.assign(pen, { shadowColor: 'rgb(0 0 0 / 0.6)', shadowBlur: 0.25 * s, shadowOffsetY: 0.06 * s });
  pen.fillStyle = x.color;
  for (const [i, line] of lines.entries())
    pen.fillText(line, cx, cy + lineHeight * (i + 0.5 - lines.length / 2));
  return { canvas, box: { left: left / w, top: top / h, width: width / w, height: height / h } };
}

/** For the render's job. Wait for `captionFonts` first. */
export const captionPainter: CaptionPainter = (x, w, h) => {
  const { canvas, box } = videoTextPng(x, w, h);
  return { png: canvas.toDataURL('image/png').replace(/^[^,]*,/, ''), box };
};
