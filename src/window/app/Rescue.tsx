import { Component, type ReactNode } from 'react';
import { notePlace } from './place.ts';

/**
 * Stands between a fault in a screen and an empty window, which is what React leaves of one. The open chapter is saved
 * on the way: it is closed like any other.
 */
export class Rescue extends Component<{ children: ReactNode }, { hasFailed: boolean }> {
  override state = { hasFailed: false };
  static getDerivedStateFromError = () => ({ hasFailed: true });

  override render() {
    if (!this.state.hasFailed) return this.props.children;
    const begin = () => {
      notePlace({ name: 'shelf' });
      this.setState({ hasFailed: false });
    };
    return (
      <main className="boot">
        <div className="empty" role="alert">
          <h2>This screen could not be shown</h2>
          <p>Your books are in their folders as before. Continue from the bookshelf.</p>
          <button type="button" className="btn main" ref={(button) => button?.focus()} onClick={begin}>
            Show the bookshelf
          </button>
        </div>
      </main>
    );
  }
}
