// The section's choices, common to all studios, and the window's own copy of each studio's montage.
import { CUT_TEXT_SIZE, CUT_TEXT_Y } from '../../shared/montage/limits.ts';
import { cutNormalize } from '../../shared/montage/normalize.ts';
import type { Caption } from '../../shared/montage/record.ts';
import { recordOf, textOf } from '../../shared/values.ts';
import { oneOf, toNumber } from '../../shared/video/numbers.ts';
import { cleanDraft } from '../../shared/video/video-draft.ts';
import { readStored, readStoredRecord, writeStored } from '../base/stored.ts';
import { VTL_LENGTHS } from '../timeline/index.ts';

const VIDEO_PREFS_KEY = 'vnt.videoPrefs';
const VIDEO_CUTS_MAX = 20;

export const VIDEO_TABS = [
  'media',
  'create',
  'motion',
  'layouts',
  'text',
  'trans',
  'color',
  'project',
] as const;
export type VideoTab = (typeof VIDEO_TABS)[number];

const NEW_CAPTION: Omit<Caption, 'id' | 'grp' | 'at' | 'text'> = {
  x: 0.5,
  y: CUT_TEXT_Y.bottom,
  size: CUT_TEXT_SIZE.m,
  color: '#ffffff',
  plate: false,
  bold: true,
  dur: 3,
  anim: '',
  out: '',
};

export function videoPrefs(studio: string) {
  const stored = readStoredRecord(VIDEO_PREFS_KEY);
  const own = recordOf(recordOf(stored.cuts)[studio]);
  const cut = cutNormalize(own);
  return {
    tab: oneOf(VIDEO_TABS, stored.tab, 'media'),
    side: oneOf(['props', 'ai'] as const, stored.side, 'props'),
    tlOff: stored.tlOff === true,
    libOff: stored.libOff === true,
    sideOff: stored.sideOff === true,
    draft: cleanDraft(stored.draft, VTL_LENGTHS),
    textDraft: { ...NEW_CAPTION, text: textOf(recordOf(stored.words)[studio]) },
    cut,
    // Something else in its place is no montage, and must not be written over the file.
    cutLocal: Array.isArray(own.clips),
    cutOnDisk: own.onDisk === true,
    cutChanged: { text: JSON.stringify(cut), at: toNumber(own.changedAt) || 0 },
  };
}

type Stored = Omit<ReturnType<typeof videoPrefs>, 'cutLocal' | 'cutChanged'> & { readonly studio: string };

/** The stored montage may win at the next opening, so none is better than an empty or an old one. */
export function storePrefs(stored: Stored, withCut: boolean): void {
  const { tab, side, tlOff, libOff, sideOff, draft, studio, textDraft } = stored;
  const before = readStoredRecord(VIDEO_PREFS_KEY);
  const cuts = { ...recordOf(before.cuts) };
  // Of each film the words that are typed and not added yet.
  const words = { ...recordOf(before.words), [studio]: textDraft.text || undefined };
  const store = () => {
    const kept = Object.fromEntries(Object.entries(cuts).slice(-VIDEO_CUTS_MAX));
    const text = JSON.stringify({ tab, side, tlOff, libOff, sideOff, draft, words, cuts: kept });
    writeStored(VIDEO_PREFS_KEY, text);
    return readStored(VIDEO_PREFS_KEY) === text;
  };
  if (withCut) cuts[studio] = { ...stored.cut, onDisk: stored.cutOnDisk };
  if (store()) return;
  delete cuts[studio];
  store();
}
