import * as snapshot from '../services/evidence/project/project-snapshot.ts';
import { noteLanded } from '../services/evidence/project/turn-changes.ts';
import { sweepStaleCopies } from '../services/evidence/runs/native-run-check.ts';
import { onFsChange } from '../services/files/index.ts';
import type { Workspace } from './workspace.ts';

export function wireProjectEvidence(workspace: Workspace) {
  onFsChange(snapshot.noteFsChange);
  snapshot.configureSnapshot({ onChanged: noteLanded });
  snapshot.configureTreeMarks({ send: (marks) => workspace.tellPage('tree:marks', marks) });
  workspace.onPageLoaded(snapshot.sendMarks);
  return { sweepStaleCopies: () => sweepStaleCopies() };
}
