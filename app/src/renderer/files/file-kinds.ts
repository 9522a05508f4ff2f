// What the tree, the search and the viewer share about a file.
import { el, icon } from '../base/el.ts';

const FILE_KIND_EXT = {
  doc: 'md markdown txt rtf pdf doc docx odt xls xlsx ods csv tsv ppt pptx odp epub',
  web: 'html htm css scss sass less vue svelte',
  image: 'png jpg jpeg gif webp avif svg ico bmp heic heif tif tiff',
  code: 'js mjs cjs jsx ts tsx json jsonl py rb go rs java kt swift c h cpp hpp cs php sh bash zsh sql yml yaml toml xml ini',
} as const;

type FileKind = keyof typeof FILE_KIND_EXT | 'folder' | 'other';

const KINDS = new Map(
  Object.entries(FILE_KIND_EXT).flatMap(([kind, list]) =>
    list.split(' ').map((ext) => [ext, kind as FileKind]),
  ),
);

// Narrow, so that ordinary text raises no alarm.
const SECRET_SHAPES = [
  /\bsk-[\w-]{16}/,
  /\bAIza[\w-]{20}/,
  /\bAKIA[A-Z0-9]{12}/,
  /\bghp_[A-Za-z0-9]{20}/,
  /-----BEGIN [A-Z0-9 ]*PRIVATE KEY-----/,
  /Bearer\s+[\w.-]{20}/,
];

export const fileKind = (name: string, isFolder: boolean): FileKind =>
  isFolder ? 'folder' : (KINDS.get(/\.([a-z0-9]+)$/i.exec(name)?.[1]?.toLowerCase() ?? '') ?? 'other');

export const kindIcon = (name: string, isFolder: boolean): SVGSVGElement =>
  icon(`f-${fileKind(name, isFolder)}`, 'kind-icon');

export const looksLikeSecret = (text: string): boolean => SECRET_SHAPES.some((shape) => shape.test(text));

/** Child n is line n. An empty line holds a space of no width, so that it keeps its height. */
export function buildCodeView(text = ''): HTMLElement {
  const view = el('div', 'viewer-code');
  for (const [at, line] of text.replace(/\n$/, '').split('\n').entries()) {
    const number = el('span', 'vc-num', String(at + 1));
    number.setAttribute('aria-hidden', 'true');
    view.append(el('div', 'vc-row', number, el('span', 'vc-line', line || '\u200b')));
  }
  return view;
}
