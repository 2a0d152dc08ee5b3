type Rgb = [red: number, green: number, blue: number];

/** Reads "#rgb" or "#rrggbb"; anything else counts as its first six characters. Nothing reads as black. */
export function hexRgb(colour = ''): Rgb {
  const digits = colour.replace('#', '');
  const six = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits.slice(0, 6).padEnd(6, '0');
  const channel = (at: number) => Number.parseInt(six.slice(at, at + 2), 16) || 0;
  return [channel(0), channel(2), channel(4)];
}

function rgbHex(rgb: Rgb): string {
  return `#${rgb
    .map((channel) =>
      Math.round(Math.min(255, Math.max(0, channel)))
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`;
}

/** Colour `a` moved toward `b` by the fraction `t`. */
export function mix(a: string, b: string, t: number): string {
  const target = hexRgb(b);
  return rgbHex(hexRgb(a).map((channel, at) => channel + (target[at]! - channel) * t) as Rgb);
}

/** Relative luminance as the Web Content Accessibility Guidelines define it, 0 to 1. */
export function luminance(colour: string): number {
  const [red, green, blue] = hexRgb(colour).map((channel) => {
    const c = channel / 255;
    return c <= 0.03928 ? c / 12.92 : ((c + 0.055) / 1.055) ** 2.4;
  }) as Rgb;
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

/** Contrast ratio of two colours, 1 to 21. */
export function contrast(a: string, b: string): number {
  const [x, y] = [luminance(a), luminance(b)];
  return (Math.max(x, y) + 0.05) / (Math.min(x, y) + 0.05);
}

/** The colour, moved toward `toward` until it can be read on every one of the grounds. */
export function readable(colour: string, backgrounds: string[], toward: string, minimum = 4.6): string {
  const legible = (tried: string) => backgrounds.every((ground) => contrast(tried, ground) >= minimum);
  let current = colour;
  for (let step = 1; step <= 25 && !legible(current); step++) current = mix(colour, toward, step * 0.04);
  return current;
}
