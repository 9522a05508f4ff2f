/*
 * Ties the Media view to the studios, the settings and the window's events, and leaves the heavy
 * code to dynamic imports. `startMedia` hands over the loaders and adds the listeners; it should
 * run once, as a second run would add them again. From then on events lead to price notices or to
 * `reloadViews`, which goes through the open studios, while `shownFile` answers from the section
 * in sight.
 */
import { el } from '../base/el.ts';
import { setCard } from '../base/setting-row.ts';
import { addSettingsRows } from '../state/settings.ts';
import { openStudios, type StudioState } from '../studio/studio-state.ts';
import { addStudioMedia } from '../studio/studio-table.ts';
import { mediaPricesChanged, mediaSendQuotes, studioTakeAtts, tellPricesChanged } from './chat-quotes.ts';
import { mediaShows, mediaState, type SectionName } from './media-state.ts';
import { addMediaSection, loadedSections } from './section-table.ts';

const DOC_SECTIONS = ['docs', 'design', 'arch'] as const;

/**
 * The module is fetched at the first call; later calls get the same one.
 */
const view = () => import('./media-view.ts');

/** Reloads the open Media views; with sections, only those that show one of them. */
async function reloadViews(sections?: readonly SectionName[]): Promise<void> {
  // The view is imported only after a studio has passed the check, so an event with no matching
  // Media view open loads nothing.
  for (const studio of openStudios())
    if (sections ? sections.some((section) => mediaShows(studio, section)) : mediaShows(studio))
      void (await view()).mediaReload(studio);
}

function shownFile(studio: StudioState): string | undefined {
  const { section, devAt } = mediaState(studio);
  if (section === 'dev') return devAt;
  // A section whose code has not come yet, or that has no `exportSource`, gives no file.
  const source = loadedSections.get(section)?.exportSource?.(studio);
  // Of a film it is only the first clip.
  return source?.film ? undefined : source?.path;
}

export function startMedia(): void {
  addStudioMedia({
    load: async () => (await view()).mediaView,
    rules: async (dir) => (await import('./agent-rules.ts')).studioMediaRules(dir),
    sendQuotes: mediaSendQuotes,
    shownFile,
    takeAtts: studioTakeAtts,
  });
  // The three names share one section object, which has to tell them apart by the studio's state.
  for (const name of DOC_SECTIONS)
    addMediaSection(name, async () => (await import('./docs/docs-section.ts')).docsSection);
  addMediaSection('photo', async () => (await import('./photo/photo-section.ts')).photoSection);
  addMediaSection('dev', async () => (await import('./docs/dev-section.ts')).devSection);
  addSettingsRows('mediaKeys', async () => {
    const { buildMediaKeyRows } = await import('./owner/key-rows.ts');
    return el('div', 'set-slot', ...buildMediaKeyRows().map((row) => setCard(row)));
  });
  window.addEventListener('turn-files', () => void reloadViews(DOC_SECTIONS));
  // Signing in or out changes who pays, and at what markup.
  window.addEventListener('varnolt-account', tellPricesChanged);
  // The prices are dealt with before the reload. No list is given, so all studios that show Media
  // are reloaded, whatever their section.
  window.addEventListener('media-markup', () => {
    mediaPricesChanged();
    void reloadViews();
  });
}
