// Starts a program that starts another, then waits to be killed.
import { spawn } from 'node:child_process';
import { tieGroup } from '../tied-to-parent.ts';

// It waits for a word, so that it is tied before anybody hears that it is ready.
const script = `trap '' TERM; read -r _; sh -c "echo ready; sleep 600"; echo never`;
const leader = spawn('/bin/sh', ['-c', script], { detached: true, stdio: ['pipe', 'inherit', 'ignore'] });
tieGroup(leader);
leader.stdin.write('go\n');
