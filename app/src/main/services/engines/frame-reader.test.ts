/*
 * Feeds whole lines of JSON to the frame reader, once with each engine's joining function, and
 * compares the frames handed on with an expected list. The two builders shape a piece of text as
 * its engine sends it, so one test body serves both.
 */
import { expect, test } from 'vitest';
import { parseRecord } from '../../../shared/values.ts';
import { joinTextFrames } from '../claude/run/claude-run-io.ts';
import { joinDeltas } from '../codex/server/codex-frames.ts';
import { frameReader } from './frame-reader.ts';

const claude = (place: number, text: string) => ({
  type: 'stream_event',
  event: { type: 'content_block_delta', index: place, delta: { type: 'text_delta', text } },
});
const codex = (place: number, delta: string) => ({
  method: 'item/agentMessage/delta',
  params: { threadId: 't', turnId: 'u', itemId: `${place}`, delta },
});

test.each([
  ['Claude', joinTextFrames, claude, { ...claude(1, 'x'), parent_tool_use_id: 'helper' }],
  ['Codex', joinDeltas, codex, { ...codex(1, 'x'), method: 'item/reasoning/summaryTextDelta' }],
])('%s: only neighbouring pieces of one text in one read are joined', (_, join, piece, other) => {
  const handled: unknown[] = [];
  const read = frameReader({ parse: parseRecord, join, handle: (frame) => void handled.push(frame) });
  const say = (...frames: object[]) =>
    read(Buffer.from(frames.map((frame) => `${JSON.stringify(frame)}\n`).join('')));
  // Pieces a and b share place 0 and become ab. The frame between c and d keeps them apart though
  // both have place 1, because a new frame is compared only with the last one held.
  say(piece(0, 'a'), piece(0, 'b'), piece(1, 'c'), other, piece(1, 'd'));
  // The held frames were emptied when the first read ended, so e can't join d.
  say(piece(1, 'e'));
  expect(handled).toEqual([piece(0, 'ab'), piece(1, 'c'), other, piece(1, 'd'), piece(1, 'e')]);
});
