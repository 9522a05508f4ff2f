// What an agent is told about the timeline: where to read it, and every operation with an example.
import { MEDIA_FOLDERS } from '../media/names.ts';
import { CUT_LOOKS } from '../video/video-colour.ts';
import { VIDEO_MOTIONS } from '../video/video-motion.ts';
import { CUT_FPS, CUT_MAX, CUT_RATIOS, CUT_RES, CUT_TRANS } from './limits.ts';

/**
 * Joins a list into the text that an operation's meaning shows, leaving out entries that are
 * empty, 0, null or undefined: ['', 'fade', 'left'] becomes "fade, left", without a comma in
 * front. Numbers such as frame rates come out as plain text, but a 0 that is a real choice would
 * vanish. TIMELINE_OPS calls this while the module loads, so the constant has to stand above it.
 * Looks, motions, transitions, ratios, resolutions and rates follow their lists this way, whereas
 * ranges such as "0.1 to 10" are typed into the sentences and must be kept in step by hand.
 */
const words = (list: readonly unknown[]) => list.filter(Boolean).join(', ');

/** An example of each operation, and what the agent must know to vary it. */
export const TIMELINE_OPS: readonly (readonly [example: object, meaning: string])[] = [
  [
    { op: 'delete', from: 12, to: 20 },
    'cuts these timeline seconds out of the main video and removes the captions that lie wholly inside. Later clips, captions, sound pieces and markers move up; "ripple": false leaves the time black instead. The sound of a clip that lies on another lane, in step with its picture, is cut along with it. It cuts no other voice and moves no overlay: shorten or move those yourself with "audio" and "over". For several ranges, delete the latest first. What a clip gets, such as a look or a transition, it gets before a part of it is deleted.',
  ],
  [{ op: 'split', at: 4.5 }, 'splits the clip under that second, at least 0.2 s from its edges.'],
  [{ op: 'remove', clip: 'clip-id', ripple: true }, 'removes a clip; without "ripple" its time stays black.'],
  [
    { op: 'move', clip: 'clip-id', at: 30 },
    'lets a clip start at that second; clips in its way move right. Its old place stays black, as a "gap" before the next clip.',
  ],
  [
    { op: 'trim', clip: 'clip-id', from: 1.5, to: 8 },
    'chooses the source seconds that a clip shows; either may be left out. Later clips follow.',
  ],
  [
    { op: 'set', clip: 'clip-id', speed: 1.5, vol: 80, fx: { zoom: 120, look: 'warm' } },
    `sets speed (0.1 to 10), ramp (the speed at the clip's end, 0 for none), vol (0 to 200), gap (black seconds before it) and effects. In fx: zoom 10 to 400; px, py -100 to 100, where plus is right and down (a picture smaller than the frame moves there, and of a larger one that part shows); rot -180 to 180 degrees; opacity 0 to 100; bright, contrast, sat, warm -50 to 50; look (${words(CUT_LOOKS)}); mirror; fadeIn, fadeOut 0 to 5 s; move (${words(Object.keys(VIDEO_MOTIONS))}); rev (backwards); hold (the last frame stands 1, 2, 3 or 5 s). kf holds keys for zoom, px, py, rot, opacity or vol, each a second of the clip and the value there, between which it glides: {"px":[[0,-100],[8.2,0]]}.`,
  ],
  [
    { op: 'transition', clip: 'clip-id', type: 'fade', dur: 0.5 },
    `leads from this clip into the next, if no gap parts them. dur is 0.2 to 2 s, and the later clips move up by it, with what begins over them on the other lanes. Types: ${words(CUT_TRANS)}. For a soft blend take fade, as dissolve is grainy; without a type it is a plain cut again.`,
  ],
  [
    { op: 'add', name: 'beach.mp4', from: 0, to: 4 },
    'adds a clip at the end, or at "at"; a photo needs "image": true and lasts "to" seconds.',
  ],
  [
    { op: 'replace', clip: 'clip-id', name: 'beach.mp4' },
    'puts another video, or with "image": true a photo, into a clip at the same place and length.',
  ],
  [{ op: 'enable', clip: 'clip-id', on: false }, 'switches a clip off (black and silent) or on again.'],
  [
    { op: 'text', text: 'Day one', at: 1, dur: 3, y: 0.82, size: 'm', plate: true },
    'adds a caption of up to 300 characters, or with "id" changes one. It lasts 0.3 to 600 s. x, y: its middle, 0 to 1; size: s, m, l or 2 to 20 percent of the height; color "#rrggbb"; plate; bold; anim and out: fade, up, left, pop.',
  ],
  [{ op: 'removeText', id: 'caption-id' }, 'removes a caption.'],
  [
    { op: 'audio', track: 'music', name: 'song.wav', at: 0, from: 10, to: 25, vol: 60 },
    'adds a sound piece on "voice", "music" or an own track "a3" to "a8"; with "id" (and its track) it changes one, with "id" and "remove": true it removes it. "src": "video" takes a video\'s sound; "off": true silences it; vol 0 to 200. While a piece on "voice" sounds, all of "music" gets quieter by itself: cut no song for that. The person switches it on and off in the Music lane\'s head, with "Lower the music while the Voice lane sounds". Speech in the clips\' own sound lowers no music. Music fades out by itself where it ends: never build a fade from pieces. The person sets a longer one with "Fade out" in its Properties, and it stays at the song\'s end.',
  ],
  [
    {
      op: 'over',
      name: 'beach.mp4',
      at: 2,
      from: 0,
      to: 3,
      ln: 0,
      vol: 0,
      fx: { zoom: 40, px: 90, py: -90 },
    },
    'lays a video or photo ("image": true) over the main video; ln 0 to 2 is the lane, the highest on top. "id" and "remove" as for audio. It has no fadeIn and fadeOut: to let it come softly within half a second, give it the keys "fx": {"kf": {"opacity": [[0, 0], [0.5, 100]]}}.',
  ],
  [
    { op: 'unlink', clip: 'clip-id' },
    "moves a clip's sound onto an own track; only at normal speed, played forwards.",
  ],
  [{ op: 'relink', clip: 'clip-id' }, 'puts an unlinked sound back into its clip.'],
  [
    { op: 'track', add: true },
    'adds an own sound track. With "track": "a3" instead: mute, vol or "remove": true; "lock" for any lane (t, v, v2 to v4, a1 for voice, a2 for music, a3 to a8); "hide" for "v" and "t".',
  ],
  [{ op: 'mark', at: 7 }, 'sets a marker on the ruler.'],
  [
    { op: 'format', ratio: '16:9', res: '1080p', fps: 30 },
    `sets the film's ratio (${words(CUT_RATIOS)}), res (${words(CUT_RES)}) and fps (${words(CUT_FPS)}).`,
  ],
  [{ op: 'playhead', at: 12 }, 'moves the playhead, to show the person a place. Alone it is no edit.'],
];

/**
 * Printed as JSON by timelineRules, so the agent reads exactly these keys in this order. The two
 * operations show that each one counts on the film that the one before left. The delete takes out
 * seconds 12 to 20 and, as "ripple" isn't false, moves what follows up by 8 s, so the caption at
 * 12 stands where second 20 used to be. Turned round, the caption would lie from 12 to 14, wholly
 * inside the range, and the delete would remove it again. The "version" only shows the form: a
 * real job carries the one read from timeline.json.
 */
export const TIMELINE_JOB_EXAMPLE = {
  kind: 'timeline',
  version: '1x8f2k',
  ops: [
    { op: 'delete', from: 12, to: 20 },
    { op: 'text', text: 'Later that day', at: 12, dur: 2 },
  ],
};

/**
 * The case beside the one that a timeline job covers: "render" is for a finished film together
 * with an edit, and this sentence says what to do when there is no edit. timelineRules puts it
 * between two other sentences with only a space on either side, so it has to stay whole, with its
 * own full stop, and make sense without what surrounds it. The words in quotes and the place name
 * what the person sees on the screen; when those labels change, this text must change too, or the
 * agent sends the person to a button they can't find.
 */
export const BUILT_AS_IT_IS =
  'Only the person builds a film that needs no edit: ask them at once to press "Build" in Media, Video, without a plan or a job.';

/** The lines of the studio's rules about the timeline. */
export function timelineRules(studio: string): string[] {
  // The folder names come from the shared constant, so the paths told to the agent change along
  // with it. Both `timeline` and `jobs` lie inside the video folder, which itself lies inside the
  // media folder. The returned lines begin with the general rules, and after them comes one line
  // for each entry of TIMELINE_OPS: a dash, the example as JSON, then its meaning. That is why a
  // meaning starts in lower case and reads on from its example, and why a new entry there reaches
  // the agent without a change here.
  const { media, video, timeline, jobs } = MEDIA_FOLDERS;
  const other = [studio.replace(/[^/\\]+$/, '*'), media, video].join('/');
  return [
    `Editing the film: read ${[studio, media, video, timeline].join('/')}/timeline.json first, anew for every request. It shows the timeline as it is now, with the playhead, the selection and the range that the person marked. Never write to it or to montage.json beside it. A "title" is what the person calls a file; .video.json in the library holds those of all videos. The person brings clips of their own there, those of the project folder too, with the button "Own video" in the section Video: ask for it when one is missing.`,
    `Each chat of the project has a film of its own. If this one is empty and the person speaks of theirs, look at ${other}/${timeline}/timeline.json, and edit the film that they mean with a job in its chat's ${other}/${jobs}. Such a job is taken up only while that chat shows Media, Video: name the chat, and ask the person to open it there. If they have deleted that chat, make the same film here, after its timeline.json.`,
    'To see what a clip shows, look at `.posters/NAME.strip.jpg` in the video library, where NAME is its "name": 24 frames from the beginning to the end. That picture is there once the clip stands on the timeline.',
    `Edit with a video job of the kind "timeline"; it is free: ${JSON.stringify(TIMELINE_JOB_EXAMPLE)}. "version" is that of timeline.json as you read it: once somebody has edited since what the job names, it is refused. Add "render": true only when the person asked for the finished film with this edit, and then read the job file once more before you answer: its "error" says why no film is built, and "files" names the film once it is there. ${BUILT_AS_IT_IS} The person sees the film change beside the chat: after a small change don't ask for its acceptance (varnolt_task_accept) and don't call the task done, just say what is where now.`,
    'Its operations (at most 100) run in order, each on what the ones before left, and the person takes the whole job back with one undo. The seconds that you have read hold until an operation shifts clips: put captions, sounds and overlays first, and "transition" and "delete" last. "clip" is a clip\'s "id". Its number "n" works too, but use it only for a clip that this same job has just made: the person may have moved clips since you read the file. "name" is the bare name of a file in the media library. All times are seconds. The film ends with its last clip: a title after that needs a clip or a photo of its own.',
    `A job with a wrong value, or with an "id" or a file that isn't there, is refused whole, and so is one with an operation that can't be done. Only "delete" and "transition" move what lies on the other lanes: where another operation shifts clips, move their captions, sounds and overlays along yourself, by "id" and "at". But leave the music: it plays on by itself, and stays as loud under each clip as it was. Only under a clip that you add, make it quieter where somebody speaks. Leave lanes listed in "locked" alone. "v" in "muted" silences the main clips' own sound, whatever their "vol" says: only the person switches it, in the head of that lane, and in another film "vol": 0 on its clips does the same. A film lasts at most an hour and holds ${CUT_MAX.clips} clips, ${CUT_MAX.texts} captions and ${CUT_MAX.over} overlays.`,
    ...TIMELINE_OPS.map(([example, meaning]) => `- ${JSON.stringify(example)} ${meaning}`),
  ];
}
