import { ICON_PATHS, type IconName } from './icons.ts';

interface IconProps {
  name: IconName;
  size?: number;
  className?: string;
  strokeWidth?: number;
}

/** A line icon in the colour of the text around it. It is decoration: the control that carries it has the name. */
export function Icon({ name, size = 16, className = '', strokeWidth = 2 }: IconProps) {
  return (
    <svg
      className={`icon ${className}`}
      viewBox="0 0 24 24"
      style={{ width: size, height: size, strokeWidth }}
      aria-hidden="true"
    >
      <path d={ICON_PATHS[name]} />
    </svg>
  );
}
