// What only the page has of a studio: words that are being typed, steps of a film, choices, and the way back.
import { isRecord } from '../../shared/values.ts';
import { readStored, readStoredRecord, writeStored } from '../base/stored.ts';

/** Each names its studios or documents by their paths. */
const STORED = [
  ...['vnt.videoPrefs', 'vnt.unfinishedFilms', 'vnt.photoDrafts'],
  ...['vnt.studioItems', 'vnt.devPick', 'studio:removed', 'studio:replaced'],
];

/** The notes that end with the page. */
const maps = new Set<Map<string, unknown>>();

/** A map whose keys are the paths of studios or files, or begin with them. */
export function mapByPath<Value>(): Map<string, Value> {
  const map = new Map<string, Value>();
  maps.add(map);
  return map;
}

/** Takes them along to where their studios lie now. */
export function moveNotes(placeOf: (path: string) => string): void {
  // What the new place has of its own stays.
  const move = (entries: readonly [string, unknown][]) => {
    const paths = new Set(entries.map(([path]) => path));
    return entries.map(([path, of]): [string, unknown] => [
      paths.has(placeOf(path)) ? path : placeOf(path),
      of,
    ]);
  };
  for (const map of maps) {
    const moved = move([...map]);
    map.clear();
    for (const [path, of] of moved) map.set(path, of);
  }
  const follow = (_key: string, value: unknown) =>
    typeof value === 'string'
      ? placeOf(value)
      : isRecord(value)
        ? Object.fromEntries(move(Object.entries(value)))
        : value;
  for (const key of STORED)
    if (readStored(key))
      writeStored(key, JSON.stringify(JSON.parse(JSON.stringify(readStoredRecord(key)), follow)));
}
