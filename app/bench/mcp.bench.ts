/*
 * Times the gathering of a turn's outside tools from ten servers, then the opening of the memory
 * tab in the built page. The servers are real child processes run by the current Node executable,
 * and a shared file tells how many were started. The pool is closed before its data directory is
 * removed, and only then does the browser part begin.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createMcpPool } from '../src/main/services/mcp/mcp-pool.ts';
import { createOutsideTools } from '../src/main/services/mcp/provider-mcp.ts';
import { MOODY_SERVER } from '../src/main/services/mcp/testing/servers.ts';
import type { OutsideContext } from '../src/main/services/providers/tools/tool-types.ts';
import { figure, median } from './figure.ts';
import { openPage } from './page.ts';

const data = mkdtempSync(join(tmpdir(), 'varnolt-bench-'));
process.env.VARNOLT_USER_DATA = data;
const startsFile = join(data, 'starts');
const server = { command: process.execPath, args: [MOODY_SERVER, startsFile] };
const servers = Object.fromEntries(Array.from({ length: 10 }, (_, n) => [`server_${n}`, server]));
const pool = createMcpPool();
const mcp = {
  enabledServers: () => servers,
  serverLabel: (key: string) => key,
  toolLabel: () => '',
  isReadOnlyTool: () => false,
};
const outsideTools = createOutsideTools({ mcp, pool, computerTools: () => null });
const toolsOfTurn = () =>
  outsideTools({ providerId: 'deepseek' } as OutsideContext, { computer: false, mcp: true });

/**
 * This call comes before the timing, so the first start of the servers stays out of the median.
 * Its specs are also what the bare figure turns into JSON.
 */
const specs = (await toolsOfTurn())?.specs;
figure(
  'the tools of a turn, 10 servers (bare: their JSON)',
  await median(50, toolsOfTurn),
  await median(50, () => JSON.stringify(specs)),
);
// Counts one character in the file for each start and takes off the ten first ones: a length of 10
// prints 0, and 12 would print 2.
figure('processes that these 50 turns started', readFileSync(startsFile, 'utf8').length - 10, 0, '');
await pool.closeAll();
rmSync(data, { recursive: true });

async function memoryTabMs(count: number): Promise<number> {
  const facts = Array.from({ length: count }, (_, n) => ({
    id: `${n}`,
    text: `A fact of ordinary length, number ${n}`,
    ts: n,
    sourceAgent: 'claude',
  }));
  const { page, close } = await openPage({ memoryList: { enabled: true, facts } });
  const times: number[] = [];
  for (let run = 0; run < 11; run++) {
    await page.keyboard.press('Control+,');
    const time = await page.locator('[data-tab="memory"]').evaluate(async (tab: HTMLElement) => {
      const start = performance.now();
      tab.click();
      // Looks at least once, and only after a frame: the timer set in the frame callback runs when
      // that callback is over. Repeats until a fact is in the document.
      do await new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)));
      while (!document.querySelector('.memory-fact'));
      return performance.now() - start;
    });
    times.push(time);
    await page.keyboard.press('Escape');
  }
  await close();
  // Eleven times sorted leave five on either side of index 5. No run is dropped as a warm-up; a
  // slow first opening just sorts towards the end.
  return times.sort((a, b) => a - b)[5] ?? 0;
}

figure('the memory tab drawn with 500 facts (bare: with one)', await memoryTabMs(500), await memoryTabMs(1));
