// The thread that reads the document starts, and the document comes, while the viewer itself is still loaded.

export const query = new URLSearchParams(location.search);

export const reader = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' });

export const documentData = fetch(`doc/${encodeURIComponent(query.get('doc') ?? '')}.pdf`).then((answer) => {
  if (!answer.ok) throw new Error('its file is gone');
  return answer.arrayBuffer();
});
documentData.catch(() => {}); // the viewer tells of it
