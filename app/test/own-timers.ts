import { afterAll } from 'vitest';

// A file's timers end with it. Those of Node would go on when its document is gone, or into the next file.
const started: NodeJS.Timeout[] = [];
const real = { setTimeout, setInterval };
for (const [name, start] of Object.entries(real)) {
  const startKept = (...args: unknown[]) => {
    const timer = Reflect.apply(start, globalThis, args);
    started.push(timer);
    return timer;
  };
  Object.assign(globalThis, {
    [name]: Object.defineProperties(startKept, Object.getOwnPropertyDescriptors(start)),
  });
}
afterAll(() => {
  for (const timer of started) clearTimeout(timer);
  Object.assign(globalThis, real);
});
