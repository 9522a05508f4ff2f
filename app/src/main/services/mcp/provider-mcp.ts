// The outside tools of a turn of a model by key: the workspace's window, the person's servers, the person's skills.
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { messageOf } from '../../../shared/errors.ts';
import { providerAgent } from '../../../shared/provider-agent.ts';
import { recordOf, textOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { warn } from '../../core/log.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import { sliceUnicodeChunk } from '../../core/text.ts';
import { missingNotes } from '../engines/tool-labels.ts';
import { takeBeside } from '../permissions/permissions.ts';
import type {
  OfferedTool,
  OutsideContext,
  OutsideTools,
  ToolInput,
  ToolResult,
  TurnHands,
} from '../providers/tools/tool-types.ts';
import type { Mcp } from './mcp.ts';
import { judgeCall, refusedWord, stepFieldsOf } from './mcp-call-judge.ts';
import type { Connection } from './mcp-client.ts';
import type { McpPool } from './mcp-pool.ts';
import { skillTools } from './provider-skills.ts';
import { failedCall, resultOf } from './tool-result.ts';

/** The longest function name that the providers take. */
const NAME_MAX = 64;
const DIGEST_CHARS = 8;
const DESCRIPTION_MAX = 1_024;

interface OutsideDeps {
  readonly mcp: Pick<Mcp, 'enabledServers' | 'serverLabel' | 'toolLabel' | 'isReadOnlyTool'>;
  readonly pool: Pick<McpPool, 'connectedServers'>;
  /** Null while the person's switch is off. */
  computerTools(turn: Pick<OutsideContext, 'send'>): TurnHands | null;
}

/**
 * Empty and undefined parts are dropped, so a result without a remark from the card gets no
 * trailing blank lines.
 */
const joined = (...texts: readonly (string | undefined)[]): string => texts.filter(Boolean).join('\n\n');

/**
 * Keeps the tool's own name beside its connection, because the name offered to the model may be
 * cleaned or cut and cannot be turned back into it.
 */
interface ServerTool {
  readonly server: Connection;
  readonly tool: string;
}

/**
 * The first tool with a cleaned name keeps it plain; a later namesake, or a name over 64
 * characters, is cut to 55 and gets an underscore and 8 digest characters. The digest is taken
 * from the uncleaned names, so `a.b` and `a_b` differ, and the zero character keeps the border
 * between server and tool.
 */
function functionName(server: string, tool: string, taken: { has(name: string): boolean }): string {
  const name = `mcp__${server}__${tool}`.replace(/[^\w-]/g, '_');
  if (name.length <= NAME_MAX && !taken.has(name)) return name;
  return `${name.slice(0, NAME_MAX - DIGEST_CHARS - 1)}_${sha256Hex(`${server}\0${tool}`).slice(0, DIGEST_CHARS)}`;
}

/** A name belongs to the first part that handles it. */
function joinTools(given: readonly (TurnHands | null | false)[]): TurnHands | null {
  // A part that is null or false, because it is switched off or has nothing to offer, drops out
  // here. With none left the caller gets null, not an empty set.
  const parts = given.flatMap((part) => part || []);
  const partOf = (name: string) => parts.find((part) => part.handles(name));
  if (parts.length === 0) return null;
  return {
    specs: parts.flatMap(({ specs }) => specs),
    handles: (name) => partOf(name) !== undefined,
    label: (name, input) => partOf(name)?.label(name, input) ?? name,
    run: (name, input) => partOf(name)?.run(name, input) ?? failedCall(`no tool ${name}`),
    screen: (name) => partOf(name)?.screen?.(name) === true,
  };
}

export function createOutsideTools({ mcp, pool, computerTools }: OutsideDeps): OutsideTools {
  // The service answers with an empty string when the server has no label, so `||` is needed here:
  // `??` would keep the empty text.
  const mcpLabel = ({ server, tool }: ServerTool) =>
    mcp.toolLabel(server.name, tool) || t('main.prov.step.tool', { name: `${server.name}.${tool}` });

  /** Those that have had a turn: each may have other servers switched off. */
  const agents = new Set<string>();

  // The order matters: the call is judged, then noted with `beginOutside`, and only then sent to
  // the server. A refusal returns before anything is sent.
  async function runCall(turn: OutsideContext, entry: ServerTool, input: ToolInput): Promise<ToolResult> {
    const { server, tool } = entry;
    // Built from the uncleaned names, so it can differ from the name the model used: `a.b` on the
    // server `odd` is `mcp__odd__a.b` here and `mcp__odd__a_b` in the offer.
    const callName = `mcp__${server.name}__${tool}`;
    const call = { callName, input, label: mcpLabel(entry), readOnly: mcp.isReadOnlyTool(server.name, tool) };
    const fields = stepFieldsOf(turn, call);
    let finish: ((ok: boolean) => void) | undefined;
    let word: string | null;
    try {
      word = await judgeCall(turn, call, fields);
      if (!word) finish = turn.io.taskTools.beginOutside(fields.requestId, callName, input);
    } catch (error) {
      // An error while judging or noting counts as a refusal: `word` is set, so the call does not
      // run. The message passes through `redactSecrets` before it is logged.
      warn('[provider-mcp] a call was not judged:', redactSecrets(messageOf(error)));
      word = refusedWord();
    }
    if (word) return { ok: false, text: word, heldByDoor: true };
    // A rejected call becomes a failed result, so `finish` still closes the step and the model
    // gets a text to go on with.
    const result = await server.call(tool, input, turn.signal).then(
      (answer) => resultOf(answer, turn.vision),
      (error) => failedCall(messageOf(error)),
    );
    finish?.(result.ok);
    // Masks error texts as well as answers, since either can repeat a value that the server was
    // started with.
    return { ...result, text: server.mask(result.text) };
  }

  async function userMcpTools(turn: OutsideContext): Promise<TurnHands | null> {
    const table = new Map<string, ServerTool>();
    const specs: OfferedTool[] = [];
    const agent = providerAgent(turn.providerId);
    agents.add(agent);
    // The agent was added just above, so its own servers are among these. Earlier agents stay in
    // the set, and their lists are read anew at each turn. `map` calls the method without its
    // object, so it must not rely on `this`.
    const inUse = [...agents].map(mcp.enabledServers);
    const wanted = mcp.enabledServers(agent);
    const connected = await pool.connectedServers(wanted, inUse);
    // A server that did not connect costs only its own tools: it is reported to the turn, and the
    // others are still offered.
    const missing = Object.keys(wanted ?? {}).filter((name) => !connected.some((one) => one.name === name));
    for (const note of missingNotes(missing)) turn.send(note);
    for (const server of connected) {
      for (const { name: tool, description: told, inputSchema } of server.tools) {
        if (typeof tool !== 'string') continue;
        // `table` also serves as the set of taken names, so each tool must be entered before the
        // next one is named.
        const name = functionName(server.name, tool, table);
        const description = sliceUnicodeChunk(textOf(told) || tool, 0, DESCRIPTION_MAX).content;
        table.set(name, { server, tool });
        specs.push({
          type: 'function',
          function: { name, description, parameters: recordOf(inputSchema) },
          server: mcp.serverLabel(server.name),
        });
      }
    }
    if (specs.length === 0) return null;
    return {
      specs,
      handles: (name) => table.has(name),
      // The cast holds because `joinTools` picks a part only after its `handles` has found the
      // name in the table.
      label: (name) => mcpLabel(table.get(name) as ServerTool),
      async run(name, input) {
        const result = await runCall(turn, table.get(name) as ServerTool, input);
        // What the person wrote on the card is there only after `runCall`, so it is taken
        // afterwards and put behind the result, also when the call was refused.
        return { ...result, text: joined(result.text, takeBeside(turn.instanceId)) };
      },
    };
  }

  // The order decides who gets a name that two parts handle: computer tools, then servers, then
  // skills. If the servers fail as a whole, the other parts remain.
  return async (turn, wanted) =>
    joinTools([
      wanted.computer && computerTools(turn),
      wanted.mcp && (await userMcpTools(turn).catch(() => null)),
      wanted.mcp && skillTools(turn.providerId),
    ]);
}
