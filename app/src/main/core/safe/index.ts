export { stripCiteMarkers } from '../../../shared/cite-marks.ts';
export { findBin, findScriptRuntime } from '../cli-paths.ts';
export { buildEnv, EXTRA_PATHS } from './build-env.ts';
export { csvSafeCell } from './csv-cell.ts';
export { encryptionTrusted, type SecretStore } from './encryption-trusted.ts';
export * from './real-path.ts';
export { redactKnownSecret, redactSecrets } from './redact.ts';
export * from './secret-files.ts';
export { makeStreamRedactor, type StreamRedactor } from './stream-redactor.ts';
