// Steps that go without the door's judgement still leave a record. No address, query or task text enters it.
import { agent } from '../../core/i18n.ts';
import { outboundCarriesSecret } from '../../core/redaction-examiner.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import { webStep, webStepFree } from '../access/access-levels.ts';
import { type DeliveryFields, type JournalReason, remember } from './control-delivery-journal.ts';

type StepName = Pick<DeliveryFields, 'providerId' | 'requestId'>;

const WEB_SECRET_WORD =
  'This web address or search query carries what looks like a key, password or token. The application does not send secrets out from a search or a page read, and nothing was sent. Remove it; if the person needs it sent, they do it themselves.';
const HELD = { handoff: 'HANDED_TO_MODEL', doorWord: true } as const;

/** For each turn, the calls that were looked at: the stream tells of one at its start and again at its end. */
const examined = new WeakMap<object, Set<unknown>>();

export function noteStep(
  { providerId, requestId }: StepName,
  journalReason: JournalReason,
  phase: string,
  extra?: DeliveryFields,
): void {
  remember({ providerId, requestId, phase, journalReason, ...extra });
}

/** Null: no web step. True: it goes free. Else the word that holds it; a card would be dead, the guard holds it anyway. */
export function webStepWord(
  name: string,
  input: Readonly<Record<string, unknown>>,
  fields: StepName,
): string | true | null {
  if (!webStep(name)) return null;
  if (webStepFree(name, input, outboundCarriesSecret)) {
    noteStep(fields, 'WEB_STEP_FREE', 'STEP_REQUEST');
    return true;
  }
  noteStep(fields, 'HELD_DOOR_WORD', 'STEP_REQUEST', { ...HELD, wireErrorCode: 'WEB_SECRET_OUTBOUND' });
  return WEB_SECRET_WORD;
}

/** A search that the engine's own server has already run. */
export function noteWebStep(fields: StepName, input: Readonly<Record<string, unknown>>): void {
  noteStep(
    fields,
    webStepFree('WebSearch', input, outboundCarriesSecret) ? 'WEB_STEP_FREE' : 'STEP_PAST_DOOR',
    'STEP_REQUEST',
  );
}

/** The workspace sees a sub-agent's task only after it was given. */
export function subAgentTaskWord(
  turn: object,
  fields: StepName,
  prompt: unknown,
  handToAgent: (word: string) => boolean | Promise<boolean>,
): void {
  const calls = examined.get(turn) ?? new Set();
  examined.set(turn, calls);
  if (typeof prompt !== 'string' || prompt === '' || calls.has(fields.requestId)) return;
  calls.add(fields.requestId);
  if (redactSecrets(prompt) === prompt) return;
  void (async () => handToAgent(agent('main.control.subAgentTaskSecret')))()
    .catch(() => false)
    .then((isHanded) =>
      noteStep(fields, 'HELD_DOOR_WORD', 'STEP_REQUEST', {
        ...HELD,
        ...(isHanded !== true && { handoff: 'MODEL_UNREACHABLE' }),
        guardId: 'G07_SECURITY_PROTECTED',
        wireErrorCode: 'SUBAGENT_TASK_SECRET',
      }),
    );
}
