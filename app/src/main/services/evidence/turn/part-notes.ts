// A line of many parts ends with the code of its last one. So bash itself notes how each has ended: before it begins a part,
// it knows the codes of the one before, and of all that stood in its pipe. The line notices nothing of that.

/**
 * Bash calls `__part` before each part, with those codes and `$_`. For the programs of one pipe it does so before any of them
 * has ended: then the ends of the pipe are open here. A subshell, a function and `eval` first tell the codes of what stood before
 * them. Of what passed only tests are noted, and what had failed before: a run that passes at last has not failed.
 */
export const PART_NOTES = `
__runs=\${BASH_ENV%/*}; unset BASH_ENV; __id=0 __n=0 __sub=0 __deep=2 __open= __first= __parts=() __job= __jobs=() __bad=$'\\n' __no= __watch= __alone= __from=
__free() { __fd=$(($1 + 1)); while [[ -e /dev/fd/$__fd ]]; do __fd=$((__fd + 1)); done; }
__free 2; __a=/dev/fd/$__fd; __free $__fd; __b=/dev/fd/$__fd; __free $__fd; __c=/dev/fd/$__fd
__say() {
  local part=$1 name= rest= values= key= job=\${3-}
  [[ $part == *'<<'*$'\\n'* ]] && part=\${part%%$'\\n'*}
  rest=$part
  while [[ $rest =~ [$][{]?([A-Za-z_][A-Za-z_0-9]*)(.*) ]]; do
    name=\${BASH_REMATCH[1]} rest=\${BASH_REMATCH[2]}; values+=" \${!name-}"
  done
  for name in \${__jobs[@]+"\${__jobs[@]}"}; do
    [[ $part == 'wait '* && " $part$values " == *" \${name%% *} "* ]] && part=\${name#* } job='&'
  done
  key="$PWD $part\${values::200}"$'\\n'
  if [[ $__bad == *$'\\n'"$key"* ]]; then
    [[ $2 == 0 ]] || return
    __bad=\${__bad/$'\\n'"$key"/$'\\n'}
  elif [[ $2 != 0 ]]; then
    [[ \${#__bad} -lt 9999 ]] || __bad=$'\\n'
    __bad+=$key __watch=1
  else
    __tests "$part" || return
  fi
  printf -v key '\\036%s\\t%s\\t%s\\t%s\\t%s\\t%s\\t%s' "$2" "$__id.$__n$job" "$__from" "\${EPOCHREALTIME-}" "$PWD" "\${values::200}" "\${part::2000}"
  printf %s "$key" >>"$__runs/notes"
}
__start() {
  local try=0
  __n=$((__n + 1)) __first=1 __parts=() __from=\${EPOCHREALTIME-}
  [[ $__n -lt 99 ]] || return
  : >|"$__runs/before"
  for ((; try < 999; try++)); do : >|"$__runs/now"; [[ $__runs/now -nt $__runs/before ]] && break; done
}
__ended() {
  local count=\${#__parts[@]} at=0 code=0 alone=
  __no=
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
    case \${__parts[at]} in
      '['*|'(('*) [[ \${!code} == 0 ]] || __no=\${__parts[at]};;
      *) __say "\${__parts[at]}" "\${!code}";;
    esac
  done
}
__wait() {
  local job=
  for job in \${__jobs[@]+"\${__jobs[@]}"}; do wait "\${job%% *}"; __say "\${job#* }" $? '&'; done
  __jobs=()
}
__begin() {
  local a= b= c= on=
  [[ -p $__a ]] && a=1; [[ -p $__b ]] && b=1; [[ -p $__c ]] && c=1
  [[ $c || $a != "$b" ]] && on=1
  if [[ $BASH_SUBSHELL != "$__sub" ]]; then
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
    __job=\${!-}
    __parts=()
  fi
  __deep=\${#FUNCNAME[@]}
  if [[ \${#__parts[@]} == 0 ]]; then __start; [[ $on ]] && __first=; fi
  __open=; [[ $a && $b ]] && __open=1
}
__part() {
  case \${FUNCNAME[1]-} in __*|head|grep|sed|awk) return;; esac
  if [[ $1$# == 02 && ! $__open$__watch && $BASH_SUBSHELL == "$__sub" && \${#FUNCNAME[@]} < $__deep && \${!-} == "$__job" && ! -p $__a ]]; then
    __start; __no=
  else __begin "$@"; fi
  case $BASH_COMMAND in
    'for '*|'case '*|'select '*|'eval '*|'. '*|'source '*) __parts=();;
    wait) __parts=(); __wait;;
    *) __parts+=("$BASH_COMMAND");;
  esac
}
__reads() {
  local code=0
  command "$@" || code=$?
  [[ ! -p /dev/stdin ]] || __rest >/dev/null 2>&1
  return $code
}
__end() { trap - DEBUG; [[ ! $__alone ]] || : >|"$__alone"; [[ ! $__no ]] || __say "$__no" 1; }
trap '{ __end || :; } 2>/dev/null' EXIT; set -T
trap '{ __part "\${PIPESTATUS[@]}" "$_" || : "$_"; } 2>/dev/null' DEBUG`;
