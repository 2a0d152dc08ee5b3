import { Icon } from './Icon.tsx';

interface ErrorBannerProps {
  kind?: 'warn' | 'danger';
  children: string;
}

/** What did not work; nothing while all is well. */
export const ErrorBanner = ({ kind = 'warn', children }: ErrorBannerProps) =>
  children && (
    <div className={`banner ${kind}`} role="alert">
      <Icon name="alert" />
      <p>{children}</p>
    </div>
  );
