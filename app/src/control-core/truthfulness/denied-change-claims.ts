// "I tried it in a copy, nothing was changed." Only a sentence that says no more than this counts: "If the import fails,
// nothing was changed" tells of the program.
import words from '../../../data/control/engine-claim-words.json' with { type: 'json' };

const { lead, nothing } = words.deniedChange;
const DENIES = new RegExp(`^\\P{L}*(?:${lead})?(?:${nothing.join('|')})\\P{L}*$`, 'iu');

export const deniesChange = (sentence: string): boolean => DENIES.test(sentence);
