import { sweepStaleCopies } from '../services/evidence/runs/native-run-check.ts';

export function wireProjectEvidence() {
  return { sweepStaleCopies: () => sweepStaleCopies() };
}
