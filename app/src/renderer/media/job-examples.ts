// One whole job for each kind, as an agent is shown it.
import type { Section } from '../../shared/media/runs.ts';

/**
 * The compiler checks `section` against the shared type, but takes `about` as any text and `job`
 * as any record. A renamed field or a changed range in the real jobs therefore raises no error
 * here, and both the prose and the example have to be changed by hand.
 */
interface JobExample {
  /**
   * Needed beside the job's own `kind`, since a kind can occur in two sections: `upscale` takes
   * `source` under photo, but `video` and `target` under video.
   */
  readonly section: Section;
  /** What the job does, and what its fields may hold. */
  readonly about: string;
  /**
   * The values are `unknown` because the jobs share no set of fields: strings, numbers and
   * booleans stand side by side. `Readonly` holds at compile time only; nothing is frozen when the
   * program runs.
   */
  readonly job: Readonly<Record<string, unknown>>;
}

/**
 * The examples lean on one another. The picture `vase.png` is edited, upscaled and made to sing;
 * the song titled "Warm clay" comes back as `warm-clay.mp3`, and the clip titled "Steam" as
 * `steam.mp4`. Whoever renames one should follow it through the others. The values keep to the
 * ranges in their own `about`, for instance `count` 1 out of 1 to 4, and an edit whose `at` of 12
 * lies before its `until` of 26.
 */
export const JOB_EXAMPLES: readonly JobExample[] = [
  {
    section: 'photo',
    about:
      'A new picture. "prompt" is English: subject, place, light, camera, style. "ratio": 9:16, 4:5, 1:1, 16:9, 3:4, 2:3, 3:2, 4:3 or 21:9; "quality": 1k, 2k or 4k; "count": 1 to 4; "face": true keeps the face of the reference photos, only when the user has added some',
    job: {
      kind: 'create',
      model: 'nano-banana-pro',
      why: 'Keeps small lettering sharp',
      cheaper: 'seedream-5.5',
      prompt: 'A ceramic vase on an oak table, morning window light, 50 mm, calm product photo',
      ratio: '4:5',
      quality: '2k',
      count: 1,
    },
  },
  {
    section: 'photo',
    about:
      'A change of a picture. "source" is its file name in the library; say what changes and nothing else',
    job: {
      kind: 'create',
      source: 'vase.png',
      prompt: 'Edit only the background: a white brick wall',
      count: 1,
    },
  },
  {
    section: 'photo',
    about:
      'A tool. "kind": upscale, cutout, restore, colorize, enhance, idphoto, expand (with "ratio", not 21:9) or tryon (with "garments", up to 3 file names)',
    job: { kind: 'upscale', source: 'vase.png' },
  },
  {
    section: 'sound',
    about:
      'A song. "voice": male, female, duet or none (an instrumental, without lyrics); "lyrics" have headings such as [Verse] and [Chorus], in a duet followed by (m), (f) or (both); "length" in seconds, 0 leaves it to the model',
    job: {
      kind: 'song',
      model: 'minimax-2.6',
      why: 'Sings the words clearly',
      title: 'Warm clay',
      style: 'acoustic folk, fingerpicked guitar, unhurried',
      voice: 'female',
      lyrics: '[Verse]\nThe wheel turns slow, the day is new\n[Chorus]\nWarm clay, warm hands',
    },
  },
  {
    section: 'sound',
    about:
      'A change of a song in the library. "mode": words (new "lyrics" between the seconds "at" and "until"), extend (more "lyrics" from "at") or intro. {"kind":"stems","song":…} splits a song into its tracks',
    job: {
      kind: 'edit',
      song: 'warm-clay.mp3',
      mode: 'words',
      at: 12,
      until: 26,
      lyrics: 'The kiln is lit, the night is long',
    },
  },
  {
    section: 'sound',
    about:
      'A voice-over. "gender": male or female; "speed": 0.5 to 2; "own": true speaks with the user\'s recorded voice',
    job: {
      kind: 'speech',
      title: 'Invitation',
      text: 'Come to our fair on Saturday.',
      gender: 'female',
      speed: 1,
    },
  },
  {
    section: 'sound',
    about: 'A sound effect. "prompt" is English; "duration" in seconds',
    job: { kind: 'sfx', title: 'Kiln', prompt: 'Wood fire crackling in a brick kiln', duration: 6 },
  },
  {
    section: 'video',
    about:
      'A clip from a text, or from the library picture named in "image". "prompt" is English: what moves, and how the camera does; "duration", "ratio" and "resolution" are among those of the model\'s line',
    job: {
      kind: 'video',
      model: 'veo-lite',
      why: 'Steady camera moves at a low price',
      title: 'Steam',
      prompt: 'Steam rises from a cup, the camera slowly moves closer',
      ratio: '16:9',
      duration: 6,
      resolution: '720p',
      audio: true,
    },
  },
  {
    section: 'video',
    about: 'The person in a picture sings or speaks the seconds "from" to "to" of a sound in the library',
    job: { kind: 'talk', image: 'vase.png', audio: 'warm-clay.mp3', from: 0, to: 10, resolution: '480p' },
  },
  {
    section: 'video',
    about:
      'Work on a clip of the library. "kind": extend ("prompt", "duration"), upscale ("target": 1080p or 4k), restyle ("prompt"), sound ("prompt"), subs, nobg or dub ("lang")',
    job: { kind: 'upscale', video: 'steam.mp4', target: '1080p' },
  },
];
