import { afterAll } from 'vitest';

// A browser ends a page's timers with the page. Those of Node would go on when the test's document is gone.
if ('document' in globalThis) {
  const started: NodeJS.Timeout[] = [];
  for (const name of ['setTimeout', 'setInterval'] as const) {
    const start = globalThis[name] as (...args: unknown[]) => NodeJS.Timeout;
    const startKept = (...args: unknown[]) => {
      const timer = start(...args);
      started.push(timer);
      return timer;
    };
    Object.assign(globalThis, { [name]: startKept });
  }
  afterAll(() => {
    for (const timer of started) clearTimeout(timer);
  });
}
