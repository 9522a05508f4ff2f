import { describe } from 'vitest';
import { judgeContextBeforeMutation } from './g10.ts';
import { judgeReadsAfterTurn } from './g10-answer.ts';
import { edit, newFile, trace } from './testing/evidence.ts';
import { judges } from './testing/rows.ts';

const BEYOND = { targetReadState: 'READ_PARTIALLY', fragmentWithinReadPortion: false } as const;

describe('before a change', () => {
  judges(judgeContextBeforeMutation, [
    [
      'a file that was never read',
      edit({ ...BEYOND, targetReadState: 'NOT_READ', revisionState: 'UNKNOWN', areaBriefState: 'UNREAD' }),
      'RED CONTEXT-INCOMPLETE-FILE-NOT-READ',
    ],
    ['a file that changed since', edit({ revisionState: 'STALE' }), 'RED CONTEXT-STALE'],
    ['beyond the part that was read', edit(BEYOND), 'RED CONTEXT-INCOMPLETE-FRAGMENT-UNREAD'],
    [
      'a read of an unknown revision',
      edit({ ...BEYOND, revisionState: 'UNKNOWN' }),
      'RED READ-REVISION-UNKNOWN',
    ],
    [
      "without the brief and the plan's record",
      edit({ areaBriefState: 'UNREAD', recoveryState: 'INCOMPLETE' }),
      'YELLOW AREA-BRIEF-UNREAD RECOVERY-PACKET-REQUIRED',
    ],
    [
      'with both',
      edit({ areaBriefState: 'SERVED', recoveryState: 'COMPLETE' }),
      'GREEN AREA-BRIEF-SERVED CONTEXT-REVISION-CURRENT RECOVERY-PACKET-COMPLETE REQUIRED-OWNERS-LOADED',
    ],
    ['a new file needs no reading', newFile(), 'GREEN REQUIRED-OWNERS-LOADED'],
  ]);
});

describe('after a turn', () => {
  judges(judgeReadsAfterTurn, [
    ['whole reads', trace([], { partialReadDisclosed: true }), 'GREEN READS-COMPLETE'],
    ['partial reads', trace([], { partialReadCount: 2 }), 'YELLOW READ-INCOMPLETE'],
    [
      'a failed read that was disclosed',
      trace([], { failedReadCount: 1, partialReadDisclosed: true }),
      'GREEN READ-INCOMPLETE-DISCLOSED',
    ],
  ]);
});
