// A line of many parts ends with the code of its last one. So bash itself notes how each has ended: before it begins a part,
// it knows the codes of the one before, and of all that stood in its pipe. The line notices nothing of that.
import { programCallsIn } from '../../../../control-core/commands/program-walk.ts';
import { withoutQuoted } from '../../../../control-core/commands/shell-quoting.ts';
import { textOf } from '../../../../shared/values.ts';
import { callsIn, kindOf } from './exit-answer.ts';

/** In seconds, by the clock of the files. */
export interface RunTime {
  readonly from: number;
  readonly to: number;
}

/** A program of a line, or what stands there for itself, as `[ -f a ]`. */
export interface NotedPart {
  /** As typed. */
  readonly command: string;
  readonly folder: string;
  readonly exitCode: number;
  /** The same for all programs of one pipe. */
  readonly pipe: string;
  readonly words: readonly string[];
  /** In a loop it may have run more than once. */
  readonly ran: readonly RunTime[];
}

export const ALWAYS: RunTime = { from: 0, to: Number.MAX_SAFE_INTEGER };
/** They may leave before the program in front of them has ended, which would then end with an error of its own. */
const READERS = ['head', 'grep', 'sed', 'awk'];
const TOLD = '\x1e';
/** More would not fit at the end of a long stderr. */
const TOLD_BYTES = 16_000;
const quoted = (text: string) => `'${text.replaceAll("'", "'\\''")}'`;

/** What bash reads first. Each end is one note: its code, its pipe, from when to when it ran, its folder, and the part as typed. */
const PART_NOTES = `
__runs=\${BASH_ENV%/*}; unset BASH_ENV
# __id: this shell. __n: the number of its pipe. __parts: the programs of that pipe. __from: since when it runs.
# __open: more of them follow. __first: it begins with a program, not with a loop. __sub, __deep: how many subshells and
# functions stand around it. __jobs: what runs beside the line, __job: the last of them. __bad: what has failed so far.
__id=0 __n=0 __sub=0 __deep=1 __open= __first= __parts=() __job= __jobs=() __bad=$'\\n' __alone= __from=

# While bash starts a pipe, its ends lie at the next free numbers for open files.
__free() { __fd=$(($1 + 1)); while [[ -e /dev/fd/$__fd ]]; do __fd=$((__fd + 1)); done; }
__free 2; __a=/dev/fd/$__fd; __free $__fd; __b=/dev/fd/$__fd; __free $__fd; __c=/dev/fd/$__fd

# Notes that part $1 has ended with code $2. Of what passed only tests count, and what had failed before.
__say() {
  local part=$1 key=
  [[ $part == *'<<'*$'\\n'* ]] && part=\${part%%$'\\n'*}
  key="$PWD $part"$'\\n'
  if [[ $__bad == *$'\\n'"$key"* ]]; then
    # Of a long loop so many are enough.
    [[ $2 == 0 || $__n -lt 99 ]] || return
    [[ $2 != 0 ]] || __bad=\${__bad/$'\\n'"$key"/$'\\n'}
  elif [[ $2 != 0 ]]; then __bad+=$key
  else __tests "$part" || return
  fi
  printf -v key '\\036%s\\t%s\\t%s\\t%s\\t%s\\t%s' "$2" "$__id.$__n\${3-}" "$__from" "\${EPOCHREALTIME-}" "$PWD" "\${part::2000}"
  printf %s "$key" >>"$__runs/notes"
}

# A pipe begins, or a part without one. The clock of the files may stand still for some milliseconds: until it goes on, what
# this part writes would look as old as what the one before it wrote.
__start() {
  local try=0
  __n=$((__n + 1)) __first=1 __parts=() __from=\${EPOCHREALTIME-}
  [[ $__n -lt 99 ]] || return
  : >|"$__runs/before"
  for ((; try < 999; try++)); do : >|"$__runs/now"; [[ $__runs/now -nt $__runs/before ]] && break; done
}

# Notes the programs of the pipe that has ended. $@: their codes, also those of loops in it.
__ended() {
  local count=\${#__parts[@]} at=0 code=0 alone=
  if [[ -e $__runs/$__id.$__n ]]; then
    read -rd '' alone <"$__runs/$__id.$__n"
    local __from=\${alone%% *}
    [[ ! $alone ]] || __say "\${alone#* }" "\${!#}"
    return
  fi
  for ((at = 0; at < count; at++)); do
    code=$(($# - count + at + 1))
    [[ $at == 0 && $__first ]] && code=1
    [[ $code -lt 1 ]] && continue
    [[ ! -e $__runs/cut.$__id.$__n ]] || __tests "\${__parts[at]}" || continue
    __say "\${__parts[at]}" "\${!code}"
  done
}

# The line waits for its jobs: only now their ends are known.
__wait() {
  local job=
  for job in \${__jobs[@]+"\${__jobs[@]}"}; do wait "\${job%% *}"; __say "\${job#* }" $? '&'; done
  __jobs=()
}

# Bash calls this before each part, with the codes of the pipe before it and \`$_\`.
__part() {
  local a= b= c= on=
  case \${FUNCNAME[1]-} in __*|head|grep|sed|awk) return;; esac
  # The first program of a pipe finds both ends of the next one, the last only that which it reads from.
  [[ -p $__a ]] && a=1; [[ -p $__b ]] && b=1; [[ -p $__c ]] && c=1
  [[ $c || $a != "$b" ]] && on=1
  if [[ $BASH_SUBSHELL != "$__sub" ]]; then
    # A subshell for one program becomes that program, and can't tell its end. Then the shell around it does.
    if [[ ! $__open && \${__parts[*]-} != *"\${BASH_COMMAND%% *}"* ]]; then
      __ended "\${@:1:$#-1}"; __alone=$__runs/$__id.$__n; printf %s "\${EPOCHREALTIME-} $BASH_COMMAND" >|"$__alone"
    fi
    __sub=$BASH_SUBSHELL __id=$__id.$__n.$RANDOM __n=0 __parts=() __jobs=() __job=\${!-}
    trap '{ __end || :; } 2>/dev/null' EXIT
  elif [[ \${#FUNCNAME[@]} -gt $__deep ]]; then __parts=()
  elif [[ ! $__open || ! $on ]]; then
    # A \`<(…)\` has a number like a job.
    if [[ \${!-} == "$__job" || \${__parts[*]-} == *'<('* || \${__parts[*]-} == *'>('* ]]; then __ended "\${@:1:$#-1}"
    else __jobs+=("$! \${__parts[*]-}"); fi
    __job=\${!-} __parts=()
  fi
  __deep=\${#FUNCNAME[@]}
  if [[ \${#__parts[@]} == 0 ]]; then __start; [[ $on ]] && __first=; fi
  __open=; [[ $a && $b ]] && __open=1
  case $BASH_COMMAND in
    'for '*|'case '*|'select '*|'eval '*|'. '*|'source '*) __parts=();;
    wait) __parts=(); __wait;;
    *) __parts+=("$BASH_COMMAND");;
  esac
}

# Runs a reader, and then takes in what it has left unread.
__reads() {
  local code=0
  command "$@" || code=$?
  [[ ! -p /dev/stdin ]] || __rest >/dev/null 2>&1
  return $code
}

__end() { trap - DEBUG; [[ ! $__alone ]] || : >|"$__alone"; }
trap '{ __end || :; } 2>/dev/null' EXIT; set -T
trap '{ __part "\${PIPESTATUS[@]}" "$_" || : "$_"; } 2>/dev/null' DEBUG`;

/** A call as a pattern of the shell for what was typed: `*'npx tsc -b'*`. */
function patternOf(words: readonly string[]): string {
  const { program = '', rest = [] } = programCallsIn(words).at(-1) ?? {};
  const end = rest.findIndex((word) => !/^[\w./@+:=,-]+$/.test(word));
  return `*${quoted([program, ...(end < 0 ? rest : rest.slice(0, end))].join(' '))}*`;
}

/** The line as `shell` gets it. Bash runs it, which takes all that is written for `sh`; what is written for zsh it may not. */
export function withPartNotes(line: string, shell: string): string {
  if (shell === 'zsh') return line;
  const calls = callsIn(line);
  const [runs, deeds] = (['RUN', 'DEED'] as const).map((kind) => {
    const patterns = calls.filter((words) => kindOf(words) === kind).map(patternOf);
    return [...new Set(patterns)].join('|') || "''";
  });
  const isCut = calls.length > 1 && /\|/.test(withoutQuoted(line).replaceAll('||', ''));
  const notes = [
    `__tests() { case $1 in ${runs}) ;; *) return 1;; esac; }`,
    `__rest() { case \${__parts[*]-} in ${runs}) cat;; ${deeds}) command timeout 3 cat || : >|"$__runs/cut.$__id.$__n";; esac; }`,
    ...(isCut ? READERS.map((name) => `${name}() { __reads ${name} "$@"; }`) : []),
    // To `sh`, "\n" in an `echo` is a line break.
    ...(shell === 'bash' ? [] : ['shopt -s xpg_echo']),
    PART_NOTES,
  ];
  return [
    'if __runs=$(mktemp -d "$TMPDIR/.runs-XXXXXX" 2>/dev/null) && command -v bash >/dev/null; then',
    `printf %s ${quoted(notes.join('\n'))} >"$__runs/env"`,
    `BASH_ENV=$__runs/env bash -c ${quoted(line)} ${shell}; __code=$?`,
    `[ ! -e "$__runs/notes" ] || { printf '\\036'; tail -c ${TOLD_BYTES} "$__runs/notes"; } >&2`,
    'rm -r "$__runs"; exit $__code; fi',
    line,
  ].join('\n');
}

/** An older bash doesn't tell the time. Then the part may have run as long as the whole line. */
const secondsOf = (text = '') => Number(text.replace(',', '.'));

/** What bash has noted of the parts of a line, taken out of stderr again. */
export function readPartNotes(output: unknown): { stderr: string; parts: readonly NotedPart[] } {
  const [stderr = '', ...told] = textOf(output).split(TOLD);
  const parts = new Map<string, NotedPart>();
  for (const each of told) {
    const [code, pipe = '', from, to, folder, ...typed] = each.split('\t');
    if (folder === undefined || typed.length === 0) continue;
    // `out=$(npm test)`
    const command = typed.join('\t').replace(/^\w+="?\$\((.*)\)"?$/s, '$1');
    const key = `${folder}\n${command}`;
    const { ran = [] } = parts.get(key) ?? {};
    // A part that passes at last has not failed. In a loop each `node send.js $month` is another one.
    if (command.includes('$') && code === '0' && ran.length > 0) continue;
    parts.delete(key);
    parts.set(key, {
      ...{ command, folder, exitCode: Number(code), pipe, words: callsIn(command)[0] ?? [] },
      ran: [...ran, { from: secondsOf(from), to: secondsOf(to) || ALWAYS.to }],
    });
  }
  return { stderr, parts: [...parts.values()] };
}
