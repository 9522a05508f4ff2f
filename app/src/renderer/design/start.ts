/*
 * Registers the design feature with the studio, the shared calls and the settings. The sheets,
 * pages and rows behind these entries are imported only when asked for, so starting up doesn't
 * load them. It also applies the workspace's live style once and again at each notice from the
 * bridge.
 */
import { setLiveStyle } from '../base/styles.ts';
import { sundrel } from '../base/sundrel.ts';
import { offer } from '../state/calls/index.ts';
import { addAdminPane, addSettingsRows } from '../state/settings.ts';
import { colAround } from '../studio/chat-link.ts';
import { addStudioKind } from '../studio/studio-table.ts';

/** The owner's copy of the built-in system restyles the workspace. Everybody else gets an empty text. */
async function applyOwnLook(): Promise<void> {
  const answer = await sundrel()
    .designAppCss()
    .catch(() => undefined);
  // A rejected call leaves the current style alone, while an answer that isn't `ok` clears it.
  if (answer) setLiveStyle('design-live', answer.ok ? answer.css : '');
}

async function openDesignSheet(path: string, trigger?: Element | null): Promise<boolean> {
  const col = colAround(trigger);
  // Without a column around the trigger the result is false, and the window's code isn't loaded.
  return col !== undefined && (await import('./design-window.ts')).openDesignSheet(col, path);
}

export function startDesign(): void {
  addStudioKind('design', { load: async () => (await import('./studio-sheet.ts')).designSheet });
  offer({
    designSystemPreview: async (text) => (await import('./card-strip.ts')).designSystemPreview(text),
    loadDesignPage: async () => (await import('./design-page.ts')).showDesignPage,
    openDesignSheet,
  });
  addSettingsRows('designSystem', async (place) =>
    (await import('./settings-rows.ts')).designSystemRow(place),
  );
  addAdminPane('design', async (place) => (await import('./settings-rows.ts')).ownerDesignPane(place));
  // The entries above are registered even when the bridge lacks this call; only the live style is
  // skipped.
  if (!sundrel()?.designAppCss) return;
  void applyOwnLook();
  sundrel().onDesignAppCss(applyOwnLook);
}
