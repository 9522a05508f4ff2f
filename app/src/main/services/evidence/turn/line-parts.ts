// The parts of a shell line, and which of them have surely not done their work.
import { resolve } from 'node:path';
import { cutLine, programName, scanEveryCommand } from '../../../../control-core/commands/line-scanner.ts';
import { type ProgramCall, programCallsIn } from '../../../../control-core/commands/program-walk.ts';
import { withoutQuoted } from '../../../../control-core/commands/shell-quoting.ts';
import { recordOf } from '../../../../shared/values.ts';
import { type EndedRun, hasFailed, runsIn } from './run-codes.ts';

export interface Command {
  readonly line: string;
  /** Empty where only the agent's shell knows it. */
  readonly folder: string;
}

export interface PartCall extends ProgramCall {
  /** The program as it was typed, with its path. */
  readonly typed: string;
}

export interface Part {
  readonly text: string;
  readonly calls: readonly PartCall[];
  readonly folder: string;
  /** A script that is written into the line itself. */
  readonly code: string;
  /** What stands behind it: `&&`, `||`, `;` or a line break. */
  readonly sign: string;
}

const SIGNS = /[;\n]|&&|\|\||$/g;
const OPENS_DOCUMENT = /(?<!<)<<(?!<)/g;
const READS_CODE = /^(?:python[\d.]*|node|tsx|bun|deno|ruby|perl|php)$/;
const CODE_FLAG = /^(?:-[a-zA-Z]*[cepr]|--eval|eval)$/;

/** The line without its here-documents, and these. */
function documentsIn(line: string): { shell: string; documents: string[] } {
  const documents: string[] = [];
  let shell = '';
  let end = 0;
  const onDocument = (from: number, to: number) => {
    shell += line.slice(end, from);
    documents.push(line.slice(from, to));
    end = to;
  };
  cutLine(line, { strict: false, redirects: 'all', onDocument });
  return { shell: shell + line.slice(end), documents };
}

function callsIn(text: string): PartCall[] {
  return (scanEveryCommand(text) ?? []).flatMap((words) =>
    programCallsIn(words).map((call) => ({
      ...call,
      typed: words.find((word) => programName(word) === call.program) ?? call.program,
    })),
  );
}

export function partsOf({ line, folder }: Command): Part[] {
  const { shell, documents } = documentsIn(line);
  let [from, here] = [0, folder];
  return [...withoutQuoted(shell).matchAll(SIGNS)].flatMap(({ 0: sign, index }) => {
    const text = shell.slice(from, index).trim();
    from = index + sign.length;
    if (!text) return [];
    const calls = callsIn(text);
    const [{ program = '', rest = [] } = {}] = calls;
    if (program === 'cd') here = resolve(here || '/', rest[0] ?? '');
    const read = documents.splice(0, text.match(OPENS_DOCUMENT)?.length ?? 0);
    const code = calls
      .filter(({ program }) => READS_CODE.test(program))
      .flatMap(({ rest }) => [...read, ...rest.filter((_, at) => CODE_FLAG.test(rest[at - 1] ?? ''))]);
    return [{ text, calls, folder: here, code: code.join('\n'), sign }];
  });
}

const EXPANDS = /[$`*?[{~]/;

/** The shell names a run as its program got it. */
const isOf = ({ calls }: Part, { command }: EndedRun): boolean =>
  calls.some(({ program, rest }) =>
    [program, ...rest].every((word) => EXPANDS.test(word) || command.includes(word)),
  );

/** Whether the code of the whole line tells how this part of it has ended. */
export const isToldByCode = (parts: readonly Part[], at: number): boolean =>
  !/[^|]\|[^|]/.test(withoutQuoted(parts[at]?.text ?? '')) &&
  parts.slice(at, -1).every(({ sign }) => sign === '&&');

/** Those that failed, and those that never ran because of that. */
export function undoneParts(parts: readonly Part[], value: unknown): readonly Part[] {
  const { exitCode } = recordOf(value);
  const runs = runsIn(value);
  const isIn = (some: readonly EndedRun[]) => (part: Part) => some.some((run) => isOf(part, run));
  const named = parts.filter(isIn(runs.filter(hasFailed)));
  // The code of the line is that of its last part.
  const endsBadly = exitCode === undefined ? named.length === 0 : exitCode !== 0;
  const last = endsBadly ? parts.slice(-1).filter((part) => !isIn(runs)(part)) : [];
  const bad = [...named, ...last];
  let isReached = true;
  return parts.filter((part, at) => {
    const before = parts[at - 1];
    isReached = before?.sign !== '&&' || (isReached && !bad.includes(before));
    return !isReached || bad.includes(part);
  });
}
