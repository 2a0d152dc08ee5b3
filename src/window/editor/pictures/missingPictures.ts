import type { Slice } from '@tiptap/pm/model';
import type { ipcInvoke } from '../../app/request.ts';
import type { Toast } from '../../kit/toast.ts';

interface Tools {
  bookId: string;
  request: typeof ipcInvoke;
  toast: Toast;
}

/** Tells the writer which pictures of a pasted passage this book does not have: their files stayed in another one. */
export async function tellMissing({ bookId, request, toast }: Tools, { content }: Slice): Promise<void> {
  const sources = new Set<string>();
  content.descendants(({ type, attrs }) => void (type.name === 'figure' && sources.add(attrs.src)));
  const isMissing = async (src: string) => (await request('book:imageInfo', bookId, src).catch(() => true)) === null;
  const missing: string[] = [];
  for (const src of sources) if (await isMissing(src)) missing.push(src);
  if (!missing.length) return;
  const [are, them] = missing.length === 1 ? ['picture is', 'it'] : ['pictures are', 'them'];
  toast(`The pasted ${are} not in this book: ${missing.join(', ')}. Add ${them} again from the other book’s folder.`, {
    kind: 'error',
  });
}
