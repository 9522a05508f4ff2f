/** With these a message waits for the end of the running turn, and goes by itself. */
const WAITS_FOR_TURN: ReadonlySet<string> = new Set([
  'closed',
  'empty',
  'imageTooBig',
  'imageUnreadable',
  'inject',
  'missed',
  'modeChanged',
  'noAck',
  'noTurn',
  'serverBusy',
  'stdinBusy',
  'stopped',
  'taskSource',
  'textTooBig',
  'tooBig',
  'tooMany',
  'turnFailed',
  'writeFailed',
]);

/** Why a message stands in the queue again: its start was refused, in a word or a message of the engine. The person decides. */
export const startWasRefused = (reason: string | null): reason is string =>
  Boolean(reason) && !WAITS_FOR_TURN.has(reason as string);

/** The engine's program or login is missing: the Connections tab mends it. */
export const needsConnecting = (reason: string | null): boolean =>
  reason === 'notInstalled' || reason === 'loginNeeded';

const ATTACHMENT = 'attachment:';

/** Why a message with this attachment can't go: a word for the queue, and behind it the file's name for the person. */
export const attachmentRefusal = (name: string): string => ATTACHMENT + name;

export const refusedAttachment = (reason: string | null): string =>
  reason?.startsWith(ATTACHMENT) ? reason.slice(ATTACHMENT.length) : '';
