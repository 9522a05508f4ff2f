/*
 * Gives a refused cage an error whose code is also its message, and later reads a reason back from
 * that code.
 */
import { codeOf } from '../../../shared/errors.ts';

type CageCode =
  | 'ENGINE_CAGE_PLATFORM_UNVERIFIED'
  | 'ENGINE_CAGE_LAUNCHER_MISSING'
  | 'ENGINE_CAGE_INPUT'
  | 'ENGINE_CAGE_PATH'
  | 'ENGINE_CAGE_STATE_IN_PROJECT'
  | 'ENGINE_CAGE_STATE_OUTSIDE_APP'
  | 'ENGINE_CAGE_DISK_SILENT';

export const cageError = (code: CageCode): Error & { code: CageCode } =>
  Object.assign(new Error(code), { code });

/**
 * A code without an entry, such as `ENGINE_CAGE_PATH`, gives undefined.
 */
const REASONS: Readonly<Record<string, 'diskSilent' | 'ownFiles' | undefined>> = {
  ENGINE_CAGE_DISK_SILENT: 'diskSilent',
  ENGINE_CAGE_STATE_IN_PROJECT: 'ownFiles',
};

/** The queue's word for a refusal that the person can mend. */
export const cageReason = (error: unknown) => REASONS[codeOf(error)];
