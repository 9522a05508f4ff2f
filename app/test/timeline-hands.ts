// A person's hands on the timeline: real pointer and key events, aimed in seconds.
import type { Locator, Page } from 'playwright-core';

type Point = { x: number; y: number };
const tenth = (seconds: number) => Math.round(seconds * 10) / 10;

export function timelineHands(page: Page, root = page.locator('.media-tl')) {
  const laneOf = (key: string) => root.locator(`.tl-lane[data-lane="${key}"]`);

  /** The place of a second on a lane or on the `ruler`; `down` is the share of its height. */
  const point = (key: string, second: number, down = 0.75): Promise<Point> =>
    (key === 'ruler' ? root.locator('.tl-ruler') : laneOf(key)).evaluate(
      async (lane, [at = 0, share = 0]) => {
        const lanes = lane.closest('.tl') as HTMLElement;
        const { offsetTop, offsetHeight } = lane as HTMLElement;
        // The lane is brought into view, below the ruler.
        if (lane.matches('.tl-lane'))
          lanes.scrollTop = Math.min(
            offsetTop - 28,
            Math.max(lanes.scrollTop, offsetTop + offsetHeight - lanes.clientHeight),
          );
        await new Promise(requestAnimationFrame);
        const box = lane.getBoundingClientRect();
        const style = getComputedStyle(lane);
        const [pps = 0, zoom = 0] = ['--pps', '--app-zoom'].map((name) =>
          Number(style.getPropertyValue(name)),
        );
        return { x: box.left + (12 + at * pps) * (zoom || 1), y: box.top + box.height * share };
      },
      [second, down],
    );

  /** The bin is painted anew while its files arrive, so the element may go between two looks. */
  async function middleOf(target: Locator): Promise<Point> {
    const box = await target.evaluate((element) => {
      element.scrollIntoView({ block: 'nearest' });
      return element.getBoundingClientRect().toJSON() as DOMRect;
    });
    return box.width > 0 ? { x: box.x + box.width / 2, y: box.y + box.height / 2 } : middleOf(target);
  }

  async function dragPoints(from: Point, to: Point, held?: string, beforeRelease?: () => Promise<unknown>) {
    if (held) await page.keyboard.down(held);
    await page.mouse.move(from.x, from.y);
    await page.mouse.down();
    await page.mouse.move(to.x, to.y, { steps: 3 });
    await beforeRelease?.();
    await page.mouse.up();
    if (held) await page.keyboard.up(held);
  }

  /** The exact starts and ends of a lane's blocks in view. */
  const spans = (key: string): Promise<[number, number][]> =>
    laneOf(key)
      .locator('[data-sel]')
      .evaluateAll((blocks) =>
        blocks.map(({ style }): [number, number] => {
          const at = Number(style.getPropertyValue('--at'));
          return [at, at + Number(style.getPropertyValue('--len'))];
        }),
      );

  return {
    ...{ root, laneOf, point, middleOf, dragPoints, spans },
    /** A lane as "0-6 6-12", to a tenth of a second. */
    lane: async (key: string) => (await spans(key)).map((span) => span.map(tenth).join('-')).join(' '),
    button: (act: string) => root.locator(`[data-act="${act}"]`),
    headButton: (key: string, act: string) =>
      root.locator(`.tl-head[data-lane="${key}"] [data-act="${act}"]`),
    choose: (text: string | RegExp) =>
      page.locator('.media-menu .menu-row', { hasText: text }).first().click(),
    timecode: () => root.locator('.tl-code .timecode').first().textContent(),

    async click(key: string, second: number, options?: Parameters<Page['mouse']['click']>[2]): Promise<void> {
      const { x, y } = await point(key, second);
      await page.mouse.click(x, y, options);
    },
    drag: async (
      key: string,
      from: number,
      to: number,
      held?: string,
      beforeRelease?: () => Promise<unknown>,
    ) => dragPoints(await point(key, from), await point(key, to), held, beforeRelease),
    /** Takes the edge of a block, and moves it `by` seconds. */
    async dragEdge(key: string, index: number, edge: 'left' | 'right', by: number): Promise<void> {
      const handle = await middleOf(laneOf(key).locator(`[data-part="${edge}"]`).nth(index));
      const zero = await point(key, 0, 0.85);
      const moved = await point(key, by);
      await dragPoints({ ...handle, y: zero.y }, { x: handle.x + moved.x - zero.x, y: zero.y });
    },
    async drop(source: Locator, key: string, second: number, held?: string): Promise<void> {
      const to = await point(key, second, 0.5);
      await source.hover();
      await dragPoints(await middleOf(source), to, held);
    },

    /** Presses the key at the place of a Latin letter while the layout gives another. */
    async pressAs(letter: string, key: string): Promise<void> {
      const session = await page.context().newCDPSession(page);
      for (const type of ['keyDown', 'keyUp'] as const)
        await session.send('Input.dispatchKeyEvent', { type, key, code: `Key${letter}` });
      await session.detach();
    },
  };
}
