// Loaded into the workspace: its awake clock is behind by as many milliseconds as HOUR_CLOCK names, as after a sleep.
const { readFileSync } = require('node:fs');

const file = process.env.HOUR_CLOCK;
const now = performance.now.bind(performance);
let slept = 0;
setInterval(() => {
  try {
    slept = Number(readFileSync(file, 'utf8')) || 0;
  } catch {
    // No sleep yet.
  }
}, 500).unref();

Object.defineProperty(performance, 'now', { value: () => now() - slept });
