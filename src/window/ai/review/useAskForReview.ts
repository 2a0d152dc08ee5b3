import { useChapter } from '../../editor/chapterContext.ts';
import { useAi } from '../useAi.ts';
import { reviewTool } from './reviewTool.ts';

/**
 * Opens the dialog that asks for a review of the chapter, or Settings while there is no key for one. With `only`, it
 * begins with these checks, and the writer's usual choice stays as it is.
 */
export function useAskForReview(): (only?: readonly string[]) => void {
  const review = useChapter().toolOf(reviewTool);
  const { provider, openSettings } = useAi();
  return (only) => (provider.ready ? review.ask(only) : openSettings('ai'));
}
