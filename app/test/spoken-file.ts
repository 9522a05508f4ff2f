import { execFileSync } from 'node:child_process';

/** Writes a sound file in which a synthetic voice says each phrase, with a pause after it. */
export function speakInto(file: string, phrases: readonly string[]): void {
  const inputs = phrases.flatMap((text) => ['-f', 'lavfi', '-i', `flite=text='${text}':voice=slt`]);
  // The file plays from the moment when the microphone opens, and a busy page begins to listen some time later.
  const padded = phrases
    .map((_, at) => `[${at}]adelay=${at === 0 ? 5000 : 600},apad=pad_dur=1.6[p${at}];`)
    .join('');
  const joined = `${phrases.map((_, at) => `[p${at}]`).join('')}concat=n=${phrases.length}:v=0:a=1`;
  execFileSync('ffmpeg', [
    '-v',
    'error',
    '-y',
    ...inputs,
    '-filter_complex',
    padded + joined,

    file,
  ]);
}
