/** Median time of one run in milliseconds, after a warm-up. */
export async function median(runs: number, work: (run: number) => unknown): Promise<number> {
  await work(0);
  const times: number[] = [];
  for (let run = 1; run <= runs; run += 1) {
    const start = performance.now();
    await work(run);
    times.push(performance.now() - start);
  }
  times.sort((a, b) => a - b);
  return times[Math.floor(times.length / 2)] ?? 0;
}

/** One line for each figure: its name, what it costs here, and the least it could cost. */
export function figure(name: string, value: number, bare: number, unit = 'ms'): void {
  const show = (amount: number) => `${amount >= 100 ? amount.toFixed(0) : amount.toPrecision(3)} ${unit}`;
  console.log(`  ${name.padEnd(56)} ${show(value).padStart(12)}   bare ${show(bare).padStart(12)}`);
}
