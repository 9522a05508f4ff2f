import { isProtectedZonePath } from '../../../../control-core/commands/step-verb-signals.ts';
import { isSecretFile } from '../../../core/safe/index.ts';
import { isProjectZonePath } from '../../control/control-guards.ts';

/** The one definition of a protected place: a secret file, a zone of the workspace, or one that the person marked. */
export const isProtectedTarget = (target: unknown): boolean =>
  typeof target === 'string' &&
  target !== '' &&
  (isSecretFile(target) || isProtectedZonePath(target) || isProjectZonePath(target));
