/** By owner and name. A notice of them stays until it is closed, so it comes once and not with each opening. */
const told = new Set<string>();

/** Those of sync services' copies that the writer was not told of since the program was started. They are from now on. */
export function untoldCopies(owner: string, files: string[]): string[] {
  const pathOf = (file: string) => `${owner}/${file}`;
  const news = files.filter((file) => !told.has(pathOf(file)));
  for (const file of news) told.add(pathOf(file));
  return news;
}
