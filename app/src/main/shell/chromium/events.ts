import type { Cancellable } from '../../core/shell-types.ts';

/** An event that its listeners may refuse. */
export function cancellable(): Cancellable & { refused: boolean } {
  return {
    refused: false,
    preventDefault() {
      this.refused = true;
    },
  };
}
