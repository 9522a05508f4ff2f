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

/** What came of each order, or is still to come, by the id that the window gave it. */
const answers = new Map<string, Promise<unknown>>();

export function remembered<Answer>(id: string, answer: Promise<Answer>): Promise<Answer> {
  answers.set(id, answer);
  return answer;
}

/** For a page that was loaded anew while it waited. It has nothing to tell of an order that is unknown here. */
export const answerTo = (id: string): Promise<unknown> =>
  answers.get(id) ?? Promise.resolve({ ok: false, stopped: true, taken: true });
