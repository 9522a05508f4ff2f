import { whereVariablesExpand, withoutQuoted } from './shell-quoting.ts';

const MAX_EXPANSIONS = 64;
const MAX_ROUNDS = 8;
// A long word put in at many places would otherwise grow with the square of the line.
const MAX_EXPANDED_LENGTH = 2 * 1024 * 1024;

// Upper-case names and `path` steer the shell itself: `for PATH in ./x` decides which `ls` runs.
const LOOP_HEAD = /(?<![^\s;|&])for[ \t]+([a-z][a-z0-9_]*)[ \t]+in[ \t]/;
const LOOP_DO = /^;[ \t]*do[ \t\n]+/;
const LOOP_DONE = /[;\n][ \t]*done(?=[ \t]*(?:[;|&\n]|$))/;
const NOT_A_LIST = /[\n\r|&<>(){}$"'\\`~#]/;

interface Loop {
  before: string;
  words: string[];
  /** The body, cut at each use of the loop's variable. */
  pieces: string[];
  after: string;
}

/** The separate texts that the line's loops over literal words would run; null when they are too many. */
export function expandForLoops(text: string): string[] | null {
  let texts = [text];
  for (let round = 0; round < MAX_ROUNDS; round++) {
    const next: string[] = [];
    let room = MAX_EXPANDED_LENGTH;
    let expanded = false;
    for (const current of texts) {
      const loop = firstLoop(current);
      if (!loop) {
        next.push(current);
        continue;
      }
      expanded = true;
      for (const word of loop.words) {
        room -= current.length + word.length * (loop.pieces.length - 1);
        if (room < 0 || next.length >= MAX_EXPANSIONS) return null;
        next.push(loop.before + loop.pieces.join(word) + loop.after);
      }
    }
    if (!expanded) return texts;
    texts = next;
  }
  return null;
}

function firstLoop(text: string): Loop | null {
  if (!text.includes('done')) return null;
  const syntax = withoutQuoted(text);
  const head = LOOP_HEAD.exec(syntax);
  const name = head?.[1];
  if (!head || !name || name === 'path') return null;

  const listStart = head.index + head[0].length;
  const listEnd = syntax.indexOf(';', listStart);
  const opening = listEnd < 0 ? null : LOOP_DO.exec(syntax.slice(listEnd));
  if (!opening) return null;
  const list = text.slice(listStart, listEnd);
  const words = list.split(/[ \t]+/).filter(Boolean);
  if (words.length === 0 || NOT_A_LIST.test(list)) return null;

  const bodyStart = listEnd + opening[0].length;
  const done = LOOP_DONE.exec(syntax.slice(bodyStart));
  if (!done) return null;
  const bodyEnd = bodyStart + done.index;
  // An inner loop of the same name gives the variable other values than ours.
  const innerHeads = syntax.slice(bodyStart, bodyEnd).matchAll(new RegExp(LOOP_HEAD, 'g'));
  if ([...innerHeads].some((inner) => inner[1] === name)) return null;
  return {
    before: text.slice(0, head.index),
    words,
    pieces: cutAtVariable(text.slice(bodyStart, bodyEnd), name),
    after: text.slice(bodyEnd + done[0].length),
  };
}

function cutAtVariable(body: string, name: string): string[] {
  const pieces: string[] = [];
  let from = 0;
  for (const use of whereVariablesExpand(body).matchAll(/\$(?:\$|(\w+)|\{(\w+)\})/g)) {
    if ((use[1] ?? use[2]) !== name) continue;
    pieces.push(body.slice(from, use.index));
    from = use.index + use[0].length;
  }
  return [...pieces, body.slice(from)];
}
