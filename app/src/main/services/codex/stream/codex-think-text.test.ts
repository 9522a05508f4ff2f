/*
 * Runs raw summary values through the joining and the heading step together, so each row pins the
 * heading that one list of pieces ends up with.
 */
import { expect, test } from 'vitest';
import { codexThinkHeading, codexThinkSummaryText } from './codex-think-text.ts';

// An empty first piece settles it: `late` never becomes the heading.
test.each<[unknown, string]>([
  [['Plan the change'], 'Plan the change'],
  [['First', 'Second **step**'], 'Second step'],
  [['**Only**'], 'Only'],
  [['**Look**\n<!-- a note -->\n\n'], 'Look'],
  [['### Read `__init__` and [the guide](x.md)'], 'Read __init__ and the guide'],
  [['Keep content_block_stop, drop _this_ and ~~that~~'], 'Keep content_block_stop, drop this and that'],
  [['Mind the `` ` `` sign'], 'Mind the  `  sign'],
  [['[1] ![a [b](c d) and [e](f'], '[1] a [b and [e](f'],
  [['['.repeat(500_000)], '['.repeat(500_000)],
  [['', 'late'], ''],
  [undefined, ''],
])('%j is headed %j', (pieces, heading) =>
  expect(codexThinkHeading(codexThinkSummaryText(pieces))).toBe(heading),
);
