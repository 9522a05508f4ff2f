// What only the page has of a studio: words that are being typed, steps of a film, choices.
import { isRecord } from '../../shared/values.ts';
import { readStored, readStoredRecord, writeStored } from '../base/stored.ts';

/** Each by the path of the studio or document. */
const BY_PATH = [
  ...['vnt.videoPrefs', 'vnt.unfinishedFilms', 'vnt.photoDrafts'],
  ...['vnt.studioItems', 'vnt.devPick'],
];

/** Takes them along to where their studios lie now. */
export function moveNotes(placeOf: (path: string) => string): void {
  const follow = (_key: string, value: unknown) =>
    isRecord(value)
      ? Object.fromEntries(
          // What the new place has of its own stays.
          Object.entries(value).map(([path, of]) => [placeOf(path) in value ? path : placeOf(path), of]),
        )
      : value;
  for (const key of BY_PATH)
    if (readStored(key))
      writeStored(key, JSON.stringify(JSON.parse(JSON.stringify(readStoredRecord(key)), follow)));
}
