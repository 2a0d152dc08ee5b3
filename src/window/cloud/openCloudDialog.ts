export type CloudDialogName = 'setup' | 'unlock' | 'password' | 'recovery' | 'conflicts';

type Receiver = (name: CloudDialogName) => void;

let receiver: Receiver | undefined;

/** Shows one of the cloud dialogs, from wherever in the window. */
export function openCloudDialog(name: CloudDialogName): void {
  receiver?.(name);
}

/** Has `show` draw the dialogs that are asked for. Answers how to end that. */
export function receiveCloudDialogs(show: Receiver): () => void {
  receiver = show;
  return () => {
    receiver = undefined;
  };
}
