// What agents are told about ordering pictures, sounds and videos.
import type { Section } from '../../shared/media/runs.ts';
import { timelineRules } from '../../shared/montage/agent-rules.ts';
import { answerOf } from '../base/setting-row.ts';
import { sundrel } from '../base/sundrel.ts';
import { JOB_EXAMPLES } from './job-examples.ts';

/** The models with their prices, as they are now. Each line begins with two spaces. */
export async function mediaGuideRules(): Promise<string[]> {
  // Without a guide the list is empty, and mediaSendQuotes then leaves out its heading on changed
  // prices too.
  const guide = await answerOf(() => sundrel().mediaGuide());
  if (!guide) return [];
  // The keys go to the agent as headings, word for word and in this order.
  const groups = {
    Photo: guide.photo,
    Song: guide.song,
    'Voice and effect': guide.voice,
    Video: guide.video,
  };
  // Each line is trimmed before it gets its two spaces, so headings, models and the credits line
  // all stand equally deep under the last point of studioMediaRules, however the guide had
  // indented them.
  return [
    ...Object.entries(groups).flatMap(([name, lines]) => [`${name} models:`, ...lines]),
    ...(guide.credits ? ['The user sees prices in credits: $1 is 100 credits.'] : []),
  ].map((line) => `  ${line.trim()}`);
}

/**
 * Without the folder names no path could be written, so then there are no rules at all, not even
 * the general ones.
 */
export async function studioMediaRules(dir: string): Promise<string[]> {
  const names = sundrel().mediaNames();
  if (!names) return [];
  const { media, jobs, shared, sound, video } = names.folders;
  // Each section's folder below a studio, or below the project's library.
  const homes = { photo: media, sound: `${media}/${sound}`, video: `${media}/${video}` };
  // Swaps the last part of the path, after a slash or a backslash, for the shared folder: with
  // `shared` as "lib", /work/studios/vase gives /work/studios/lib. A `dir` that ends in a
  // separator has no such part and would come out unchanged.
  const library = dir.replace(/[^/\\]+$/, shared);
  // With `media` "m", `sound` "s" and `jobs` "j", a sound job of the studio /p/a goes into
  // /p/a/m/s/j. The examples are filtered by section, so each stands under the folder it belongs
  // to, and JSON.stringify keeps each on a single line.
  const sectionLines = (section: Section, name: string) => [
    `- ${name} jobs go into \`${dir}/${homes[section]}/${jobs}\`; the library is \`${library}/${homes[section]}\`.`,
    ...JOB_EXAMPLES.filter((example) => example.section === section).map(
      ({ about, job }) => `- ${about}. Example: ${JSON.stringify(job)}`,
    ),
  ];
  // The models come last because mediaGuideRules gives indented lines that continue the point
  // before them; a rule put after that point would part them from it.
  return [
    '- Never make a picture, song, voice-over, sound or video yourself. Order it with a job file: one small JSON object in a .json file. The app prices the job, asks the user when it is not cheap, runs it, and writes "status" with "files" or "error" into the same file. Never write "status" yourself.',
    '- An order costs the user money. If you propose a plan for it, set scope.paidAllowed to true and name the price in the requirement.',
    '- Make missing job folders one level at a time with varnolt_file_mkdir. Give every job a new file named in its own words (vase-on-oak-table.json), never a numbered one, and name the file in your answer.',
    '- A job is taken up only while its section is shown: ask the user to open Media and its Photo, Sound or Video tab. Do not wait for the result or ask for its acceptance (varnolt_task_accept): you are told with their next message. If your plan goes on then, ask them to write just "Go on": it needs no second one.',
    '- "model" is an id from the lists below; "why" is one short line in the user\'s language on why it fits; "cheaper" and "better" name other models for the same task, which the user may take instead. In a sound or video job "draft": true only fills in the settings. Files are named by their bare name in the library. What the user calls variant 2 of an order has a name that ends with "-2".',
    ...sectionLines('photo', 'Photo'),
    ...sectionLines('sound', 'Sound'),
    ...sectionLines('video', 'Video'),
    ...timelineRules(dir),
    '- Models, with prices in dollars:',
    ...(await mediaGuideRules()),
  ];
}
