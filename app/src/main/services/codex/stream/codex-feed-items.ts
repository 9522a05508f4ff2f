import { tellingName } from '../../../../shared/telling-name.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { baseName } from '../../../core/safe/index.ts';
import {
  commandLine,
  lineRuns,
  type StepFiles,
  type StepRuns,
  stepFiles,
  stepFolder,
  toolActKind,
  toolActName,
  toolFiles,
  toolLabel,
  toolRuns,
} from '../../engines/tool-labels.ts';
import type { Frame } from '../server/codex-frames.ts';
import { PICTURE_TOOL } from '../turn/codex-picture-tool.ts';
import { cmdAct, cmdText, codexCmdLabel } from './codex-cmd-labels.ts';
import { mcpCallName } from './codex-item-outcomes.ts';

/** A step as the feed tells it: never an output, a diff or arguments, which may hold secrets. */
interface StepAct extends StepFiles, StepRuns {
  readonly kind: string;
  readonly name: string;
  readonly label: string;
}

export interface StepSpec {
  /** Nothing when there is nothing to show. */
  act(item: Frame): StepAct | undefined;
  /** The server gives no status: the step closes as it opens. */
  readonly instant?: true;
}

/** An item in one of these goes no further. */
export const CODEX_ITEM_TERMINAL: ReadonlySet<unknown> = new Set(['completed', 'failed', 'declined']);

const step = (kind: string, label: string, name = '', ...paths: readonly unknown[]): StepAct => ({
  ...{ kind, name, label },
  ...stepFiles(...paths),
});
const toolKey = (key: string, object = '') => t(`main.tool.${key}`) + object;

export const CODEX_ITEM_STEPS: Readonly<Record<string, StepSpec>> = {
  commandExecution: {
    act({ command, cwd }) {
      const text = cmdText(command);
      const { kind, name, paths = [] } = cmdAct(text);
      return { ...step(kind, codexCmdLabel(text), name, ...paths), ...lineRuns(text), ...stepFolder(cwd) };
    },
  },
  fileChange: {
    act({ changes }) {
      const paths = listOf(changes).map((change) => recordOf(change).path);
      const names = paths.map(tellingName);
      if (names.length === 0) return undefined;
      return step('edit', toolKey('edit', names.join(', ')), names[0], ...paths);
    },
  },
  mcpToolCall: {
    act({ server, tool, arguments: input }) {
      if (tool === PICTURE_TOOL.name && textOf(server).startsWith('varnolt_task_'))
        return lookAct(recordOf(input).path);
      const name = mcpCallName(textOf(server), textOf(tool));
      return toolAct(name, recordOf(input));
    },
  },
  dynamicToolCall: { act: dynamicToolItemAct },
  webSearch: {
    instant: true,
    act(item) {
      const { query, url } = webQuery(item);
      if (url) return step('web', toolKey('webfetch', url));
      // It begins without a word of what it looks for.
      return query ? step('web', toolKey('websearch', query)) : undefined;
    },
  },
  imageView: { instant: true, act: ({ path }) => lookAct(path) },
  imageGeneration: { act: () => step('image', toolKey('drawing')) },
  plan: { instant: true, act: () => step('todo', toolKey('todo')) },
};

/** What a search on the engine's side asked for, or the page it opened. */
export function webQuery({ query, action }: Frame): { query: string; url: string } {
  const { query: asked, url } = recordOf(action);
  return { query: textOf(query) || textOf(asked), url: textOf(url) };
}

const toolAct = (name: string, input: Frame, label = toolLabel(name, input)): StepAct => ({
  ...step(toolActKind(name), label, toolActName(name, input)),
  ...toolFiles(name, input),
  ...toolRuns(name, input),
});

const lookAct = (path: unknown) => step('image', toolKey('read', baseName(path)), baseName(path), path);

/** The workspace's own tools carry the same labels by whatever road they are called. */
function dynamicToolItemAct({ tool, arguments: input }: Frame): StepAct | undefined {
  const name = textOf(tool).trim();
  if (!name) return undefined;
  if (name === PICTURE_TOOL.name) return lookAct(recordOf(input).path);
  if (name === 'varnolt_command') {
    const line = commandLine(recordOf(input));
    return { ...step('cmd', codexCmdLabel(line)), ...lineRuns(line), ...stepFolder(recordOf(input).cwd) };
  }
  const call = mcpCallName('varnolt_task_codex', name);
  const label = toolLabel(call, recordOf(input));
  return toolAct(call, recordOf(input), label === call ? name : label);
}
