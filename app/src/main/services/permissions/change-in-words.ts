// A studio keeps houses, designs, the edits of films and paid orders as numbers and ids, which nobody can judge.
// Their cards say instead what becomes of them.
import { dirname, join } from 'node:path';
import { isDesignSystemFile } from '../../../shared/design/document.ts';
import { designInWords } from '../../../shared/design/in-words.ts';
import { houseInWords } from '../../../shared/house/in-words.ts';
import { archIsHouseFile } from '../../../shared/house/model.ts';
import { MEDIA_FOLDERS } from '../../../shared/media/names.ts';
import { photoTitle } from '../../../shared/media/photo.ts';
import { timelineInWords } from '../../../shared/montage/in-words.ts';
import { svgInWords } from '../../../shared/svg-in-words.ts';
import { parseRecord, recordOf, textOf } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { t } from '../../core/i18n.ts';
import { readFileSync } from '../../core/safe/patient-fs.ts';
import type { TextChange } from './change-preview.ts';

type Telling = (before: string | undefined, after: string) => string[];

interface Told {
  /** One for each thing that changes; none for any other file, and where it can't be read. */
  readonly lines: readonly string[];
  /** The file is an order to a paid service. */
  readonly order?: Order;
}

export interface Order {
  readonly lines: readonly string[];
  /** The person is not asked again before the money is spent. */
  readonly isPaidAtOnce: boolean;
}

/** Each area tells the orders that go to its own services. */
const orders: ((path: string, text: string) => Order | undefined)[] = [];

export const tellOrders = (tell: (typeof orders)[number]): unknown => orders.push(tell);

const textAt = (path: string): string | undefined => orElse(() => readFileSync(path, 'utf8'), undefined);

/** What the person calls the files of the library, whose own names are only numbers. */
export function titlesIn(library: string): Map<string, string> {
  const { video, sound } = MEDIA_FOLDERS;
  const namesIn = (index: string, nameOf: (item: Record<string, unknown>) => string) =>
    Object.entries(recordOf(parseRecord(textAt(join(library, index)) ?? '')?.items)).map(
      ([file, item]) => [file, nameOf(recordOf(item))] as const,
    );
  return new Map([
    ...namesIn('.media.json', ({ title, prompt }) => {
      const name = photoTitle({ title: textOf(title), prompt: textOf(prompt) });
      return name ? `${t('mvideo.bin.photo')} · ${name}` : t('mvideo.bin.photo');
    }),
    ...namesIn(join(video, '.video.json'), ({ title }) => textOf(title)),
    ...namesIn(join(sound, '.sound.json'), ({ title }) => textOf(title)),
  ]);
}

function tellingOf(path: string, isNew: boolean, [first]: readonly TextChange[]): Telling | undefined {
  if (archIsHouseFile(path)) return houseInWords;
  if (isDesignSystemFile(path)) return designInWords;
  // Of a chart that is drawn anew, too, nobody compares the coordinates.
  if (/\.svg$/i.test(path)) return (before, after) => (first?.oldText === before ? svgInWords(after) : []);
  if (!isNew || !/\.json$/i.test(path)) return undefined;
  // A chat's studio lies beside the library that all of the project's chats share.
  const { timeline, shared, media } = MEDIA_FOLDERS;
  const snapshot = join(dirname(path), '..', timeline, 'timeline.json');
  const library = join(dirname(path), '../../../..', shared, media);
  return (_before, after) =>
    timelineInWords(
      after,
      () => textAt(snapshot) ?? '',
      () => titlesIn(library),
    );
}

/** The same of a whole file that a command has written anew. */
export const replacedInWords = (path: string, before: string | undefined, after: string): string[] =>
  before === undefined ? [] : (tellingOf(path, false, [])?.(before, after) ?? []);

export function changeInWords(path: string, changes: readonly TextChange[]): Told {
  const nothing = { lines: [] };
  const isNew = changes.every(({ oldText }) => oldText === undefined);
  const tell = tellingOf(path, isNew, changes);
  const mayOrder = /\.json$/i.test(path);
  if (changes.length === 0 || !(tell || mayOrder)) return nothing;
  const before = isNew ? undefined : textAt(path);
  let after = before ?? '';
  for (const { oldText, newText } of changes) {
    if (oldText !== undefined && !after.includes(oldText)) return nothing;
    after = oldText === undefined ? newText : after.replace(oldText, () => newText);
  }
  const [order] = mayOrder ? orders.flatMap((orderIn) => orderIn(path, after) ?? []) : [];
  return order ? { lines: order.lines, order } : { lines: tell?.(before, after) ?? [] };
}
