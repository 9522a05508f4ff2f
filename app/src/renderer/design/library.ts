import type { Fields } from '../../shared/design/document.ts';
import { ask } from '../base/ask.ts';
import { sundrel } from '../base/sundrel.ts';

interface Shipped {
  /** Ready components in their groups. */
  readonly catalog: Readonly<Fields>;
  /** Ready schemes, scenarios and rules. */
  readonly library: Readonly<Fields>;
}

let asked: Promise<Shipped> | undefined;

/** Asked once in the window's life. After a failure both are empty. */
export function dsLoadCatalog(): Promise<Shipped> {
  asked ??= ask(() => sundrel().designCatalog()).then((answer) =>
    answer.ok ? answer : { catalog: {}, library: {} },
  );
  return asked;
}
