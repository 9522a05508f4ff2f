/** Named facts about a refusal. They are copied onto the error; `name`, `code` and `message` are taken. */
export type ErrorDetails = Readonly<Record<string, unknown>>;

/** Every refusal of the control core: a closed word for callers, one English sentence, and named details. */
export class ControlCoreError extends Error {
  override readonly name: string = 'ControlCoreError';
  readonly code: string;
  readonly [detail: string]: unknown;

  constructor(code: string, message: string, details: ErrorDetails = {}) {
    super(message);
    Object.assign(this, details);
    this.code = code;
  }
}

// The names are written out, because a bundler may rename a class.
export class ExactJsonError extends ControlCoreError {
  override readonly name = 'ExactJsonError';
}

export class HashProfileError extends ControlCoreError {
  override readonly name = 'HashProfileError';
}

export class TrustRootError extends ControlCoreError {
  override readonly name = 'TrustRootError';
}

export class AdmissionError extends ControlCoreError {
  override readonly name = 'AdmissionError';
}

/** The refusal of whatever admits a file, a report or a gate record. */
export function refuseAdmission(code: string, message: string, details?: ErrorDetails): never {
  throw new AdmissionError(code, message, details);
}
