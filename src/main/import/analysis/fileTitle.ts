/** A title from the name of a manuscript's file, without its ending: "20240115_the-long-road" is The Long Road. */
export function prettifyFileName(name: string): string {
  const bare = name.normalize('NFC').replace(/^\d{6,}[-_ ]*/, '');
  const words = bare.replaceAll('_', ' ').replace(/-+/g, ' ').trim();
  return (words || name).replace(/[\p{L}\p{N}](?:[\p{L}\p{M}\p{N}]|['’](?=\p{L}))*/gu, (word) =>
    word.replace(/^./u, (letter) => letter.toUpperCase()),
  );
}
