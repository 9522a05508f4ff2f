/*
 * Sets up the services that guard, record and check the agents' work, and hands them the evidence
 * functions they judge by. Two listeners are added: one carries records along when a project
 * moves, the other settles interrupted edits when the roots change. Nothing is verified during the
 * wiring itself; the caller starts that through the returned verifySeal.
 */
import { join } from 'node:path';
import { filesBridge } from '../../shared/channels/files.ts';
import { codeOf } from '../../shared/errors.ts';
import { warn } from '../core/log.ts';
import { userDataDir } from '../core/user-data.ts';
import { confirmDangerous } from '../services/access/native-confirm.ts';
import { followLeft } from '../services/actions/agents-left.ts';
import { endCutMoves, followCutMoves } from '../services/actions/cut-move.ts';
import * as commandRunner from '../services/commands/sandbox-command-runner.ts';
import { configureDeliveryLog } from '../services/control/control-delivery-log.ts';
import {
  configureAnswerWire,
  readControlDeliverySummary,
} from '../services/control/control-delivery-runtime.ts';
import { verifyAtStart } from '../services/control/control-file-seal.ts';
import * as controlGuards from '../services/control/control-guards.ts';
import * as docsStatus from '../services/docs-order/docs-status.ts';
import { holdWordForStep } from '../services/doors/control-action-throat.ts';
import * as providerEdits from '../services/edits/provider-edits.ts';
import { hasChangedCode } from '../services/evidence/project/changed-code.ts';
import { readJudgeJournal } from '../services/evidence/project/local-meaning-judge.ts';
import { lostPictures } from '../services/evidence/project/lost-pictures.ts';
import { callsOrderDone } from '../services/evidence/project/order-called-done.ts';
import { noteWritten } from '../services/evidence/project/project-snapshot.ts';
import { partialReadParams } from '../services/evidence/project/read-map-upkeep.ts';
import { turnLooks } from '../services/evidence/project/turn-changes.ts';
import { unmadeClaims } from '../services/evidence/project/unmade-claims.ts';
import { untouchedFiles } from '../services/evidence/project/untouched-files.ts';
import { followChanges } from '../services/evidence/reads/taken-back.ts';
import { adviseAfterAnswer, markFalseAnswer } from '../services/evidence/steps/answer-advice.ts';
import { asListed, backupsDir, onProjectMove } from '../services/files/index.ts';
import { archCheckText } from '../services/house/arch-check.ts';
import * as stepCardAnswer from '../services/permissions/step-card-answer.ts';
import { box } from '../services/settings/secret-box.ts';
import { taskCompletionFactsOf } from '../services/task-policy/task-intent-facts.ts';
import { unfinishedAppend } from '../services/tasks/memory/journal-marker.ts';
import type { Workspace } from './workspace.ts';

export function wireControl({ registry, shell, onRootsChanged, tellPage }: Workspace) {
  const getUserDataDir = () => userDataDir();
  // Handed in as a function here, so the card service gets its way of holding a step from the
  // wiring.
  stepCardAnswer.configure({ holdWordForStep });
  controlGuards.register(registry, {
    getUserDataDir,
    confirmDangerous,
    readJudgeJournal,
    readDeliverySummary: readControlDeliverySummary,
  });
  configureDeliveryLog({ getUserDataDir });
  configureAnswerWire({
    ...{
      turnLooks,
      untouchedFiles,
      unmadeClaims,
      callsOrderDone,
      hasChangedCode,
      lostPictures,
      partialReadParams,
    },
    ...{ taskCompletionFactsOf, adviseAfterAnswer, markFalseAnswer },
  });
  commandRunner.configure(shell);
  docsStatus.register(registry);
  providerEdits.init({ getBackupDir: backupsDir, archCheckText });
  // All four followers get the same pair of paths. The first returns a promise that is not
  // awaited, so the other three may run before it has finished and must not count on its result.
  onProjectMove((from, to) => {
    void providerEdits.followProject(from, to);
    followCutMoves(from, to);
    followLeft(from, to);
    followChanges(from, to);
  });
  // Nothing is changed in a project before it is open.
  onRootsChanged(async () => {
    try {
      // Every file of a group is noted as written, but the page hears of a group once, by its
      // first file. For [[a, b], [c]] that makes three notes and two messages, for a and c.
      for (const files of await providerEdits.settleInterrupted()) {
        for (const file of files) noteWritten(file);
        tellPage(filesBridge.onChangeUndone.channel, asListed(files[0] ?? ''));
      }
    } catch (error) {
      // Caught here so that a failure in settling edits still lets the cut moves below be ended.
      // Groups not yet reached get neither note nor message.
      warn('[edits] interrupted changes stay as they are:', codeOf(error));
    }
    // Waits until the edits are settled or have failed, so the two repairs don't run at the same
    // time within one call. Its own failure goes to the caller of this listener.
    await endCutMoves();
  });
  const seal = {
    ...{ getUserDataDir, secrets: box, confirm: confirmDangerous },
    // Builds the path on each call, from the user data directory as it is then.
    unfinishedAppend: () => unfinishedAppend(join(userDataDir(), 'task-memory')),
  };
  return {
    // Runs the check only when called, with the secrets, the confirmation and the journal lookup
    // gathered above.
    verifySeal: () => verifyAtStart(seal),
    endFileChanges: providerEdits.endBatch,
  };
}
