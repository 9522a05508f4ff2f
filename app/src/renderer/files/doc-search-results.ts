// The files that the search of the left drawer finds, under its chats.
import type { DocSearchHit } from '../../shared/channels/files.ts';
import { nameAmong } from '../../shared/telling-name.ts';
import { ask } from '../base/ask.ts';
import { button, firstPress } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { fileName } from '../base/file-names.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { calls } from '../state/calls/index.ts';
import { kindIcon } from './file-kinds.ts';

const DOC_SEARCH_MIN = 2;
/** Of the files that are too large to be searched. */
const NAMED_MAX = 3;

/** Only its folder tells `dist/desk.js`, which a build has made, from `src/desk.ts`. */
const withoutEnding = (path: string): string => path.replace(/\.[^/]*$/, '');

function hitRow(hit: DocSearchHit, _at: number, hits: readonly DocSearchHit[]): HTMLElement {
  const { path, name, rel, snippet } = hit;
  const all = hits.map((each) => withoutEnding(each.rel));
  const known = withoutEnding(rel);
  const [title, below] = snippet ? [nameAmong(all, known) + rel.slice(known.length), snippet] : [name, rel];
  const text = el('span', 'cut', fileName('', title), el('small', 'cut', below));
  const open = () => void calls.openFileViewer({ path, name, dir: false }, row);
  const row: HTMLElement = button('doc-hit', firstPress(open), kindIcon(name, false), text);
  row.title = rel;
  return row;
}

interface Found {
  readonly rows: readonly HTMLElement[];
  /** The search didn't get everywhere. */
  readonly isPart?: boolean;
  readonly isEarly?: boolean | undefined;
}

async function find(query: string, isPatient = false): Promise<Found> {
  if (query.length < DOC_SEARCH_MIN) return { rows: [] };
  const answer = await ask(() => sundrel().searchDocs(query, isPatient));
  if (!answer.ok) return { rows: [] };
  const title = answer.hits.length > 0 ? [el('div', 'list-title', t('chat.searchDocs'))] : [];
  const files = answer.tooLarge?.slice(0, NAMED_MAX).join(', ');
  const note = files ? t('chat.searchTooLarge', { files }) : t('chat.searchMore');
  const more = answer.more ? [el('div', 'drawer-note', note)] : [];
  const rows = [...title, ...answer.hits.map(hitRow), ...more];
  return { rows, isPart: answer.more, isEarly: answer.isEarly };
}

/** The chat search draws often and the walk is costly: the last query is asked once, and keeps its rows. */
export function createDocSearch() {
  let last: { readonly query: string; readonly found: Promise<Found> } | undefined;
  let requests = 0;

  async function fill(box: HTMLElement, query: string, hasChats: boolean): Promise<void> {
    requests += 1;
    const request = requests;
    if (last?.query !== query) {
      last = { query, found: find(query) };
      box.replaceChildren(el('div', 'drawer-note', t('chat.searchDocsWait')));
    }
    const { rows, isEarly } = await last.found;
    if (request !== requests || rows[0]?.parentElement === box) return;
    const focused = box.querySelector<HTMLElement>(':focus')?.title;
    box.replaceChildren(
      ...(rows.length > 0 || hasChats ? rows : [el('div', 'drawer-note', t('chat.searchEmpty'))]),
    );
    if (focused) rows.find((row) => row.title === focused)?.focus({ preventScroll: true });
    if (isEarly) searchAgain(query, true);
  }

  /** What was found so far stands until the answer is here. */
  function searchAgain(query: string, isPatient = false): void {
    last = { query, found: find(query, isPatient) };
    calls.refreshProjectChats();
  }

  /** Projects have come or gone, as when a disk answers again: what the search could not reach may be found now. */
  async function searchRest(): Promise<void> {
    const search = last;
    if (!(await search?.found)?.isPart || !search || search !== last) return;
    searchAgain(search.query);
  }

  return { fill, searchRest };
}
