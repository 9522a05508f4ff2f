// Loaded into the workspace: its wall clock is ahead by as many milliseconds as HOUR_CLOCK names, as after a sleep.
const { readFileSync } = require('node:fs');

const file = process.env.HOUR_CLOCK;
const RealDate = Date;
let ahead = 0;
setInterval(() => {
  try {
    ahead = Number(readFileSync(file, 'utf8')) || 0;
  } catch {
    // No sleep yet.
  }
}, 500).unref();

globalThis.Date = class extends RealDate {
  constructor(...given) {
    super(...(given.length > 0 ? given : [RealDate.now() + ahead]));
  }
  static now() {
    return RealDate.now() + ahead;
  }
};
