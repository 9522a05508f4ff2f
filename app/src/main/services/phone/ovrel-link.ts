// The remote's half of the bot's socket. It carries calls, judges none, and never logs a body: an unlock holds the PIN.
import { recordOf, textOf } from '../../../shared/values.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import { maskedMessage } from './masked.ts';
import {
  type Body,
  EVENT_TYPES,
  LIMITS,
  type RemoteCall,
  type RemoteReply,
  refuse,
} from './ovrel-remote-protocol.ts';

export type PhonePort = (call: RemoteCall) => RemoteReply | undefined | Promise<RemoteReply | undefined>;

interface LinkDeps {
  /** True when the line was handed to an open connection. */
  write(message: object): boolean;
  /** Asked at each use: the remote may be assembled after the link. */
  getPort(): PhonePort | undefined;
  getBeat(): (() => void) | undefined;
  log(line: string): void;
}

const NO_REASON = 'причина не названа';

/** Why the bot refused something. A failed request of its own may name an address with a key in it. */
export const reasonIn = ({ error }: Body): string => redactSecrets(textOf(error)) || NO_REASON;

const ovrelRegistration = () => ({ type: 'register-ovrel', ownerPid: process.pid });

export function createOvrelLink({ write, getPort, getBeat, log }: LinkDeps) {
  let timer: NodeJS.Timeout | undefined;
  let lastComplaint = '';
  /** The owner hears of an answer by this event alone; the phone fetches all other news by itself. */
  let missedAnswer: object | undefined;

  async function replyTo({ deviceId, method, body, signature }: Body): Promise<RemoteReply> {
    const port = getPort();
    if (!port) return refuse('remote-not-ready');
    try {
      return (await port({ deviceId: textOf(deviceId), method, body, signature })) ?? refuse('call-failed');
    } catch (error) {
      log(`ядро пульта не ответило: ${maskedMessage(error) || 'неизвестный сбой'}`);
      return refuse('call-failed');
    }
  }

  function onCommand(command: Body): void {
    const callId = textOf(command.callId);
    if (callId) void replyTo(command).then((reply) => write({ type: 'ovrel-reply', callId, reply }));
    else log('команда пульта без номера разговора — отброшена');
  }

  /** A bot that can't reach the phone refuses every event alike: one line tells it. */
  function onEventAck(ack: Body): void {
    const complaint = ack.accepted === true ? '' : reasonIn(ack);
    if (complaint && complaint !== lastComplaint) log(`событие пульта не принято мостом: ${complaint}`);
    lastComplaint = complaint;
  }

  function sendEvent(deviceId: string, payload: object): boolean {
    const event = { type: 'ovrel-event', deviceId, payload };
    const isSent = write(event);
    if (!isSent && recordOf(payload).type === EVENT_TYPES.ANSWER_READY) missedAnswer = event;
    return isSent;
  }

  function onRegistered(answer: Body): void {
    if (answer.ok !== true) log(`мост не принял объявление пульта: ${reasonIn(answer)}`);
    else if (missedAnswer && write(missedAnswer)) missedAnswer = undefined;
  }

  function beat(): void {
    try {
      getBeat()?.();
    } catch (error) {
      log(`пульс присутствия не прошёл: ${maskedMessage(error) || NO_REASON}`);
    }
  }

  const stopBeat = (): void => clearInterval(timer);

  return {
    registration: ovrelRegistration,
    sendEvent,

    /** Whether the line was the remote's. */
    onMessage(line: unknown): boolean {
      const message = recordOf(line);
      if (message.type === 'ovrel-command') onCommand(message);
      else if (message.type === 'ovrel-event-ack') onEventAck(message);
      else if (message.type === 'ovrel-registered') onRegistered(message);
      else return false;
      return true;
    },

    startBeat(): void {
      stopBeat();
      beat();
      timer = setInterval(beat, LIMITS.PRESENCE_BEAT_MS).unref();
    },
    stopBeat,
  };
}
