let count = 0;
let tell: (count: number) => void = () => {};

/** Hears how many files the studios are making: the end of the workspace would cut them off, and some are paid for. */
export function onStudioWork(listener: (count: number) => void): void {
  tell = listener;
}

export async function counted<Result>(work: () => Promise<Result>): Promise<Result> {
  change(1);
  try {
    return await work();
  } finally {
    change(-1);
  }
}

function change(by: number): void {
  count += by;
  tell(count);
}
