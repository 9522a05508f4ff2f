import { LONG_LINE, type PageSetup } from '../../shared/page-protocol.ts';

/** Runs acts in order: at once while nothing waits, else after what waits. */
function inOrder(): (now: boolean, act: () => unknown) => Promise<void> | undefined {
  let tail: Promise<void> | undefined;
  return (now, act) => {
    if (now && !tail) {
      act();
      return undefined;
    }
    const mine = (tail ?? Promise.resolve()).then(async () => void (await act()));
    const settled = mine
      .catch(() => undefined)
      .then(() => {
        if (tail === settled) tail = undefined;
      });
    tail = settled;
    return mine;
  };
}

/** Sends lines in order. A long one takes the road beside the browser's pipe; its promise fails when it can't. */
export function createSender(toShell: (line: string) => void, road: PageSetup['road']) {
  const next = inOrder();
  const post = async (line: string) => {
    const { ok } = await fetch(road.address, { method: 'POST', body: new Blob([road.key, line]) });
    if (!ok) throw new Error('The message did not reach the workspace');
  };
  return (line: string): Promise<void> | undefined => {
    const long = line.length > LONG_LINE;
    return next(!long, () => (long ? post(line) : toShell(line)));
  };
}

/** Takes lines in order; of a long one only its address has come. */
export function createReceiver(take: (line: string) => void): (line: string, away: boolean) => void {
  const next = inOrder();
  return (line, away) => {
    const act = async () => take(await (await fetch(line)).text());
    next(!away, away ? act : () => take(line))?.catch(() => undefined);
  };
}
