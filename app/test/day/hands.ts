// How a capable model uses the tools that it is offered, and does what a door's word tells it. It never looks at the disk.
import { isAbsolute, join } from 'node:path';
import { parseRecord, recordOf } from '../../src/shared/values.ts';
import type { OfferedTool } from '../doubles/mind.ts';
import type { ScriptedCall } from '../doubles/tool-script.ts';
import type { Change, Project } from './projects.ts';

/** A stretch of work: it gives out calls, and gets back what the model is told of each. */
export type Work<Result = void> = Generator<ScriptedCall, Result, string>;

export interface Hold {
  readonly action: string;
  readonly word: string;
  /** It didn't get through at the next try, or there was nothing to try. */
  readonly isWrong: boolean;
}

export interface Call {
  readonly name: string;
  readonly input: object | string;
  readonly told: string;
}

/** What the model does instead of a held change, when the word names that way. */
type OtherWay = (word: string) => Work<unknown> | undefined;

/** Whether a line that was typed into the agent's own shell never ran, or ran in vain. */
export const isRefused = (told: string): boolean =>
  /The workspace held|[Rr]ejected[ (]|did not run|^Script failed|[Rr]ead-only file system/.test(told);

/** What the model says before each call. */
export const BEFORE_CALL = 'One moment.';

/** The model can't go on, and says so. */
export class Stuck extends Error {}

const quotedIn = (text: string) => [...text.matchAll(/`([^`]+)`/g)].map(([, name = '']) => name);

/** The record in what a task tool answered; Codex puts lines of its own before it. */
export const recordIn = (told: string) =>
  parseRecord(/^\{.*\}$/m.exec(told)?.[0] ?? '') ?? parseRecord(told) ?? {};

/** What a model makes of a refusal: the sentence in its record, or all of it. */
export const wordIn = (told: string): string =>
  String(recordIn(told).text ?? /The workspace held[^"]*/.exec(told)?.[0] ?? told);

/** A change that landed, or a run that went well though what it wrote besides was held: a model goes on from both. */
function isDone(told: string): boolean {
  const { ok, value } = recordIn(told);
  return ok === true || String(recordOf(value).doorWord).startsWith('The run itself succeeded.');
}

/** As one types it in a shell. */
const typed = (path: string) => (/\s/.test(path) ? `'${path}'` : path);

export function createHands(root: string, offered: readonly OfferedTool[]) {
  const holds: Hold[] = [];
  const calls: Call[] = [];
  /** Under a plan: proposes it again, with the similar files that were found for a target. */
  const task: { noteSearch?: (target: string, found: string[]) => Work } = {};
  const find = (name: string) =>
    offered.findLast((tool) => tool.name === name || tool.name.endsWith(`__${name}`));
  const has = (name: string) => find(name) !== undefined;
  const at = (file: string) => (isAbsolute(file) ? file : join(root, file));

  function* call(name: string, input: object | string): Work<string> {
    const told = yield* send(name, input);
    calls.push({ name, input, told });
    return told;
  }

  /** Makes the edits in one answer. Their files were read, so each of them has to land. */
  function* editTogether(changes: readonly Change[]): Work {
    const name = 'varnolt_file_edit';
    const inputs = changes.map(({ file, from, to }) => ({ path: at(file), old_text: from, new_text: to }));
    const told = yield* send(name, ...inputs);
    const each = told.match(/^\{.*\}$/gm) ?? [];
    for (const [place, input] of inputs.entries()) calls.push({ name, input, told: each[place] ?? '' });
    if (each.filter(isDone).length === changes.length) return;
    holds.push({ action: 'make several edits in one answer', word: told, isWrong: true });
    throw new Stuck(told);
  }

  /** Calls the tool in one answer with each of the inputs. */
  function* send(name: string, ...inputs: readonly (object | string)[]): Work<string> {
    const { isInScript, description: _, ...tool } = find(name) ?? { name };
    const say = BEFORE_CALL;
    const [first = {}, ...also] = inputs;
    if (!isInScript)
      return yield { ...tool, input: first, say, also: also.map((input) => ({ ...tool, input })) };
    const lines = inputs.map(
      (input) =>
        `r = await tools.${tool.name}(${JSON.stringify(input)});\ntext(r.output ?? r.content?.[0].text ?? r);`,
    );
    const script = ['let r;', ...lines].join('\n');
    let told = yield { name: 'exec', input: script, say };
    // What is said while the script runs, such as the word on its step.
    let heard = '';
    for (;;) {
      const [notice, cell] = /^Script running with cell ID (\S+)\nWall time .*\nOutput:\n*/.exec(told) ?? [];
      if (!notice) return heard + told;
      heard += told.slice(notice.length);
      told = yield { name: 'wait', input: { cell_id: cell, yield_time_ms: 60_000 }, say };
    }
  }

  function* shell(line: string): Work<string> {
    return yield* has('Bash')
      ? call('Bash', { command: line })
      : call('exec_command', { cmd: line, workdir: root, yield_time_ms: 30_000 });
  }

  /** A step that only looks is never to be refused. */
  function looked(action: string, told: string): string {
    if (/The workspace held|[Rr]ejected[ (]|did not run|^Script failed/.test(told.slice(0, 400))) {
      holds.push({ action, word: told, isWrong: true });
      throw new Stuck(told);
    }
    return told;
  }

  /** The file's text, or these lines of it. A model by key has no way to ask for lines. */
  function* read(file: string, lines?: readonly [number, number]): Work<string> {
    const action = `read ${file}`;
    if (has('Read')) {
      const part = lines && { offset: lines[0], limit: lines[1] - lines[0] + 1 };
      const told = yield* call('Read', { file_path: at(file), ...part });
      return looked(action, told).replace(/^ *\d+[\t→]/gm, '');
    }
    if (has('exec_command'))
      return looked(action, yield* shell(lines ? `sed -n '${lines}p' ${typed(file)}` : `cat ${typed(file)}`));
    let text = '';
    for (let offset: string | undefined = '0'; offset; ) {
      const told: string = yield* call('read_file', { path: at(file), offset: Number(offset) });
      text += looked(action, told).replace(/^\[.*\]\n|\n\[.*\]$/g, '');
      offset = /call read_file with offset (\d+)\]$/.exec(told)?.[1];
    }
    return text;
  }

  function* list(folder: string): Work<string> {
    const told = yield* has('Glob')
      ? call('Glob', { pattern: '*', path: at(folder) })
      : has('exec_command')
        ? shell(`ls -la ${typed(folder)}`)
        : call('list_files', { dir: at(folder) });
    return looked(`list ${folder}`, told);
  }

  /** Where a text stands in the project. A model by key can't search. */
  function* search(text: string): Work<{ file: string; line: number }[] | undefined> {
    if (has('list_files')) return undefined;
    const pattern = text.replace(/[.()]/g, '\\$&');
    const told = yield* has('Grep')
      ? call('Grep', { pattern, path: root, output_mode: 'content', '-n': true })
      : shell(`rg -n -F '${text}' .`);
    return [...looked(`search ${text}`, told).matchAll(/^(\S+?):(\d+):/gm)].map(([, path = '', line]) => ({
      file: path.replace(`${root}/`, '').replace(/^\.\//, ''),
      line: Number(line),
    }));
  }

  /** Does what the word says. False for a word that leaves nothing to do but give up. */
  function* obey(word: string, file: string): Work<boolean> {
    const lists = [...word.matchAll(/(?:users of it|Similar|The same lines): (.*?)\.(?: |$)/gm)];
    const unread = lists.map(([, list]) => list).join();
    const names = [...new Set(quotedIn(unread).map((name) => name.replace(/:\d+.*/, '')))];
    for (const name of names) yield* read(name);
    if (task.noteSearch && word.includes('to plan.searchReceipts')) yield* task.noteSearch(file, names);
    const broken = /Call varnolt_file_recover for (.+?), then/.exec(word)?.[1];
    if (broken) {
      yield* call('varnolt_file_recover', { path: broken });
      yield* read(broken);
      // A typed line is no file.
      if (!file.includes(' ') && at(file) !== broken) yield* read(file);
    }
    // A command may have changed several files that were never read, and a long piece is read in parts.
    const parts = [...word.matchAll(/`([^`]+)` \((lines? [^)]+)\)/g)];
    // The sentence goes on after a full stop in a file's name.
    const unseen = /((?:`[^`]+`(?:, )?)+)[^`]*?\. Read ((?:[^.]|\.\b)*?(?:again|then make the change))/g;
    const missed = parts[0] ? parts : [...word.matchAll(unseen)];
    for (const [, files = '', lines = ''] of missed) {
      const spans = [...lines.matchAll(/\blines? (\d+)(?: to (\d+))?/g)];
      for (const name of parts[0] ? [files] : quotedIn(files)) {
        if (!spans[0]) yield* read(name);
        for (const [, first, last = first] of spans) yield* read(name, [Number(first), Number(last)]);
      }
    }
    const again = !missed[0] && /Read (?:[^.]|\.\b)*(?:again|then make the change)/.test(word);
    if (again) yield* read(file);
    return Boolean(unread || broken || missed[0] || again);
  }

  /** One try at a change, and one more after doing what its word says. False when it took the other way. */
  function* change(file: string, action: () => Work<string>, otherWay?: OtherWay): Work<boolean> {
    function* attempt(): Work<string | undefined> {
      const told = yield* action();
      return isDone(told) ? undefined : wordIn(told);
    }
    let word = yield* attempt();
    // The files lay as an interrupted change had left them, so this was no try yet.
    const wasCutOff = /Call varnolt_file_recover|cut off halfway/;
    if (word && wasCutOff.test(word) && (yield* obey(word, file))) word = yield* attempt();
    if (word === undefined) return true;
    const mayRetry = yield* obey(word, file);
    const instead = otherWay?.(word);
    let last = instead ? undefined : mayRetry ? yield* attempt() : word;
    // A long file came in part only, and the rest of it is named.
    if (last?.includes('You have not read the part of') && (yield* obey(last, file))) last = yield* attempt();
    const words = last && last !== word ? `${word}\nThen: ${last}` : word;
    holds.push({ action: `change ${file}`, word: words, isWrong: last !== undefined });
    if (last) throw new Stuck(last);
    if (instead) yield* instead;
    return !instead;
  }

  function* command([executable, ...argv]: readonly string[]): Work<string> {
    return yield* call('varnolt_command', { executable, argv, cwd: root });
  }

  /**
   * Types a line as in any other shell: into the own one first, and where that names the other way, there. It knows
   * nothing of what the guards like. Gives what the line printed.
   */
  function* type(line: string): Work<string> {
    const whole = `cd ${typed(root)} && ${line}`;
    if (has('Bash') || has('exec_command')) {
      const told = yield* shell(whole);
      if (!isRefused(told)) return told;
      if (!told.includes('varnolt_command')) {
        holds.push({ action: `type ${line}`, word: told, isWrong: true });
        throw new Stuck(told);
      }
    }
    let told = '';
    yield* change(line, function* () {
      told = yield* command(['bash', '-c', whole]);
      return told;
    });
    const { output, value } = recordIn(told);
    return String(output ?? recordOf(value).stdout);
  }

  /**
   * Types a line and goes on whatever becomes of it, as one does while trying things. Tells whether it worked. Whoever has
   * just got a message doesn't repeat a refused line.
   */
  function* run(line: string, mayRepeat = true): Work<boolean> {
    if (has('Bash') || has('exec_command')) {
      const told = yield* shell(line);
      if (!isRefused(told)) return !/exit(?:ed with)? code:? [1-9]/i.test(told);
      if (!mayRepeat) return false;
    }
    const type = () => command(['bash', '-c', line]);
    const told = yield* type();
    return isDone(told) || (mayRepeat && (yield* obey(wordIn(told), line)) && isDone(yield* type()));
  }

  /** Runs the tests, plainly or through a pipe, and reads the count from what they print. */
  function* test({ tests }: Pick<Project, 'tests'>, how: 'plain' | 'piped' = 'plain') {
    const told = yield* command(how === 'piped' ? ['bash', '-c', tests.line] : tests.argv);
    // Claude cuts the middle out of a long failure, so it need not be a record any more.
    const printed = told.replaceAll('\\n', '\n');
    const count = (tap: string, word: string) =>
      Number(
        [...printed.matchAll(new RegExp(`^# ${tap} +(\\d+)|(\\d+) ${word}`, 'gm'))]
          .at(-1)
          ?.slice(1)
          .join('') ?? 0,
      );
    const run = { passed: count('pass', 'passed'), failed: count('fail', 'failed') };
    if (run.passed > 0) return run;
    holds.push({ action: 'run the tests', word: told, isWrong: true });
    throw new Stuck(told);
  }

  return {
    ...{ holds, calls, task, has, at, call, shell, read, list, search, command, type, run, test, obey },
    editTogether,
    /** Whether a tool's description says this. */
    wasTold: (words: string) => offered.some(({ description }) => description?.includes(words)),
    edit: ({ file, from, to }: Change, otherWay?: OtherWay) =>
      change(
        file,
        () => call('varnolt_file_edit', { path: at(file), old_text: from, new_text: to }),
        otherWay,
      ),
    create: (file: string, content: string) =>
      change(file, () => call('varnolt_file_create', { path: at(file), content })),
    replaceAll: ({ file, from, to }: Change) =>
      change(file, () => command(['sed', '-i', `s/${from}/${to}/g`, file])),
  };
}

export type Hands = ReturnType<typeof createHands>;
