// Each instruction begins with "Rewrite" and says "return only": by these words an echo of it is found in the answer.
const ONLY = 'no preface, no comments, and do not repeat these instructions.';

/**
 * Each entry becomes one line of the instruction. The section names are given in English here, so
 * the language rule has to mention them: otherwise a message in another language could get English
 * headings.
 */
const PROMPT_RULES = [
  'Rewrite the message below as a clear, well-structured task prompt for an AI assistant.',
  'Keep the original meaning and every detail: invent nothing and drop nothing.',
  'Use these short sections when the message gives something for them, in this order: Goal; Context (what already exists, files, links); What to do (numbered steps); Requirements and limits; Answer format; Done when.',
  'Skip a section the message gives nothing for: do not fill it with guesses. Say each point once, in the section it belongs to. A one-line request stays short.',
  'Write everything, the section names too, in the same language as the message (a Russian message gets Russian section names).',
  `Return only the prompt: ${ONLY}`,
];

/**
 * The request is in English whatever the language of the idea, hence the exception for words shown
 * in the picture: translated, they would be drawn in the wrong language.
 */
const MEDIA_RULES = [
  'Rewrite the picture idea below as one request in English for an image model.',
  'In one paragraph of concrete, visible things say who and what is in the frame, the place, the light, the camera (framing, angle, lens), the style, and what must stay unchanged.',
  'Keep every detail of the idea. Words that must appear in the picture stay in their own language, in quotation marks.',
  'When a person comes from a reference photo, demand that the face stays exactly as on the photo, one to one: never beautified, retouched, slimmed or made younger.',
  `Return only the request: ${ONLY}`,
];

/**
 * Six hints of at most 30 characters, with five separators of two characters, make a line of at
 * most 190 characters.
 */
const SONG_RULES = [
  'Rewrite the song words in the message below as six short style hints that would suit them: genre, mood, tempo, lead instrument, kind of voice.',
  'Each hint has one to three words and at most 30 characters, in the language of the song words. When a style is named first, the hints add to it and do not repeat it.',
  `Return only the six hints on one line, separated by commas: ${ONLY}`,
];

const VIDEO_RULES = [
  'Rewrite the message below as one request in English for a video model.',
  'In one paragraph, in the present tense, say what happens from the first second to the last, how the camera stands and moves, the light, and the sound.',
  'Keep every detail of the message; spoken lines stay in their own language, in quotation marks. When the video starts from a photo, describe only what moves and changes, and keep faces exactly as they are.',
  `Return only the request: ${ONLY}`,
];

/**
 * The number of scenes isn't a parameter: whoever builds the message has to put it on the first
 * line. One scene to a line, without empty lines, lets the answer be split at its line ends.
 */
const SCENES_RULES = [
  'Rewrite the video described in the message below as consecutive scenes for a video model, exactly as many as its first line asks for.',
  'Write each scene in English on one line of its own: what happens, the camera, the light and the sound, no more than fits its seconds.',
  'Each scene is generated alone, so repeat in every line the same description of the people, the place and the style, and begin where the scene before ended.',
  `Return only the lines of the scenes: no empty lines, ${ONLY}`,
];

/**
 * A Map finds only these five keys. In a plain object a mode such as "constructor" would find an
 * inherited member instead of undefined.
 */
const RULES = new Map([
  ['prompt', PROMPT_RULES],
  ['media', MEDIA_RULES],
  ['song', SONG_RULES],
  ['video', VIDEO_RULES],
  ['scenes', SCENES_RULES],
]);

/** The whole message that turns a person's rough words into a prompt; nothing for a mode that makes none. */
export function promptInstruction(mode: string, text: string): string | undefined {
  // An unknown mode passes its undefined on through &&. The person's text goes last and unchanged,
  // below the dashes that part it from the rules.
  const rules = RULES.get(mode);
  return rules && `${rules.join('\n')}\n\n---\n\n${text}`;
}
