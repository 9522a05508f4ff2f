// What counts as a document of a chat's studio, and what as the studio's own words.

/** Begins the quote with which a studio tells the agent about itself. The person has quoted nothing. */
export const STUDIO_QUOTE_HEAD = '[VARNOLT Studio]\n';

export type StudioKind = 'design' | 'arch' | 'doc' | 'page';

const KINDS: readonly (readonly [StudioKind, RegExp])[] = [
  ['design', /\.design\.json$/i],
  ['arch', /\.arch\.json$/i],
  ['doc', /\.md$/i],
  ['page', /\.html?$/i],
];

const entryOf = (name: string) => KINDS.find(([, ending]) => ending.test(name));

export const kindOf = (name: string): StudioKind | undefined => entryOf(name)?.[0];

/** A document's name without the ending of its kind. */
export const studioDocTitle = (name: string): string => name.replace(entryOf(name)?.[1] ?? '', '');
