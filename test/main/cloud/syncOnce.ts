import { readFileSync } from 'node:fs';
import { startSync, using } from './computers.ts';

// Syncs a bookshelf once. The test that starts it kills it at some moment.
const { url, ...start } = JSON.parse(readFileSync(process.argv[2]!, 'utf8'));
const { cloud } = startSync({ ...start, events: [], google: using({ url }) });
await cloud.start();
console.log('begins');
await cloud.sync();
process.exit();
