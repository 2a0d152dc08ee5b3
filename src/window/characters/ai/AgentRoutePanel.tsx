import { PROMPT_FILES } from '../../../shared/characters/prompts/context.ts';
import type { SetScope } from '../../../shared/characters/types.ts';
import { ipcInvoke } from '../../app/request.ts';
import { useShowError } from '../../app/useShowError.ts';
import { CopyLine } from './CopyLine.tsx';

interface AgentRoutePanelProps {
  scope: SetScope;
  /** Where the instructions lie; nothing until they are written. */
  prompts: { root: string; rel: string } | undefined;
  /** The title of the book that the writer is at. */
  book: string;
}

/** The cast is built by an agent that works in the bookshelf's folder. */
export function AgentRoutePanel({ scope, prompts, book }: AgentRoutePanelProps) {
  const showError = useShowError();
  const isSeries = scope.kind === 'series';
  const follow = (file: string) => `follow ${prompts?.rel ?? ''}/${file}`;
  return (
    <>
      <p>
        Claude Code, Codex, Gemini CLI and other AI tools that work on files can build the cast directly in the
        bookshelf. Marrowleaf keeps instructions for them in this set’s <code>prompts</code> folder, up to date with its
        books and settings.
      </p>
      <ol className="steps">
        <li>
          <p>
            Start the AI in the bookshelf folder
            {prompts ? (
              <>
                : <code>{prompts.root}</code>
              </>
            ) : (
              '.'
            )}
          </p>
        </li>
        <li>
          <p>Ask it to build the cast:</p>
          <CopyLine text={`Build the character database: ${follow(PROMPT_FILES.generate)}`} />
        </li>
        <li>
          <p>
            {isSeries ? 'Or, after a new book or new chapters, to add to it:' : 'Or, after new chapters, to add to it:'}
          </p>
          <CopyLine
            text={`Update the character database${isSeries && book ? ` for ${book}` : ''}: ${follow(PROMPT_FILES.update)}`}
          />
        </li>
        <li>
          <p>Its files appear here as it writes them, and any that don’t match the format are marked in the list.</p>
        </li>
      </ol>
      <button
        type="button"
        className="btn"
        onClick={() => void ipcInvoke('characters:openPrompts', scope).catch(showError)}
      >
        Show the prompt files
      </button>
    </>
  );
}
