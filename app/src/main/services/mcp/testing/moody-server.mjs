// A tool server that misbehaves on request. Arguments: a file in which it notes each start, then its mood.
//   hang: never answers, ignores a polite signal and has a child   late: as hang, at its first start only
import { spawn } from 'node:child_process';
import { appendFileSync, readFileSync } from 'node:fs';
import { createInterface } from 'node:readline';

const [startsFile, mood] = process.argv.slice(2);
appendFileSync(startsFile, 'x');

const say = (line) => process.stdout.write(`${line}\n`);
// As careless as real servers: a schema without properties, a list of nothing, a type that nobody knows.
const noInput = { type: 'object' };
const oddInput = { type: 'object', properties: { labels: { type: 'array' } }, required: ['labels', 'gone'] };
const wrongInput = { type: 'object', properties: { when: { type: 'date' } } };
const PAGES = {
  first: {
    tools: [{ name: 'a.b', inputSchema: noInput }, { description: 'No name' }],
    nextCursor: 'second',
  },
  second: {
    tools: [
      { name: 'a_b', inputSchema: oddInput },
      { name: 'n'.repeat(60) },
      { name: 'die' },
      { name: 'answer' },
      { name: 'wrong', inputSchema: wrongInput },
    ],
  },
};

function answer({ method, params }) {
  if (method === 'initialize')
    return {
      protocolVersion: params.protocolVersion,
      capabilities: { tools: {} },
      serverInfo: { name: 'moody', version: '1' },
    };
  if (method === 'tools/list') return PAGES[params.cursor ?? 'first'];
  return params.name === 'die' ? process.exit(1) : params.arguments;
}

if (mood === 'hang' || (mood === 'late' && readFileSync(startsFile, 'utf8') === 'x')) {
  process.stderr.write(`Starting with ${process.env.KEY}`);
  process.on('SIGTERM', () => undefined);
  spawn(process.execPath, ['-e', 'process.on("SIGTERM", () => {}); setInterval(() => {}, 1000)', startsFile]);
} else {
  say('Welcome!');
  createInterface({ input: process.stdin }).on('line', (line) => {
    const message = JSON.parse(line);
    if ('id' in message) say(JSON.stringify({ jsonrpc: '2.0', id: message.id, result: answer(message) }));
  });
}
