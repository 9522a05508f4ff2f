import { codeOf } from '../../../shared/errors.ts';

const CODES = ['size', 'sha256', 'unzip', 'signature', 'bundleId', 'version', 'currentUnsigned'] as const;
type Code = (typeof CODES)[number];

/** The error of an update that must not be installed. */
export const refusal = (code: Code): Error => Object.assign(new Error(code), { code });

/** What the person is told: the network stands for whatever else went wrong. */
export const refusalCodeOf = (error: unknown): Code | 'network' =>
  CODES.find((code) => code === codeOf(error)) ?? 'network';
