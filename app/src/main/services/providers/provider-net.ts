// What every request to a provider has in common: retries, error texts, streams, token counts.
export { bodyTooBigError, readJsonCapped, readTextCapped } from '../../core/net.ts';
export { addRoundUsage, type Bill, newBill, openaiUsageDone, usageCached } from './net/bill.ts';
export {
  accountError,
  errorDetail,
  isKeyRefused,
  isQuestionRefused,
  providerHttpError,
} from './net/http-error.ts';
export { abortableDelay, providerFetchWithRetry, type RetryHooks, retryNotes } from './net/retry.ts';
export {
  type ByteStream,
  forEachLine,
  forEachSseChunk,
  mergeToolCallDelta,
  STREAM_LINE_MAX_BYTES,
  type ToolCallSlot,
} from './net/stream.ts';
