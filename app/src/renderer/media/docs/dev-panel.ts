// The left panel of Development: what to make, the pages, and with whom and in which design system.
import type { StudioDoc } from '../../../shared/channels/studio.ts';
import type { StudioKind } from '../../../shared/studio-docs.ts';
import { recordOf, textOf } from '../../../shared/values.ts';
import { button } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { svgIcon } from '../../base/icons.ts';
import { readStoredRecord, writeStored } from '../../base/stored.ts';
import { focusKey, keepFocus } from '../../media-kit/keep-focus.ts';
import { specSvg } from '../../specialists/icons.ts';
import { SPEC_SHOWCASE } from '../../specialists/showcase.ts';
import { STUDIO_ICON } from '../../studio/studio-icons.ts';
import type { StudioState } from '../../studio/studio-state.ts';
import { mediaState } from '../media-state.ts';
import { mediaReload, mediaSkeleton } from '../media-view.ts';
import { counted, mediaDocsAsk, titleOf } from './section-parts.ts';

/**
 * One record holds the picks of all studios, by folder.
 */
const DEV_PICK_KEY = 'vnt.devPick';

/**
 * The order here is the order of the buttons. Each key also ends the dictionary keys dev.kind. and
 * dev.kindd., and is what gets stored and handed to mediaDocsAsk, so a new kind needs its words as
 * well.
 */
export const DEV_KINDS = {
  site: STUDIO_ICON.page,
  landing: ['M6 3.5h12v17H6z', 'M9 8h6M9 11.5h6M10 16.5h4'],
  app: STUDIO_ICON.phone,
  bot: [
    'M5 10a2 2 0 0 1 2-2h10a2 2 0 0 1 2 2v7a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2z',
    'M12 4.5V8M9.5 13v1M14.5 13v1',
  ],
} as const;

/**
 * An empty string means that nothing is picked.
 */
type DevPick = Readonly<Record<'kind' | 'spec' | 'ds', string>>;

/**
 * Merged into the type that the whole Media view shares: a press on a page row sets the field, and
 * devPublish sends the page it names.
 */
declare module '../media-state.ts' {
  interface MediaState {
    /** The path of the page in the preview. */
    devAt?: string | undefined;
  }
}

/**
 * Empty as well while the studio's docs are not there yet.
 */
export const docsOfKind = (studio: StudioState, wanted: StudioKind): StudioDoc[] =>
  (mediaState(studio).docs ?? []).filter(({ kind }) => kind === wanted);

/**
 * Read from storage at each call, so a pick that was just written counts at once. What is stored
 * may lack a field or hold something else, hence the check of each one.
 */
function devPick(studio: StudioState): DevPick {
  const { kind, spec, ds } = recordOf(readStoredRecord(DEV_PICK_KEY)[studio.folder]);
  return { kind: textOf(kind), spec: textOf(spec), ds: textOf(ds) };
}

/**
 * Keeps the other studios' picks and this one's other fields: { spec: 'x' } over a stored kind
 * 'bot' leaves 'bot' in place. The write must come before the repaint, which reads the picks back
 * from storage.
 */
function choose(studio: StudioState, change: Partial<DevPick>): void {
  const all = { ...readStoredRecord(DEV_PICK_KEY), [studio.folder]: { ...devPick(studio), ...change } };
  writeStored(DEV_PICK_KEY, JSON.stringify(all));
  mediaDevPanel(studio);
}

/**
 * A pick can outlive what it names. A design system no longer among the docs, or a specialist not
 * in the showcase, adds no words; with neither, the lead is ''.
 */
function devAskLead(studio: StudioState): string {
  const { spec, ds } = devPick(studio);
  const system = docsOfKind(studio, 'design').find(({ path }) => path === ds);
  const who = SPEC_SHOWCASE.dev.some((id) => id === spec)
    ? t('dev.leadSpec', { who: t(`sp.n.${spec}`) })
    : '';
  return who + (system ? t('dev.leadDs', { name: titleOf(system) }) : '');
}

/**
 * The name and hint together form the focus key, so two rows that share a name, such as pages in
 * different folders, still differ by their path.
 */
function row(picture: Node, name: string, hint: string, isOn: boolean, press: () => void): HTMLElement {
  const made = button('tool wide', press, picture, el('span', 'cut', name));
  made.title = hint;
  made.ariaPressed = String(isOn);
  return focusKey(made, `${name} ${hint}`);
}

/**
 * Builds the whole panel anew from the media state and the stored picks. Nothing is updated in
 * place, so a change has to be stored before this is called.
 */
export function mediaDevPanel(studio: StudioState): void {
  const media = mediaState(studio);
  const { lib } = mediaSkeleton(studio);
  const picked = devPick(studio);
  const title = (text: string) => el('div', 'list-title', text);
  const orHint = (rows: HTMLElement[], hint: string) =>
    rows.length > 0 ? rows : [el('div', 'side-note', hint)];
  const kinds = Object.entries(DEV_KINDS).map(([kind, paths]) => {
    // The kind is stored first, which also replaces this very button; the lead is then read from
    // storage with the specialist and design system picked earlier.
    const made = row(svgIcon(paths), t(`dev.kind.${kind}`), t('mdoc.askHint'), picked.kind === kind, () => {
      choose(studio, { kind });
      mediaDocsAsk(studio, kind, 'dev', devAskLead(studio));
    });
    made.classList.add('dev-kind');
    made.append(el('span', 'side-note', t(`dev.kindd.${kind}`)));
    return made;
  });
  const pages = docsOfKind(studio, 'page').map(({ name, path }) =>
    row(svgIcon(DEV_KINDS.site), name, path, path === media.devAt, () => {
      // A press on the page already shown would only reload it.
      if (path === media.devAt) return;
      media.devAt = path;
      void mediaReload(studio);
    }),
  );
  // A second press unpicks: if `spec` is 'x', pressing 'x' again stores '', while pressing 'y'
  // stores 'y'. So at most one row per field is on.
  const choice = (field: 'spec' | 'ds', value: string, picture: Node, name: string, hint: string) => {
    const isOn = picked[field] === value;
    const made = row(picture, name, hint, isOn, () => choose(studio, { [field]: isOn ? '' : value }));
    if (isOn) made.append(el('span', 'side-note', t('dev.on')));
    return made;
  };
  const team = SPEC_SHOWCASE.dev.map((id) =>
    choice('spec', id, specSvg(id), t(`sp.n.${id}`), t(`sp.d.${id}`)),
  );
  const systems = docsOfKind(studio, 'design').map((doc) =>
    choice('ds', doc.path, specSvg('design'), titleOf(doc), doc.path),
  );
  // Read before the old body goes, since the new one starts at the top. At the first paint there
  // may be no body, which gives 0.
  const top = lib.firstElementChild?.scrollTop ?? 0;
  const body = el(
    'div',
    'pane-body dev-panel',
    ...[title(t('dev.make')), ...kinds],
    ...[
      title(counted(t('dev.pages'), pages.length)),
      ...orHint(pages, media.docsError || t('dev.pagesEmpty')),
    ],
    ...[title(t('dev.team')), ...team],
    ...[title(t('dev.ds')), ...orHint(systems, t('dev.dsEmpty'))],
  );
  keepFocus(lib, () => lib.replaceChildren(body));
  // Only after the body is in the page: an element outside it has no layout and can't be scrolled.
  body.scrollTop = top;
}
