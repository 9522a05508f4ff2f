import { programName, scanEveryCommand } from '../../../control-core/commands/line-scanner.ts';

const MESSAGE_FLAG = /^(?:-[a-z]*m|--message)$/;
const HERE_DOCUMENT = /^\$\(cat <<'(\w+)'\n/;

/** The messages that a line hands to git. They are prose: "Add the /login page" names no place. */
export function gitMessages(line: string): string[] {
  if (!/\bgit\b/.test(line)) return [];
  return (scanEveryCommand(line) ?? [])
    .filter(([program = '']) => programName(program) === 'git')
    .flatMap((words) => words.filter((_, at) => MESSAGE_FLAG.test(words[at - 1] ?? '')))
    .filter(runsNothing);
}

function runsNothing(message: string): boolean {
  const end = HERE_DOCUMENT.exec(message)?.[1];
  if (end === undefined) return !/\$\(|`/.test(message);
  return message.indexOf(`\n${end}\n`) === message.length - end.length - 3;
}
