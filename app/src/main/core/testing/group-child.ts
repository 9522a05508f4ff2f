// Starts a program that starts another, then waits to be killed.
import { spawn } from 'node:child_process';
import { tieGroup } from '../tied-to-parent.ts';

const script = `trap '' TERM; sh -c "echo ready; sleep 600"; echo never`;
tieGroup(spawn('/bin/sh', ['-c', script], { detached: true, stdio: ['ignore', 'inherit', 'ignore'] }));
