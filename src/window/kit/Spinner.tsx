/** A ring that turns while something is under way. */
export function Spinner({ size = 14 }: { size?: number }) {
  return <span className="spinner" style={{ width: size, height: size }} aria-hidden="true" />;
}

/** In place of a screen that is not there yet. */
export const Loading = () => (
  <div className="boot">
    <Spinner size={22} />
  </div>
);
