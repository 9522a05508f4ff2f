// The ways into the studio's views. Each finds its way from any state, so that a single view can be walked alone.
import type { Page } from 'playwright-core';
import { handsOn } from '../hands.ts';
import type { View } from '../walk.ts';

export const WINDOW = '.plan-window';
/** Folders, recordings, design systems and what goes to an agent keep their language; a system has {references}. */
const CONTENT =
  /^other language .*(\[VARNOLT Studio\]|Студия|\/tmp\/|\d\d:\d\d|My system|\.ds-|"Тёмная|"Светлая)|^unfilled text .*\.ds-/;
/** The playhead hands a joint's press on; lanes scroll under the ruler, which ends where the film does. */
const TIMELINE = /covered by .*tl-(playhead|code|ruler)|^text of div.tl-ruler/;

export function studioHands(page: Page) {
  const { at, press } = handsOn(page);
  const key = (name: string) => press(`[data-focus="${name}"]`);
  const shows = (selector: string) => at(selector).isVisible();

  async function openChat(): Promise<void> {
    await at('.chat-row').waitFor();
    if (!(await shows('.answer-foot'))) await at('.chat-row').click();
  }

  async function section(name: string): Promise<void> {
    if (await shows(`.media-body.is-${name}`)) return;
    if (!(await shows('.sections'))) {
      await openChat();
      await press('.media-head-btn');
      await at('.media-body').waitFor();
    }
    await press(`[data-section="${name}"][role="tab"]`);
    await at(`.media-body.is-${name}`).waitFor();
  }

  async function doc(name: string, title: string, sheet: string): Promise<void> {
    if (await shows(sheet)) return;
    await section(name);
    await press('.doc-tile', title);
    await at(sheet).waitFor();
  }

  /** Views that all begin by `enter`. What floats is judged alone, and Escape must close it. */
  function viewsOf(prefix: string, enter: () => Promise<unknown>) {
    const view = (name: string, open?: View['open'], more: Partial<View> = {}): View => ({
      name: name ? `${prefix}-${name}` : prefix,
      within: WINDOW,
      meant: new RegExp(`${CONTENT.source}|${TIMELINE.source}`),
      open: (say) => enter().then(() => open?.(say)),
      ...more,
    });
    const popup = (name: string, open: View['open'], within = '.media-menu') =>
      view(name, open, { within, close: 'escape' });
    return { view, popup };
  }

  return { at, press, key, shows, openChat, section, doc, viewsOf };
}
