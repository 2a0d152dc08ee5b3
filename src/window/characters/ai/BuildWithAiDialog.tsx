import '../dialogs.css';
import { useEffect, useState, useSyncExternalStore } from 'react';
import type { CastList } from '../../../shared/characters/answers.ts';
import type { SetScope } from '../../../shared/characters/types.ts';
import { ipcInvoke } from '../../app/request.ts';
import { useShowError } from '../../app/useShowError.ts';
import { Modal } from '../../kit/Modal.tsx';
import { TabPanel, Tabs } from '../../kit/Tabs.tsx';
import { AgentRoutePanel } from './AgentRoutePanel.tsx';
import type { AiReplySource } from './AiImportReview.tsx';
import { ChatRoutePanel } from './ChatRoutePanel.tsx';
import { ChatRoute } from './chatRoute.ts';
import { KeyRunPanel } from './KeyRunPanel.tsx';

interface BuildWithAiDialogProps {
  scope: SetScope;
  set: CastList;
  onClose: () => void;
  /** Shows what an AI has made, for the writer to choose from. */
  onImport: (source: AiReplySource) => void;
}

const ROUTES = [
  { id: 'key', label: 'With your API key' },
  { id: 'web', label: 'Chat AI on the web' },
  { id: 'local', label: 'AI on this computer' },
] as const;

/** Three ways to a cast that is read out of the manuscript. */
export function BuildWithAiDialog({ scope, set, onClose, onImport }: BuildWithAiDialogProps) {
  const showError = useShowError();
  const [way, setWay] = useState<(typeof ROUTES)[number]['id']>('key');
  const [prompts, setPrompts] = useState<{ root: string; rel: string }>();
  const [chat] = useState(
    () =>
      new ChatRoute(set, {
        request: ipcInvoke,
        copyText: (text) => navigator.clipboard.writeText(text),
        showError,
      }),
  );
  const { bookId } = useSyncExternalStore(chat.subscribe, chat.getView);
  useEffect(() => void ipcInvoke('characters:prompts', scope).then(setPrompts, showError), [scope, showError]);

  const footer = (
    <button type="button" className="btn" onClick={onClose}>
      Close
    </button>
  );
  return (
    <Modal title="Build the cast with AI" width={680} onClose={onClose} footer={footer}>
      <Tabs label="Who builds it" tabs={ROUTES} chosen={way} onChoose={setWay} />
      <TabPanel id={way} className="flow route">
        {way === 'key' && <KeyRunPanel scope={scope} set={set} onReview={() => onImport({ run: true })} />}
        {way === 'web' && <ChatRoutePanel set={set} route={chat} onImport={onImport} />}
        {way === 'local' && (
          <AgentRoutePanel
            scope={scope}
            prompts={prompts}
            book={set.books.find(({ id }) => id === bookId)?.title ?? ''}
          />
        )}
      </TabPanel>
    </Modal>
  );
}
