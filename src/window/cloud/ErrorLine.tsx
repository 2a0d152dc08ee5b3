import { Icon } from '../kit/Icon.tsx';

/** Why the last step did not work; nothing when it did. */
export const ErrorLine = ({ children }: { children: string }) =>
  children && (
    <div className="banner warn" role="alert">
      <Icon name="alert" />
      <p>{children}</p>
    </div>
  );
