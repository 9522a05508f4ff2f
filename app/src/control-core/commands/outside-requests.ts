// Whether a line itself asks another machine. The effect reader counts such a word wherever it stands, also as the text
// that `sed -i s/fetch/load/` replaces or the name of a test; here it has to be what is run.
import effects from '../../../data/control/step-effect-words.json' with { type: 'json' };
import verbs from '../../../data/control/step-verb-words.json' with { type: 'json' };
import { subcommandOf } from './installers.ts';
import { ADDRESS_HERE } from './local-requests.ts';
import { type ProgramCall, programCallsOf } from './program-walk.ts';
import { withoutQuoted } from './shell-quoting.ts';
import { readStepEffectSignals } from './step-effect-signals.ts';

const OUTBOUND = new Set(effects.outbound);
/** `node -e`, `python3 -c`, `deno eval` */
const INLINE_CODE = /^(?:-[a-zA-Z]*[cepr]|--?eval|--print|eval)$/;

/** What these print comes from the packages' registry. Without it pip calls nothing outdated. */
const REGISTRY_QUESTION =
  /^(?:(?:p?npm|yarn(?: npm)?) (?:audit|info|search|show|view)|(?:p?npm|yarn|bun|bundle|cargo|composer|gem) outdated|(?:\S+ )?pip3? (?:index|list (?:.* )?(?:-o|--outdated))|cargo search)(?: |$)/;
const asksRegistry = ({ program, rest }: ProgramCall): boolean =>
  REGISTRY_QUESTION.test([program, ...subcommandOf(rest)].join(' '));

const BACKGROUND = /\s&(?=[\s)]|$)/;

/** Flags of curl that hand something over, or name what is to be done. */
const SENDS = /^(?:-[sSfik]*[dFTX]|--(?:data|form|json|upload-file|request|url-query))/;

type RequestReach = 'NONE' | 'THIS_MACHINE' | 'OUTSIDE';

/** THIS_MACHINE: the line does nothing but read, and asks an address of this machine. */
export function requestReach(line: string): RequestReach {
  const { effectState } = readStepEffectSignals(line);
  const calls = programCallsOf(line) ?? [];
  if (effectState === 'READ_ONLY' && !calls.some(asksRegistry))
    return calls.some(({ program }) => program === 'curl') ? 'THIS_MACHINE' : 'NONE';
  const requests = calls.filter(asksOutside);
  // A server that the same line has started is reached without any network.
  const asksOwnServer =
    BACKGROUND.test(line) && requests.every(({ rest }) => rest.some((word) => ADDRESS_HERE.test(word)));
  return requests.length > 0 && !asksOwnServer ? 'OUTSIDE' : 'NONE';
}

/** Whether a line asks only servers of this machine, for what they show, and has started none of them itself. */
export function onlyFetchesHere(line: string): boolean {
  const requests = (programCallsOf(line) ?? []).filter(asksOutside);
  const fetchesHere = ({ program, rest }: ProgramCall) =>
    program === 'curl' &&
    rest.some((word) => ADDRESS_HERE.test(word)) &&
    !rest.some((word) => SENDS.test(word));
  return requests.length > 0 && !BACKGROUND.test(line) && requests.every(fetchesHere);
}

/** Whether nothing of the line would be done without the download that it begins with. `pip list --outdated` tries for minutes. */
export function hangsOnDownload(line: string): boolean {
  // A wrapper such as `timeout` has no words of its own.
  const calls = programCallsOf(line) ?? [];
  const first = calls.find(({ program, rest }) => rest.length > 0 && !effects.reading.includes(program));
  if (!first || !(/^(?:curl|wget)$/.test(first.program) || asksRegistry(first))) return false;
  // `curl … ; echo`: what runs all the same says nothing by itself.
  const onlyAsks = calls.every(({ program }) => /^(?:curl|wget|echo|printf|jq|sleep)$/.test(program));
  return onlyAsks || !/;|\|\||\n/.test(withoutQuoted(line));
}

function asksOutside(call: ProgramCall): boolean {
  const { program, rest } = call;
  if (effects.reading.includes(program)) return false;
  const isCode = verbs.stdinInterpreters.includes(program) && rest.some((word) => INLINE_CODE.test(word));
  if (isCode) return readStepEffectSignals(rest.join(' ')).outboundWords > 0;
  const [verb = ''] = subcommandOf(rest);
  // As for a `git bisect` in /tmp: another machine's name comes with a colon, or from a variable.
  const isOwnCopy = program === 'git' && verb === 'clone' && !rest.some((word) => /[:$`]/.test(word));
  return OUTBOUND.has(program) || (OUTBOUND.has(verb) && !isOwnCopy) || asksRegistry(call);
}
