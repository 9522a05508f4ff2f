// The voices of the person's ElevenLabs account, paid with its credits.
import { sundrel } from '../base/sundrel.ts';
import { recordUsage } from '../limits/usage-rows.ts';
import type { Sound } from './sound-channel.ts';

/** The main process reads no more of one text. */
const READ_MAX_CHARS = 4000;

function play({ dataBase64, mime }: { dataBase64: string; mime: string }, sound: Sound): void {
  const bytes = Uint8Array.from(atob(dataBase64), (char) => char.charCodeAt(0));
  const address = URL.createObjectURL(new Blob([bytes], { type: mime }));
  const audio = new Audio(address);
  sound.over.addEventListener('abort', () => {
    audio.pause();
    URL.revokeObjectURL(address);
  });
  audio.addEventListener('playing', sound.started);
  for (const type of ['ended', 'error']) audio.addEventListener(type, sound.end);
  audio.play().catch(sound.end);
}

/** Answers only when the service gave no audio for a sound that is still wanted: with its reason, if it has one. */
export async function speakWithEleven(
  whole: string,
  voiceId: string,
  sound: Sound,
): Promise<{ readonly error: string | undefined } | undefined> {
  const text = whole.slice(0, READ_MAX_CHARS);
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
    if (!sound.over.aborted) play(answer, sound);
  } catch {
    sound.end();
  }
  return undefined;
}
