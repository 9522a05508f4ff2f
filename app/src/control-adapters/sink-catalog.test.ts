import { expect, test } from 'vitest';
import { listRouteBindings } from '../control-core/routes/route-catalog.ts';
import { getSink, listSinks, sinkRefsForTarget } from './sink-catalog.ts';

test('every route has sinks behind its target, and every sink a route', () => {
  const reached = listRouteBindings().flatMap((route) => sinkRefsForTarget(route.targetRef));
  expect(new Set(reached.map(getSink))).toEqual(new Set(listSinks()));
  expect(sinkRefsForTarget('TARGET-USER-RESPONSE-SINK-SET').map((ref) => getSink(ref).sinkId)).toEqual([
    'SINK-CHAT-HISTORY',
    'SINK-CHAT-WINDOW',
    'SINK-OUTBOX-QUEUE',
    'SINK-OVREL-FANOUT',
    'SINK-TURN-DRAFT',
  ]);
});

test('an unknown target, a bare id and a wrong digest are refused', () => {
  expect(() => sinkRefsForTarget('TARGET-ALL')).toThrow(
    expect.objectContaining({ code: 'SINK_TARGET_UNKNOWN' }),
  );
  for (const ref of ['SINK-CHAT-WINDOW', `SINK-CHAT-WINDOW@1#${'0'.repeat(64)}`])
    expect(() => getSink(ref)).toThrow(expect.objectContaining({ code: 'SINK_UNKNOWN' }));
});
