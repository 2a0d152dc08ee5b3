export interface DocStyle {
  name: string;
  /** Which of Word's own styles it is: 1 to 9 for the headings. */
  sti: number;
}

/** The styles in their order. What cannot be read of them is left out: the text does without. */
export function stylesOf(sheet: Buffer): (DocStyle | undefined)[] {
  const styles: (DocStyle | undefined)[] = [];
  if (sheet.length <= 4) return styles;
  try {
    const start = 2 + sheet.readUInt16LE(0);
    const count = sheet.readUInt16LE(2);
    const base = sheet.readUInt16LE(4);
    for (let at = start; styles.length < count && at + 2 <= sheet.length; ) {
      const size = sheet.readUInt16LE(at);
      const style = sheet.subarray(at + 2, at + 2 + size);
      styles.push(size ? styleOf(style, base) : undefined);
      at += 2 + size;
    }
  } catch {
    // it breaks off
  }
  return styles;
}

function styleOf(style: Buffer, base: number): DocStyle {
  const length = style.readUInt16LE(base);
  const isNamed = length >= 1 && length <= 255;
  return {
    sti: style.readUInt16LE(0) & 0x0fff,
    name: isNamed ? style.toString('utf16le', base + 2, base + 2 + length * 2) : '',
  };
}
