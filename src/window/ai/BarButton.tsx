import type { ComponentProps } from 'react';
import { Icon } from '../kit/Icon.tsx';
import type { IconName } from '../kit/icons.ts';
import { Spinner } from '../kit/Spinner.tsx';

interface BarButtonProps extends ComponentProps<'button'> {
  icon: IconName;
  isBusy?: boolean;
}

/** A button of the bars under the toolbar. While its work is under way it cannot be pressed. */
export const BarButton = ({ icon, isBusy = false, children, onClick, ...button }: BarButtonProps) => (
  <button
    type="button"
    className="btn quiet small"
    aria-disabled={isBusy} // a disabled one would take the keyboard's place with it
    onClick={(event) => isBusy || onClick?.(event)}
    {...button}
  >
    {isBusy ? <Spinner /> : <Icon name={icon} />}
    {children}
  </button>
);
