// What every section and control of one design-system page is handed. It outlives the page's rebuilds.
import type { DesignSystemDoc, Named } from '../../shared/design/document.ts';

export interface PageContext {
  readonly ds: DesignSystemDoc;
  readonly page: HTMLElement;
  /** The file, when the page has one. */
  readonly path?: string | undefined;
  /** Hands the system over to be written. Without it the page is read-only. */
  readonly save?: (() => void) | undefined;
  readonly onComment?: ((label: string, text: string) => void) | undefined;
  rebuild(): void;
  /** Drawings that are made again a moment after each save; they hold no field that could lose its focus. */
  followers: (() => void)[];
  /** The theme in which every value is shown and edited. */
  theme: string;
  tryOpen: boolean;
  /** The name of a component, or of a free sample. */
  trySel: string;
  tryState: string;
  /** The free samples with what was tried on them. */
  tryFree?: Named[];
}

type Change<Args extends unknown[]> = (...args: Args) => unknown;

/** The change, followed by a save. Nothing on a read-only page, which shows its controls so. */
export const saving = <Args extends unknown[]>({ save }: PageContext, change: Change<Args>) =>
  save &&
  ((...args: Args): void => {
    change(...args);
    save();
  });

/** The same for a change of the page's structure. */
export const rebuilding = <Args extends unknown[]>({ save, rebuild }: PageContext, change: Change<Args>) =>
  save &&
  ((...args: Args): void => {
    change(...args);
    save();
    rebuild();
  });

/** Fills the box now, and again whenever a value was edited. */
export function following(ctx: PageContext, box: HTMLElement, draw: () => readonly Node[]): HTMLElement {
  const fill = () => box.replaceChildren(...draw());
  ctx.followers.push(fill);
  fill();
  return box;
}
