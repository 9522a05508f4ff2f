// The parts of a shell line, each with its calls, its folder and the code that is written into it.
import { resolve } from 'node:path';
import { cutLine } from '../../../../control-core/commands/line-scanner.ts';
import { type ProgramCall, programCallsOf } from '../../../../control-core/commands/program-walk.ts';
import { withoutQuoted } from '../../../../control-core/commands/shell-quoting.ts';

export interface Command {
  readonly line: string;
  /** Empty where only the agent's shell knows it. */
  readonly folder: string;
}

export interface Part {
  readonly text: string;
  readonly calls: readonly ProgramCall[];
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

export function partsOf({ line, folder }: Command): Part[] {
  const { shell, documents } = documentsIn(line);
  let [from, here] = [0, folder];
  return [...withoutQuoted(shell).matchAll(SIGNS)].flatMap(({ 0: sign, index }) => {
    const text = shell.slice(from, index).trim();
    from = index + sign.length;
    if (!text) return [];
    const calls = programCallsOf(text) ?? [];
    const [{ program = '', rest = [] } = {}] = calls;
    if (program === 'cd') here = resolve(here || '/', rest[0] ?? '');
    const read = documents.splice(0, text.match(OPENS_DOCUMENT)?.length ?? 0);
    const code = calls
      .filter(({ program }) => READS_CODE.test(program))
      .flatMap(({ rest }) => [...read, ...rest.filter((_, at) => CODE_FLAG.test(rest[at - 1] ?? ''))]);
    return [{ text, calls, folder: here, code: code.join('\n'), sign }];
  });
}
