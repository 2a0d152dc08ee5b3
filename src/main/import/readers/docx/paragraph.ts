import { addText, type ImportRun, type RunMarks } from '../../../../shared/import/paragraphs.ts';
import { childOf, descendantsOf, elementsOf, type XmlNode } from '../xmlTree.ts';
import { isOn, type ResolvedStyle, valOf } from './styles.ts';

/** What stands in one paragraph of a Word document. */
export interface InlineContent {
  runs: ImportRun[];
  /** Drawings and older pictures, in their order. */
  pictures: XmlNode[];
  /** The contents of text boxes that hang on the paragraph. */
  boxes: XmlNode[];
  /** How many footnotes and endnotes the paragraph has. */
  notes: number;
  /** A page or column ends before the paragraph's text. */
  breakBefore: boolean;
  breakAfter: boolean;
  /** That break before the text stands behind the pictures. */
  breakBehindPictures: boolean;
}

/** Of several versions of the same, the first that holds what this reader knows; newer ones have names of their own. */
export const versionOf = (node: XmlNode): XmlNode | undefined =>
  elementsOf(node).find((version) => elementsOf(version).some(({ name }) => name.startsWith('w:')));

/** What is read as if its content stood in its place. Deleted text and text that was moved away are not among them. */
const CONTAINERS = new Set(
  'w:hyperlink w:ins w:smartTag w:fldSimple w:customXml w:bdo w:dir w:moveTo w:sdt w:sdtContent'.split(' '),
);

export function readInline(
  paragraph: XmlNode,
  isItalic: boolean,
  styleOf: (id: string | undefined) => ResolvedStyle,
): InlineContent {
  const breaks = { breakBefore: false, breakAfter: false, breakBehindPictures: false };
  const content: InlineContent = { runs: [], pictures: [], boxes: [], notes: 0, ...breaks };
  const readAll = (parent: XmlNode | undefined) => {
    for (const node of elementsOf(parent)) {
      if (node.name === 'w:r') readRun(node);
      else if (CONTAINERS.has(node.name)) readAll(node);
      else if (node.name === 'mc:AlternateContent') readAll(versionOf(node));
      else if (/^m:oMath/.test(node.name)) addText(content.runs, formulaOf(node), { b: false, i: isItalic, s: false });
    }
  };
  const readRun = (run: XmlNode) => {
    const properties = childOf(run, 'w:rPr');
    if (isOn(properties, 'w:vanish')) return;
    const marks = marksOf(properties, isItalic, styleOf);
    for (const node of elementsOf(run)) readPiece(node, marks);
  };
  const readPiece = (node: XmlNode, marks: RunMarks) => {
    switch (node.name) {
      case 'w:t':
        addText(content.runs, node.children.join(''), marks);
        break;
      case 'w:tab':
      case 'w:ptab':
        addText(content.runs, ' ', marks);
        break;
      case 'w:noBreakHyphen':
        addText(content.runs, '-', marks);
        break;
      case 'w:sym':
        addText(content.runs, symbolOf(node), marks);
        break;
      case 'w:br':
      case 'w:cr':
        if (!/^(?:page|column)$/.test(node.attributes['w:type'] ?? '')) content.runs.push({ br: true });
        else if (content.runs.some(({ text }) => text?.trim())) content.breakAfter = true;
        else {
          content.breakBefore = true;
          content.breakBehindPictures = content.pictures.length > 0;
        }
        break;
      case 'w:footnoteReference':
      case 'w:endnoteReference':
        content.notes++;
        break;
      case 'w:ruby':
        for (const base of elementsOf(childOf(node, 'w:rubyBase'))) readRun(base);
        break;
      case 'w:drawing':
      case 'w:pict':
      case 'w:object':
        content.pictures.push(node);
        content.boxes.push(...descendantsOf(node, 'w:txbxContent'));
        break;
      case 'mc:AlternateContent':
        for (const piece of elementsOf(versionOf(node))) readPiece(piece, marks);
    }
  };
  readAll(paragraph);
  return content;
}

/** A character style only turns bold and italic on; what the run says itself holds over it. */
function marksOf(
  properties: XmlNode | undefined,
  isItalic: boolean,
  styleOf: (id: string | undefined) => ResolvedStyle,
): RunMarks {
  const id = valOf(properties, 'w:rStyle');
  const style = id === undefined ? undefined : styleOf(id);
  const name = style?.name.toLowerCase();
  return {
    b: isOn(properties, 'w:b') ?? Boolean(style?.bold || name === 'strong'),
    i: isOn(properties, 'w:i') ?? Boolean(isItalic || style?.italic || name === 'emphasis'),
    s: isOn(properties, 'w:strike') ?? isOn(properties, 'w:dstrike') ?? false,
  };
}

/** The signs of a formula in their order. */
const formulaOf = (node: XmlNode): string =>
  descendantsOf(node, 'm:t')
    .map(({ children }) => children.join(''))
    .join('');

/** Signs from 0xF000 on are places in a symbol font, not characters. */
function symbolOf(node: XmlNode): string {
  const code = Number.parseInt(node.attributes['w:char'] ?? '', 16);
  return code >= 0x20 && code < 0xf000 ? String.fromCharCode(code) : '';
}
