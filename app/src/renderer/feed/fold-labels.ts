import { fileRef } from '../../shared/file-ref.ts';
import { capitalized } from '../../shared/utils-text.ts';
import { t, tp } from '../base/i18n.ts';
import type { ActKind } from './act-kinds.ts';

/** What a fold holds of one kind. */
export interface FoldPart {
  readonly kind: ActKind;
  /** Different files, or actions where there is no file. */
  readonly count: number;
  /** What the one action was about. */
  readonly name: string;
  /** The files have only got other places or names. */
  readonly isMove?: boolean;
}

const WORDS: Readonly<Partial<Record<ActKind, string>>> = {
  read: 'feed.word.file',
  edit: 'feed.word.file',
  write: 'feed.word.file',
  folder: 'feed.word.folder',
  image: 'feed.word.image',
  cmd: 'feed.word.cmd',
  subagent: 'feed.word.subagent',
  other: 'works.stepN',
};

const NAMED: ReadonlySet<ActKind> = new Set(['read', 'image', 'search', 'edit', 'write', 'folder', 'other']);

/** "прочитано 6 файлов", "изменён «menu.js»", "просмотрена папка «src»". */
export function foldPartLabel({ kind, count, name, isMove = false }: FoldPart): string {
  const word = WORDS[kind];
  const deed = isMove ? 'move' : kind;
  if (word && count > 1) return t(`feed.fold.${deed}`, { n: count, word: tp(word, count) });
  if (kind === 'search' && fileRef(name, true)) return t('feed.fold.searchFile', { name });
  return name && NAMED.has(kind) ? t(`feed.fold.${deed}One`, { name }) : t(`feed.fold.${kind}Plain`);
}

/** What was refused, or still waits for the person. */
export const askedLabel = (kind: ActKind): string =>
  t(`feed.fold.${kind === 'image' || kind === 'search' ? 'read' : kind}Asked`);

/** The sentence of a step begins small behind another. A name such as "Figma" or "GitHub: read" stays as it is. */
const SENTENCE = /^\p{Lu}(?=\p{Ll}+ [^:]*$)/u;

/** "Command: npm test" in whatever language. */
const COMMAND = /^\p{Lu}\p{Ll}+[:՝] /u;

/** A program keeps its small letter: "Changed a.ts, command: npm test", "Ran 2 commands, next: npm test". */
export function commandLabel(label: string, isFirst = true): string {
  if (!isFirst) return t('feed.fold.cmdNext') + label.replace(COMMAND, '');
  const named = /^\p{Lu}/u.test(label) ? label : t('main.tool.cmd') + label;
  return named.replace(COMMAND, (word) => word.toLowerCase());
}

export const foldSummaryLabel = (parts: readonly string[]): string =>
  capitalized(parts.map((part) => part.replace(SENTENCE, (letter) => letter.toLowerCase())).join(', '));

/** Files are counted by rows, anything else by steps. */
export function moreLabel(kinds: readonly ActKind[], weight: number): string {
  const areFiles = kinds.every((kind) => WORDS[kind] === 'feed.word.file');
  const n = areFiles ? kinds.length : weight;
  return t('feed.fold.more', { n, word: tp(areFiles ? 'feed.word.file' : 'works.stepN', n) });
}
