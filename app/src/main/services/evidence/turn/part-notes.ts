// A line of many parts ends with the code of its last one. So bash itself notes how each has ended: before it begins a part,
// it knows the codes of the one before, and of all that stood in its pipe. The line notices nothing of that.

/** What bash reads first. Each end is one note: its code, its pipe, from when to when it ran, its folder, and the part as typed. */
export const PART_NOTES = `
__runs=\${BASH_ENV%/*}; unset BASH_ENV
__id=0 __n=0 __sub=0 __deep=1 __open= __first= __parts=() __job= __jobs=() __bad=$'\\n' __alone= __from=

# The pipe of a line that is about to run lies at the next free numbers of this shell.
__free() { __fd=$(($1 + 1)); while [[ -e /dev/fd/$__fd ]]; do __fd=$((__fd + 1)); done; }
__free 2; __a=/dev/fd/$__fd; __free $__fd; __b=/dev/fd/$__fd; __free $__fd; __c=/dev/fd/$__fd

# Notes that part $1 has ended with code $2. Of what passed only tests count, and what had failed before.
__say() {
  local part=$1 key=
  [[ $part == *'<<'*$'\\n'* ]] && part=\${part%%$'\\n'*}
  key="$PWD $part"$'\\n'
  if [[ $__bad == *$'\\n'"$key"* ]]; then
    [[ $2 == 0 ]] || return
    __bad=\${__bad/$'\\n'"$key"/$'\\n'}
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

# $@: the codes of the last pipe.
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
