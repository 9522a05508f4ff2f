// What one file says about duplicates. Only numbers, names and line numbers leave here, never a text.
import { hash } from 'node:crypto';
import { dirname, extname, resolve } from 'node:path';
import { DOCUMENT_KINDS, MEASURED_KINDS } from '../../../../control-core/words/file-kinds.ts';
import { foldName } from '../../../../control-core/words/names.ts';
import { fenceAfter } from '../../../../shared/code-blocks.ts';
import { textOf } from '../../../../shared/values.ts';
import { linkTargets } from '../../../core/document-links.ts';
import { keepingRecent } from '../../../core/recent-readings.ts';
import { declarationFacts } from '../changes/declarations.ts';

const DOC_RUN = 5;
const CODE_RUN = 8;
const SUBSTANTIVE_LINE = 24;
/** In these, eight equal lines come from the form of the language, not from copying. */
const FORM_KINDS = new Set(['.css', '.scss', '.less', '.html']);
const HASH_COMMENT_KINDS = new Set(['.py', '.rb', '.sh', '.bash', '.zsh']);

const RULE = '([A-ZА-ЯЁ][A-ZА-ЯЁ\\d]*(?:[-_.][A-ZА-ЯЁ\\d]+)*[a-zа-яё]?)';
const MARKS = '[*_`]*';
const RULE_HEADING = new RegExp(`^#{1,6}\\s+${MARKS}${RULE}${MARKS}\\s*(?:[—–:.·|(]|-\\s|$)`);
const RULE_LINE = new RegExp(`^\\s*(?:[-*+]\\s+)?${MARKS}${RULE}${MARKS}\\s*[.:]${MARKS}(?:\\s|$)`);

/** For each window of lines its key, and its first and last line. */
interface Runs {
  readonly keys: readonly number[];
  readonly starts: readonly number[];
  readonly ends: readonly number[];
}

const NO_RUNS: Runs = Object.freeze({ keys: [], starts: [], ends: [] });

export interface FileFacts {
  readonly runKind: 'DOC' | 'CODE';
  readonly title: string;
  readonly rules: readonly { readonly id: string; readonly line: number }[];
  readonly runs: Runs;
  readonly own: readonly { readonly name: string; readonly line: number }[];
  readonly exported: readonly string[];
  /** `GLOBAL` for a script whose top-level names are shared with the other scripts of its page. */
  readonly scope: 'MODULE' | 'GLOBAL';
  readonly bodies: readonly { readonly name: string; readonly line: number; readonly key: number }[];
  /** Whole paths, and modules that are named by their package or an alias. */
  readonly imports: readonly string[];
  readonly links: readonly string[];
}

interface Line {
  readonly line: number;
  readonly text: string;
}

const NO_FACTS: FileFacts = {
  runKind: 'CODE',
  title: '',
  rules: [],
  runs: NO_RUNS,
  own: [],
  exported: [],
  scope: 'MODULE',
  bodies: [],
  imports: [],
  links: [],
};

export const kindOf = (real: string): string => extname(real).toLowerCase();
export const isDocument = (real: string): boolean => DOCUMENT_KINDS.has(kindOf(real));
export const isCode = (real: string): boolean =>
  MEASURED_KINDS.has(kindOf(real)) && !FORM_KINDS.has(kindOf(real)) && !isDocument(real);

/** 52 bits: the most that a number holds exactly. */
export const keyOf = (text: string): number => Number.parseInt(hash('sha1', text).slice(0, 13), 16);

/** A piece cut out of a text keeps the whole text in memory; its copy doesn't. */
const detached = (piece: string): string => Buffer.from(piece).toString();

/** Thousands of files name the same packages. */
const packages = new Map<string, string>();

function shared(name: string): string {
  const known = packages.get(name) ?? detached(name);
  packages.set(known, known);
  return known;
}

const readCode = keepingRecent(codeFacts);

export function fileFacts(real: string, text: unknown): FileFacts | null {
  if (typeof text !== 'string') return null;
  if (isDocument(real)) return documentFacts(real, text);
  return isCode(real) ? readCode(real, text) : null;
}

function documentFacts(real: string, text: string): FileFacts {
  const prose = proseLines(text.split('\n'));
  return {
    ...NO_FACTS,
    runKind: 'DOC',
    title: detached(titleOf(text)),
    rules: ruleDefinitions(prose),
    runs: windowsOf(substantiveLines(prose), DOC_RUN),
    links: linkTargets(real, text).map(detached),
  };
}

const TEST_NAME = /[._-](?:test|spec)\.\w+$/i;

function codeFacts(real: string, text: string): FileFacts {
  const declared = declarationFacts(real, text, CODE_RUN);
  // Each test states its own examples, and many are about the same customer.
  const examples = (TEST_NAME.test(real) && declared?.values) || [];
  const isExample = ({ line }: { line: number }) =>
    examples.some((value) => line >= value.line && line <= value.endLine);
  const lines = significantLines(text.split('\n'), kindOf(real)).filter((each) => !isExample(each));
  const runs = windowsOf(lines, CODE_RUN);
  if (!declared) return { ...NO_FACTS, runs };
  return {
    ...NO_FACTS,
    runs,
    scope: declared.scope,
    own: declared.own.map(({ name, line }) => ({ name: detached(name), line })),
    exported: declared.exported.map(detached),
    bodies: declared.bodies
      .filter((body) => !isExample(body))
      .map(({ name, line, form }) => ({ name: detached(name), line, key: keyOf(form) })),
    imports: [
      ...new Set(declared.imports.map((written) => detached(resolve(dirname(real), written)))),
      ...declared.packages.map(shared),
    ],
  };
}

/** What stands between two lines "---" at the top of a page is told to programs. */
const FRONT_MATTER = /^---\r?\n(?:[^\n]*\n)*?---\s*(?:\n|$)/;

export function titleOf(text: unknown): string {
  const first = /\S[^\n]*/.exec(textOf(text).replace(FRONT_MATTER, ''))?.[0].trimEnd() ?? '';
  const start = /^#{1,6}\s+/.exec(first)?.[0].length ?? 0;
  // "Dear members," begins every letter.
  if (start === 0 && /[,!]$/.test(first)) return '';
  let end = first.length;
  while (start > 0 && end > start && first[end - 1] === '#') end -= 1;
  return foldName(first.slice(start, end));
}

/** The lines that a document says itself: not quoted, not between fences. */
function proseLines(lines: readonly string[]): Line[] {
  const prose: Line[] = [];
  let open = '';
  lines.forEach((text, index) => {
    const fence = fenceAfter(text, open);
    if (!open && !fence && !/^\s*>/.test(text)) prose.push({ line: index + 1, text });
    open = fence;
  });
  return prose;
}

function ruleDefinitions(prose: readonly Line[]): FileFacts['rules'] {
  return prose.flatMap(({ line, text }) => {
    const id = (RULE_HEADING.exec(text) ?? RULE_LINE.exec(text))?.[1];
    return id && /\d/.test(id) ? [{ id: detached(id), line }] : [];
  });
}

function substantiveLines(prose: readonly Line[]): Line[] {
  return prose
    .filter(({ text }) => text.trim().length >= SUBSTANTIVE_LINE && /[\p{L}\p{N}]{3}/u.test(text))
    .map(({ line, text }) => ({ line, text: foldName(text) }));
}

/** What a file uses of others: files of one folder use the same, and nobody has copied anything. */
const IMPORT =
  /^(?:import\b(?!\()|from \S+ import\b|(?:pub )?use [\w:]+(?:::|;)|#include\b|using [\w.]+;|package [\w.]+;?$)/;

function significantLines(lines: readonly string[], kind: string): Line[] {
  const comment = HASH_COMMENT_KINDS.has(kind) ? /^(?:#|\/\/)/ : /^(?:\/\/|\/\*|\*)/;
  const found: Line[] = [];
  let isImporting = false;
  lines.forEach((written, index) => {
    const text = written.trim();
    const isImport = isImporting || IMPORT.test(text);
    // `import (`, `import {` and `use a::{` go on until their bracket closes.
    isImporting = isImport && (isImporting ? !/^[)}]/.test(text) : /[({]$/.test(text));
    if (text && !isImport && !comment.test(text))
      found.push({ line: index + 1, text: text.replace(/\s{2,}|[^\S ]/g, ' ') });
  });
  return found;
}

function windowsOf(entries: readonly Line[], size: number): Runs {
  if (entries.length < size) return NO_RUNS;
  const firsts = entries.slice(0, entries.length - size + 1);
  const whole = entries.map(({ text }) => text).join('\n');
  const offsets = [0];
  for (const { text } of entries) offsets.push((offsets.at(-1) as number) + text.length + 1);
  return {
    keys: firsts.map((_, at) => keyOf(whole.slice(offsets[at], (offsets[at + size] as number) - 1))),
    starts: firsts.map(({ line }) => line),
    ends: entries.slice(size - 1).map(({ line }) => line),
  };
}
