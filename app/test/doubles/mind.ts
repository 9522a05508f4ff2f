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
  /** Ends the wait of the Codex double after a final answer. */
  isJudged?: () => boolean;
}

const textIn = (content: unknown): string =>
  textOf(content) ||
  listOf(content)
    .map((part) => textOf(recordOf(part).text))
    .join('\n');

function heardIn(entry: unknown): Heard[] {
  const { role, type, content, output } = recordOf(entry);
  if (role === 'assistant' || /_call$/.test(textOf(type))) return [{ from: 'model', text: textIn(content) }];
  if (role === 'tool' || /_call_output$/.test(textOf(type)))
    return [{ from: 'tool', text: textIn(content ?? output) }];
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

/** What the seated mind makes of a request, in any of the services' protocols. */
export function think({ mind }: Seat, request: object): ReturnType<Mind> {
  const { messages, input, tools } = recordOf(request);
  const entries = listOf(messages ?? input);
  const offered = [...listOf(tools), ...entries.flatMap((entry) => listOf(recordOf(entry).tools))];
  // A request without tools is a program's own errand, such as a title.
  return offered.length > 0
    ? mind?.(
        entries.flatMap(heardIn),
        offered.flatMap((tool) => offeredIn(tool)),
      )
    : undefined;
}
