/*
 * Turns code that names a file into a label with a badge, the file's name and its lines. Code from
 * between backticks comes in raw and is escaped here, while the parts of a link are escaped before
 * and go straight to the second step, so both end in the same markup.
 */
import { fileInCode } from '../../../shared/file-ref.ts';
import { namesOldVersion } from '../../../shared/telling-name.ts';
import { t } from '../i18n.ts';
import { escapeHtml, escapeQuotes } from './markup.ts';

const FILE_BADGE: Readonly<Record<string, string>> = {
  markdown: 'MD',
  htm: 'HTML',
  jpeg: 'JPG',
  yml: 'YAML',
  mjs: 'JS',
  cjs: 'JS',
  mts: 'TS',
  cts: 'TS',
  docx: 'DOC',
  xlsx: 'XLS',
  pptx: 'PPT',
  sqlite: 'DB',
  ipynb: 'NB',
};

export function fileChip(code: string): string | undefined {
  const ref = fileInCode(code);
  if (!ref) return undefined;
  const name = namesOldVersion(code.trim()) ? t('chip.earlier', { name: ref.name }) : ref.name;
  return fileChipFrom(escapeHtml(code.trim()), escapeHtml(name), ref.ext, ref.lines);
}

/** All parts arrive escaped. */
export function fileChipFrom(fullEsc: string, name: string, ext: string, lines: string): string {
  // An extension without an entry is its own badge, cut to five signs: `yml` gives YAML, `csv`
  // gives CSV.
  const badge = (FILE_BADGE[ext] ?? ext.toUpperCase()).slice(0, 5);
  const line = lines && `<span class="md-file-line">:${lines}</span>`;
  // The badge is drawn by the look: a text that can't be marked would end a triple click's paragraph.
  return `<span class="md-file" role="link" tabindex="0" draggable="true" title="${escapeQuotes(fullEsc)}"><span class="md-file-badge" data-badge="${badge}"></span><span class="md-file-name">${name}</span>${line}</span>`;
}
