import { codeOf } from '../../shared/errors.ts';

/** A negative id names a process group. What is gone already counts as killed. */
export function killed(id: number): boolean {
  try {
    return process.kill(id, 'SIGKILL');
  } catch (error) {
    return codeOf(error) === 'ESRCH';
  }
}
