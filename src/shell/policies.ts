import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { readObject } from './readObject.ts';

const windows = process.platform === 'win32' ? await import('./windowsPolicies.ts') : undefined;

/** By these rules a browser takes orders from no program, when they have this value. */
const FORBIDDING = { RemoteDebuggingAllowed: 0, DeveloperToolsAvailability: 2 };

/** The rule by which an administrator keeps a browser from showing our windows, if there is one. */
export function forbiddingPolicy(place: string): string | undefined {
  const read = windows ? (name: string) => windows.policy(place, name) : policiesIn(place);
  return Object.entries(FORBIDDING).find(([name, value]) => read(name) === value)?.[0];
}

/** On Linux they stand in a folder of JSON files. */
function policiesIn(folder: string): (name: string) => number | undefined {
  const policies = filesOf(folder).map((file) => readObject(join(folder, file)));
  return (name) => {
    const value = policies.find((some) => name in some)?.[name];
    return value === undefined ? undefined : Number(value);
  };
}

function filesOf(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return []; // nobody has made any
  }
}
