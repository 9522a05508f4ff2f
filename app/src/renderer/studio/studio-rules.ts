// What a chat's agent is told about the studio.
import { t, uiLang } from '../base/i18n.ts';
import { studioKinds, studioMedia } from './studio-table.ts';

/**
 * Each entry is one bullet of the joined text, so it brings its own dash and has no line break in
 * it. These come right after the line that gives the folder's path, and can therefore say "the
 * Studio folder" without repeating it.
 */
const OPENING = [
  '- A plan, text, design or page the user asks for is a Studio document: write it as a file, a plan or checklist tool does not replace the file.',
  // An "@" behind a blank would name a file to the Claude program: hence the quotes around "@media".
  '- Put every document you make for this chat into the Studio folder, one file per document: plans and texts as .md (tasks as "- [ ] item"), a design system as .design.json, a page or landing as one self-contained .html (charset and viewport tags, inline CSS; no scripts, since none runs in the Studio, unless it has to calculate: then tell the user to press “In the browser” above the page; no external links, fonts or images; images only as data: URLs, each on a line of its own; a command puts photos in, shrunk first, so that the whole file stays under 8 MB). The preview is only 350 to 750 pixels wide: let a page of a paper size, such as a poster in A3, show itself whole there by `@media screen and (max-width: 800px) { html { zoom: 0.3 } }`.',
  '- A script that no page loads, such as one that makes a Word file, and its data go into the subfolder `scripts`: what lies among the pages goes online with them.',
  '- Before you create a file there, list the Studio folder once (the app checks that you looked before you write).',
  '- To change a document, edit its file in place: the Studio shows every save at once. A new file becomes the next document in the Studio.',
];

/**
 * These follow the rules of the single document kinds. Buttons and sections stand here under their
 * English names whatever the window's language is; `namesInWindow` supplies the translations. A
 * button newly named in a rule therefore needs its entry in `NAMED_IN_RULES`, too.
 */
const CLOSING = [
  '- Build a page from the tokens of the design system in this folder. If the user asks for a page and there is no design system yet, make the design system first.',
  '- Do not paste the document into the chat: answer briefly and name the file.',
  '- Only the user can publish: a page that lies in the Studio folder, with the button "Publish" above it in the section Development. Asked to publish one, put it there and say so, and name the other pages of the folder, which go online with it. But a page in the Studio folder of another chat stays there: tell the user to look for its name in the search field on the left, to open it from there, and to press "Publish" in the section Development of the window that opens. If the user has deleted that chat, copy the page into this Studio folder.',
  '- A published site opens with index.html, and without one with the page that was in view when the user first published. To have it open with another page, rename that page to index.html, mend the links to it, and ask the user to publish again.',
  '- A published page stays on its server as it was, also when its file here is changed or deleted, or another page is published: after a change to a site that is online, tell the user that visitors see it once they publish again. Asked to take one off the site, offer to change its text, such as to "This offer is over": the user then publishes it again. To remove it altogether, the user deletes the file in the panel of their hosting, where it may also lie as index.html.',
];

/** No guard is switched off for a studio: this is how a file gets past them. */
const THROUGH_THE_GUARDS = [
  '- Write Studio files with the varnolt_file_ tools, and put photos into a page with varnolt_command: your own edit tools and shell do not reach the folder.',
  '- Read a document before you change it.',
  '- Begin your answer with what you created or changed, and name every new file in it: a .json file that the answer does not name counts as an orphan.',
];

/** What the rules call by its English name, and its key in the dictionary. */
export const NAMED_IN_RULES = {
  Media: 'media.name',
  Photo: 'mstudio.sec.photo',
  Sound: 'mstudio.sec.sound',
  Video: 'mstudio.sec.video',
  Development: 'mstudio.sec.dev',
  Publish: 'dev.publish',
  'Own video': 'mvideo.ownVideo',
  Build: 'mvideo.cut.go',
  Properties: 'mvideo.side.props',
  'Fade out': 'mvideo.fx.fadeOut',
  'Lower the music while the Voice lane sounds': 'mvideo.tl.duck',
};

/** Nobody finds the button "Build" in a Russian window. */
function namesInWindow(): string[] {
  // The rules already use the English names. An empty list, unlike an empty string, leaves no
  // blank line in the joined text.
  if (uiLang() === 'en') return [];
  // Looked up at each call, so the names fit the language set at that moment: under 'ru' the entry
  // `Build` gives "Build" is «Собрать».
  const names = Object.entries(NAMED_IN_RULES).map(([name, key]) => `"${name}" is «${t(key)}»`);
  return [`- Call buttons and sections as the user's window does: ${names.join(', ')}.`];
}

/**
 * Puts the text together anew at each call, from the kinds and the media entry registered by then.
 * If the rules of one kind or of the media fail, the whole call rejects: the caller gets no
 * partial text.
 */
export async function studioRuleText(dir: string): Promise<string> {
  // The kinds are asked side by side, yet their rules keep the order of the map, whichever answers
  // first. A kind without rules counts as an empty list, which `flat` drops below: [a, b], [] and
  // [c] become a, b, c.
  const ofKinds = await Promise.all([...studioKinds.values()].map((kind) => kind.rules?.() ?? []));
  // The order of the parts is the order in which the agent reads them. Without a media entry the
  // `?? []` is needed, since spreading undefined into an array throws.
  return [
    `This chat has a Studio: a document window beside the chat. Studio folder: \`${dir}\``,
    ...OPENING,
    ...ofKinds.flat(),
    ...CLOSING,
    ...((await studioMedia.entry?.rules(dir)) ?? []),
    ...namesInWindow(),
    ...THROUGH_THE_GUARDS,
  ].join('\n');
}
