// A question to the window. Its answer comes back as a message of its own, under the question's token.
import { recordOf, textOf } from '../../../shared/values.ts';
import type { PageHandle } from '../../core/shell-types.ts';
import { type Body, refuse } from './ovrel-remote-protocol.ts';

export function createAsk(getPage: () => PageHandle | undefined, name: string, waitMs: number) {
  const waiting = new Map<string, (answer: Body) => void>();
  let asked = 0;
  return {
    /** A late answer, or a repeated one, finds nobody. */
    take: (answer: unknown): void => waiting.get(textOf(recordOf(answer).token))?.(recordOf(answer)),

    ask: (channel: string, question: object): Promise<Body> =>
      new Promise((resolve) => {
        const page = getPage();
        if (!page) return resolve(refuse('app-window-closed'));
        const token = `${name}-${++asked}`;
        const end = (answer: Body) => {
          clearTimeout(timer);
          waiting.delete(token);
          resolve(answer);
        };
        const timer = setTimeout(end, waitMs, refuse('window-no-reply')).unref();
        waiting.set(token, end);
        page.send(channel, { token, ...question });
      }),
  };
}
