// A model that answers by what it has heard, in place of a script. All three doubles hand it the same view.
import { listOf, recordOf, textOf } from '../../src/shared/values.ts';
import type { ScriptedCall } from './tool-script.ts';

export interface Heard {
  /** The workspace's own words come as the person's, too. */
  readonly from: 'person' | 'tool' | 'model';
  readonly text: string;
}

export interface OfferedTool {
  readonly name: string;
  readonly namespace?: string;
  readonly description?: string;
  /** Codex offers its own models nearly every tool only inside a script for the tool `exec`. */
  readonly isInScript?: true;
}

/** Gives the next call or the final answer; nothing leaves the request to the double's marks. */
export type Mind = (
  conversation: readonly Heard[],
  tools: readonly OfferedTool[],
) => ScriptedCall | string | undefined;

/** The place in a double where a test puts a mind. */
export interface Seat {
  mind?: Mind;
  /** Answers a program's own errand, which comes without tools; nothing leaves it to the usual answer. */
  errand?: (message: string) => string | undefined;
}

/** The task of a Codex sub-agent is sealed: only its service reads it. */
const textIn = (content: unknown): string =>
  textOf(content) ||
  listOf(content)
    .map(recordOf)
    .map(({ text, encrypted_content }) => textOf(text ?? encrypted_content))
    .join('\n');

function heardIn(entry: unknown): Heard[] {
  const { role, type, content, output } = recordOf(entry);
  if (role === 'assistant' || /_call$/.test(textOf(type))) return [{ from: 'model', text: textIn(content) }];
  if (role === 'tool' || /_call_output$/.test(textOf(type)))
    return [{ from: 'tool', text: textIn(content ?? output) }];
  if (type === 'agent_message') return [{ from: 'person', text: textIn(content) }];
  if (role !== 'user') return [];
  if (typeof content === 'string') return [{ from: 'person', text: content }];
  return listOf(content)
    .map(recordOf)
    .map((part) =>
      part.type === 'tool_result'
        ? { from: 'tool', text: textIn(part.content) }
        : { from: 'person', text: textOf(part.text) },
    );
}

function offeredIn(tool: unknown, namespace = ''): OfferedTool[] {
  const { name, description, tools } = recordOf(recordOf(tool).function ?? tool);
  if (tools) return listOf(tools).flatMap((inner) => offeredIn(inner, textOf(name)));
  const inScript = name === 'exec' ? textOf(description).matchAll(/^### `(\w+)`/gm) : [];
  return [
    { name: textOf(name), description: textOf(description), ...(namespace && { namespace }) },
    ...[...inScript].map(([, inner = '']) => ({ name: inner, isInScript: true as const })),
  ];
}

/** Claude Code lists tools that came in mid-conversation even after it has withdrawn them, and says in a message which are there. */
function loadedLater(entries: readonly unknown[]): Set<string> {
  const names = new Set<string>();
  for (const { role, content } of entries.map(recordOf)) {
    if (role !== 'system') continue;
    for (const { type, tool } of listOf(content).map(recordOf))
      if (type === 'tool_addition') names.add(textOf(recordOf(tool).name));
    const [, withdrawn = ''] = textIn(content).split('tools are no longer available. Do not call them:');
    for (const name of withdrawn.split('\n')) names.delete(name);
  }
  return names;
}

/** What the seated mind makes of a request, in any of the services' protocols. */
export function think({ mind }: Seat, request: object): ReturnType<Mind> {
  const { messages, input, tools } = recordOf(request);
  const entries = listOf(messages ?? input);
  const later = loadedLater(entries);
  const isOffered = ({ defer_loading, name }: Readonly<Record<string, unknown>>) =>
    defer_loading !== true || later.has(textOf(name));
  const offered = [
    ...listOf(tools).map(recordOf).filter(isOffered),
    ...entries.flatMap((entry) => listOf(recordOf(entry).tools)),
  ];
  // A request without tools is a program's own errand, such as a title.
  return offered.length > 0
    ? mind?.(
        entries.flatMap(heardIn),
        offered.flatMap((tool) => offeredIn(tool)),
      )
    : undefined;
}
