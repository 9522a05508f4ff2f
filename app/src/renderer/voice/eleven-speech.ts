// The voices of the person's ElevenLabs account, paid with its credits.
import { sundrel } from '../base/sundrel.ts';
import { recordUsage } from '../limits/usage-rows.ts';
import type { Sound } from './sound-channel.ts';

/** The main process reads no more of one text. */
const READ_MAX_CHARS = 4000;

/** What the service gets of a text, up to the end of a sentence, and what is left for the system's voice. */
export function cutForEleven(text: string): [first: string, rest: string] {
  if (text.length <= READ_MAX_CHARS) return [text, ''];
  const whole = /^.*[.!?…](?=\s)/s.exec(text.slice(0, READ_MAX_CHARS))?.[0].length ?? READ_MAX_CHARS;
  return [text.slice(0, whole), text.slice(whole).trimStart()];
}

/** What was paid for last, by voice and text: to hear it once more costs nothing. */
const kept = new Map<string, Blob>();
const KEPT_MAX = 8;

function keep(key: string, { dataBase64, mime }: { dataBase64: string; mime: string }): Blob {
  const bytes = Uint8Array.from(atob(dataBase64), (char) => char.charCodeAt(0));
  const speech = new Blob([bytes], { type: mime });
  kept.set(key, speech);
  const [oldest = ''] = kept.keys();
  if (kept.size > KEPT_MAX) kept.delete(oldest);
  return speech;
}

function play(key: string, speech: Blob, sound: Sound, onEnd: () => void): void {
  const address = URL.createObjectURL(speech);
  const audio = new Audio(address);
  sound.over.addEventListener('abort', () => {
    audio.pause();
    URL.revokeObjectURL(address);
  });
  audio.addEventListener('playing', sound.started);
  audio.addEventListener('ended', onEnd);
  audio.addEventListener('error', () => {
    // What can't be played is no use the next time either.
    kept.delete(key);
    sound.end();
  });
  audio.play().catch(sound.end);
}

/** Answers only when the service gave no audio for a sound that is still wanted: with its reason, if it has one. */
export async function speakWithEleven(
  text: string,
  voiceId: string,
  sound: Sound,
  onEnd = sound.end,
): Promise<{ readonly error: string | undefined } | undefined> {
  const key = `${voiceId} ${text}`;
  const before = kept.get(key);
  if (before) {
    play(key, before, sound, onEnd);
    return undefined;
  }
  const stopRequest = () => sundrel().elevenSpeakStop();
  sound.over.addEventListener('abort', stopRequest);
  const answer = await sundrel()
    .elevenSpeak({ text, voiceId })
    .catch(() => undefined);
  sound.over.removeEventListener('abort', stopRequest);
  if (!answer?.ok) return sound.over.aborted ? undefined : { error: answer?.error };
  // It is paid for, even if nobody wants to hear it any more.
  const kind = { engine: 'elevenlabs', model: '', type: 'audio', route: 'voice-read' } as const;
  void recordUsage({ ...kind, unit: 'chars', mediaUnits: text.length, specialistsOn: 0 });
  try {
    const speech = keep(key, answer);
    if (!sound.over.aborted) play(key, speech, sound, onEnd);
  } catch {
    sound.end();
  }
  return undefined;
}
