// Starts a program, which tells what it was handed.
import { spawnSync } from 'node:child_process';
import { closeInheritedFiles } from '../inherited-files.ts';

closeInheritedFiles();
spawnSync('/bin/sh', ['-c', 'ls /proc/$$/fd'], { stdio: 'inherit' });
