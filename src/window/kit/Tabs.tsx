import type { KeyboardEvent, ReactNode, Ref } from 'react';
import { Icon } from './Icon.tsx';
import type { IconName } from './icons.ts';
import { Spinner } from './Spinner.tsx';

export interface TabItem<Id extends string> {
  id: Id;
  label: string;
  icon?: IconName;
  count?: number;
  /** Its work is under way. */
  isBusy?: boolean | undefined;
}

interface TabsProps<Id extends string> {
  /** Names the group for assistive technology. */
  label: string;
  tabs: readonly TabItem<Id>[];
  chosen: Id;
  onChoose: (id: Id) => void;
  /** There is little room: only the chosen tab shows its words. The others need an icon. */
  isTight?: boolean;
}

/** A row of tabs: one stop for Tab, and the arrow keys move the choice. Each shows a `TabPanel` of its id. */
export function Tabs<Id extends string>({ label, tabs, chosen, onChoose, isTight }: TabsProps<Id>) {
  const steer = (event: KeyboardEvent<HTMLElement>) => {
    const at = tabs.findIndex((tab) => tab.id === chosen);
    const next = { ArrowRight: at + 1, ArrowLeft: at - 1, Home: 0, End: -1 }[event.key];
    const tab = next === undefined ? undefined : tabs.at(next % tabs.length);
    if (!tab) return;
    event.preventDefault();
    onChoose(tab.id);
    event.currentTarget.querySelector<HTMLElement>(`#tab-${tab.id}`)?.focus();
  };
  return (
    <div className="tabs" role="tablist" aria-label={label} onKeyDown={steer}>
      {tabs.map(({ id, label, icon, count, isBusy }) => (
        <button
          key={id}
          id={`tab-${id}`}
          type="button"
          role="tab"
          className="tab"
          aria-selected={id === chosen}
          title={isTight ? label : undefined}
          aria-label={isTight && id !== chosen ? [label, count].filter(Boolean).join(', ') : undefined}
          tabIndex={id === chosen ? 0 : -1}
          onClick={() => onChoose(id)}
        >
          {isBusy ? <Spinner size={14} /> : icon && <Icon name={icon} />}
          {(!isTight || id === chosen) && <span data-label={label}>{label}</span>}
          {count !== undefined && <span className={isTight && id === chosen ? 'badge' : 'count'}>{count}</span>}
        </button>
      ))}
    </div>
  );
}

interface TabPanelProps {
  ref?: Ref<HTMLDivElement>;
  id: string;
  className?: string;
  /** Shown, but out of reach for now. */
  inert?: boolean;
  children: ReactNode;
}

export function TabPanel({ ref, id, className, inert, children }: TabPanelProps) {
  return (
    <div ref={ref} role="tabpanel" aria-labelledby={`tab-${id}`} className={className} inert={inert}>
      {children}
    </div>
  );
}
