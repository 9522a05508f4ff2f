import { resolve } from 'node:path';

const programOf = (name: string) => resolve('node_modules/@modelcontextprotocol', name, 'dist/index.js');

/** The protocol's own reference servers, as programs for Node. */
export const EVERYTHING_SERVER = programOf('server-everything');
export const FOLDER_SERVER = programOf('server-filesystem');

/** One of our own, which misbehaves on request. */
export const MOODY_SERVER = resolve('app/src/main/services/mcp/testing/moody-server.mjs');
