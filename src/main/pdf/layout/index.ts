import { BackMatterPages } from './backMatter.ts';

/**
 * Lays a book out into pages of drawing operations, section by section; one `Layout` serves one pass. Its layers, from
 * the ground up: the baseline grid, footnotes, lines, pictures, paragraphs, display pages, back matter.
 */
export class Layout extends BackMatterPages {}

export type { LayoutOptions } from './grid.ts';
