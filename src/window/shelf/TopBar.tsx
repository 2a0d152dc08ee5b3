import type { ReactNode } from 'react';
import { APP_NAME } from '../../shared/brand.ts';
import { useApp } from '../app/context.ts';
import { screens } from '../app/screens.ts';
import { AppLogo } from '../kit/AppLogo.tsx';
import { Icon } from '../kit/Icon.tsx';

/** The bar across the top of the page; its children are the page's own buttons. */
export function TopBar({ children }: { children?: ReactNode }) {
  const app = useApp();
  const { OfflineBadge, CloudBadge } = screens;
  return (
    <header className="topbar">
      <button
        type="button"
        className="brand"
        title={`About ${APP_NAME} and settings`}
        onClick={() => app.openSettings('about')}
      >
        <AppLogo />
        {APP_NAME}
      </button>
      <span className="gap" />
      <OfflineBadge />
      <CloudBadge />
      {children}
      <button type="button" className="btn quiet" title="Settings" onClick={() => app.openSettings()}>
        <Icon name="gear" />
        Settings
      </button>
      <button
        type="button"
        className="icon-btn"
        title={`About ${APP_NAME}`}
        aria-label={`About ${APP_NAME}`}
        onClick={app.openAbout}
      >
        <Icon name="info" />
      </button>
    </header>
  );
}
