import { readFileSync } from 'node:fs';

/** The object in a JSON file; an empty one where the file is missing or damaged. */
export function readObject(file: string): Record<string, unknown> {
  try {
    return Object(JSON.parse(readFileSync(file, 'utf8')));
  } catch {
    return {};
  }
}
