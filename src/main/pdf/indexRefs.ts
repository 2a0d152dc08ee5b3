import type { IndexGroup } from './backMatter.ts';
export const buildIndex = (..._a: unknown[]): { groups: IndexGroup[]; count: number } => ({ groups: [], count: 0 });
