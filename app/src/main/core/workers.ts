// Helper processes with a message channel, for what may crash, hang or must be caged.

export interface WorkerProcess {
  /** Not there before the process has started. */
  readonly pid?: number | undefined;
  on(event: 'message', listener: (message: unknown) => void): unknown;
  on(event: 'exit', listener: (code: number | null) => void): unknown;
  on(event: 'error', listener: () => void): unknown;
  /** Records, lists and byte arrays cross as they are. */
  send(message: object): void;
  /** At once: a worker that is stuck would not hear a polite signal. */
  kill(): void;
}

export interface Workers {
  /** `file` is a bundle beside the program's own. The worker gets exactly `env`, and no standard streams. */
  fork(file: string, options: { serviceName: string; env: Record<string, string> }): WorkerProcess;
  /** What the process holds in memory now; 0 once it is gone. */
  memoryMB(pid: number): number;
}

interface ParentPort {
  on(event: 'message', listener: (event: { data: unknown }) => void): unknown;
  postMessage(message: object): void;
}

/** The worker's end of the channel, under either shell. `onGone`: the workspace has ended. */
export function openParentChannel(onMessage: (message: unknown) => void, onGone: () => void) {
  const { parentPort } = process as { parentPort?: ParentPort };
  if (parentPort) parentPort.on('message', ({ data }) => onMessage(data));
  else process.on('message', onMessage).on('disconnect', onGone);
  return {
    /** Settles when the message is on its way, so that the worker may exit. */
    send: (message: object): Promise<void> =>
      new Promise((resolve) => {
        if (!parentPort) return void process.send?.(message, () => resolve());
        parentPort.postMessage(message);
        setTimeout(resolve, PORT_DELIVERY_MS);
      }),
  };
}

/** The desktop shell's port doesn't tell when a message has left. */
const PORT_DELIVERY_MS = 20;
