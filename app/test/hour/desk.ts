// The desk between the agent programs and the doubles of their services. Whoever sits there is the model: each request
// waits for a move, and the double says that move in its service's own protocol.
import { appendFileSync } from 'node:fs';
import type { ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { parseRecord, textOf } from '../../src/shared/values.ts';
import { type Heard, type OfferedTool, type Seat, think } from '../doubles/mind.ts';
import type { ScriptedCall } from '../doubles/tool-script.ts';
import { serve } from '../loopback-service.ts';

interface Double {
  readonly url: string;
  readonly seat: Seat;
}

type Move = ScriptedCall | string;

export interface Turn {
  readonly engine: string;
  readonly body: Readonly<Record<string, unknown>>;
  readonly conversation: readonly Heard[];
  readonly tools: readonly OfferedTool[];
  /** The program no longer waits for it, as after "Stop". */
  isGone: boolean;
  /** The final answer. */
  say(text: string): Promise<void>;
  /** Calls a tool by its short name, such as `Read` or `varnolt_file_edit`. */
  call(name: string, input: object | string, say?: string): Promise<void>;
  /** Several calls in one answer. */
  calls(list: readonly (readonly [name: string, input: object | string])[], say?: string): Promise<void>;
}

/** The programs' own probes find a dead line within a minute. */
const NOTICED_MS = 60_000;

export type Line = 'well' | 'cut' | 'silent' | number;

/** Codex offers its own models most tools only inside a script. */
function movesTo(tools: readonly OfferedTool[], list: readonly (readonly [string, object | string])[]) {
  const find = (name: string) =>
    tools.findLast((tool) => tool.name === name || tool.name.endsWith(`__${name}`));
  return list.map(([name, input]): ScriptedCall => {
    const tool = find(name);
    if (!tool) throw new Error(`No tool ${name}. There are ${tools.map((each) => each.name).join(', ')}`);
    if (!tool.isInScript)
      return { name: tool.name, input, ...(tool.namespace && { namespace: tool.namespace }) };
    const called = `const r = await tools.${tool.name}(${JSON.stringify(input)});`;
    return { name: 'exec', input: `${called}\ntext(r.output ?? r.content?.[0].text ?? r);` };
  });
}

export function createDesk(log: string) {
  const waiting: Turn[] = [];
  const desk = {
    waiting,
    /** What becomes of requests: a number is a status, such as 529. */
    line: 'well' as Line,
    /** Ends what is under way, as a lost connection does. */
    drop: () => {
      for (const response of open) response.destroy();
    },
    stand,
  };
  const open = new Set<ServerResponse>();
  let lastMove: Promise<unknown> = Promise.resolve();

  /** Puts the desk in front of a double, and answers its address. */
  async function stand(engine: string, { url, seat }: Double) {
    async function pass(path: string, method: string, headers: HeadersInit, sent: string, move?: Move) {
      // One at a time: the double's seat takes one mind.
      const reply = lastMove.then(async () => {
        if (move !== undefined) seat.mind = () => move;
        const body = method === 'GET' ? null : sent;
        return fetch(url + path, { method, headers, body }).finally(() => {
          delete seat.mind;
        });
      });
      lastMove = reply.catch(() => undefined);
      return reply;
    }

    return serve(async (request, response, sent) => {
      open.add(response);
      response.once('close', () => open.delete(response));
      if (desk.line === 'cut') return response.destroy();
      if (desk.line === 'silent') {
        setTimeout(() => response.destroy(), NOTICED_MS).unref();
        return undefined;
      }
      if (typeof desk.line === 'number') {
        const error = { type: 'overloaded_error', message: 'Overloaded' };
        return response
          .writeHead(desk.line, { 'content-type': 'application/json' })
          .end(JSON.stringify({ type: 'error', error }));
      }
      const body = parseRecord(sent) ?? {};
      const move = /count_tokens/.test(request.url ?? '') ? undefined : await moveFor(body, response);
      if (response.destroyed) return undefined;
      const { host: _, connection, 'content-length': length, ...headers } = request.headers;
      const reply = await pass(request.url ?? '', textOf(request.method), headers as HeadersInit, sent, move);
      const {
        'content-length': size,
        'transfer-encoding': coding,
        ...told
      } = Object.fromEntries(reply.headers);
      response.writeHead(reply.status, told);
      if (!reply.body) return response.end();
      return pipeline(Readable.fromWeb(reply.body as never), response).catch(() => undefined);
    });

    function moveFor(body: Turn['body'], response: ServerResponse): Promise<Move | undefined> {
      let heard: readonly Heard[] | undefined;
      let tools: readonly OfferedTool[] = [];
      think(
        {
          mind: (conversation, offered) => {
            [heard, tools] = [conversation, offered];
            return undefined;
          },
        },
        body,
      );
      // A program's own errand, such as a title.
      if (!heard) return Promise.resolve(undefined);
      const conversation = heard;
      return new Promise((resolve) => {
        const leave = () => waiting.includes(turn) && waiting.splice(waiting.indexOf(turn), 1);
        /** Done when the double has said it. */
        const make = async (move: Move) => {
          if (turn.isGone) throw new Error('Nobody waits for this answer any more');
          leave();
          appendFileSync(log, `${engine} model: ${JSON.stringify(move)}\n`);
          resolve(move);
          await new Promise((done) => response.once('close', done));
        };
        const turn: Turn = {
          ...{ engine, body, conversation, tools },
          isGone: false,
          say: make,
          call: (name, input, say) => turn.calls([[name, input]], say),
          calls(list, say = '') {
            const [first, ...also] = movesTo(tools, list);
            return first ? make({ ...first, say, also }) : Promise.reject(new Error('No call'));
          },
        };
        waiting.push(turn);
        response.once('close', () => {
          turn.isGone = true;
          leave();
          resolve(undefined);
        });
      });
    }
  }
  return desk;
}
