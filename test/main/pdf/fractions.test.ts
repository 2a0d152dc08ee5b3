import assert from 'node:assert/strict';
import { test } from 'node:test';
import PDFDocument from 'pdfkit';
import { drawsFraction, textWithFractions, widthWithFractions } from '../../../src/main/pdf/fonts/fractions.ts';

interface FakeFont {
  /** Character to glyph: advance, left and right ink edge, bottom and top, in thousandths of an em. */
  glyphs: Record<string, [number, number, number, number, number]>;
  /** Whether shaping turns a numerator, the fraction slash and a denominator into glyphs of their own. */
  shapes?: boolean;
}

/** A document whose current font has just these glyphs; it notes what is printed. */
function document({ glyphs, shapes = false }: FakeFont, size = 10) {
  const characters = Object.keys(glyphs);
  const glyph = (character: string) => {
    const [advanceWidth, minX, maxX, minY, maxY] = glyphs[character]!;
    return { id: characters.indexOf(character) + 1, advanceWidth, bbox: { minX, maxX, minY, maxY } };
  };
  const font = {
    unitsPerEm: 1000,
    availableFeatures: ['lnum'],
    hasGlyphForCodePoint: (cp: number) => String.fromCodePoint(cp) in glyphs,
    glyphForCodePoint: (cp: number) => glyph(String.fromCodePoint(cp)),
    layout: (text: string) => {
      const shaped = [...text].map(glyph);
      return {
        glyphs: shapes && text.includes('⁄') ? shaped.map((one) => ({ ...one, id: one.id + 100 })) : shaped,
        positions: shaped.map(({ advanceWidth }) => ({ xAdvance: advanceWidth, xOffset: 0 })),
      };
    },
  };
  const printed: [string, number, number, number][] = [];
  const doc = {
    _font: { font },
    _fontSize: size,
    fontSize(value: number) {
      this._fontSize = value;
      return this;
    },
    widthOfString(text: string, { characterSpacing = 0 } = {}) {
      const advances = [...text].reduce((sum, character) => sum + glyph(character).advanceWidth, 0);
      return (advances / 1000) * this._fontSize + characterSpacing * (text.length - 1);
    },
    text(text: string, x: number, y: number) {
      printed.push([text, Number(x.toFixed(4)), Number(y.toFixed(4)), this._fontSize]);
      return this;
    },
  };
  return { doc: doc as unknown as PDFKit.PDFDocument, font: font as never, printed };
}

const GLYPHS: FakeFont['glyphs'] = {
  a: [500, 20, 480, 0, 400],
  '1': [400, 50, 350, 0, 700],
  '4': [500, 20, 480, 0, 700],
  '⁄': [200, -100, 300, -20, 720],
  '/': [300, 0, 300, -20, 720],
  '½': [900, 20, 880, 0, 700],
};

test('a missing fraction is built from figures that clear the slash', () => {
  const { doc, font, printed } = document({ glyphs: GLYPHS });
  assert.ok(drawsFraction(font, 0xbc) && !drawsFraction(font, 0xbd) && !drawsFraction(font, 0x2153));
  assert.equal(widthWithFractions(doc, '¼')?.toFixed(4), '5.3500');
  assert.equal(widthWithFractions(doc, 'a¼a', 1)?.toFixed(4), '17.3500');
  assert.ok(textWithFractions(doc, '½a¼a', 100, 50, {}));
  assert.deepEqual(printed, [
    ['½a', 100, 50, 10],
    ['1', 114, 46.5, 5],
    ['⁄', 115.35, 50, 10],
    ['4', 116.85, 50, 5],
    ['a', 119.35, 50, 10],
  ]);
});

test('a font that shapes fractions itself prints its own', () => {
  const { doc, printed } = document({ glyphs: GLYPHS, shapes: true });
  assert.equal(widthWithFractions(doc, '¼'), 11);
  textWithFractions(doc, '¼', 0, 0, {});
  assert.deepEqual(printed, [['1⁄4', 0, 0, 10]]);
});

test('text is left to the caller where nothing is built', () => {
  const { '⁄': _fractionSlash, ...solidus } = GLYPHS;
  assert.notEqual(widthWithFractions(document({ glyphs: solidus }).doc, '¼'), null, 'a solidus serves, too');
  const { '/': _solidus, ...neither } = solidus;
  const { doc, font, printed } = document({ glyphs: { ...neither, '¼': [1, 0, 1, 0, 1] } });
  for (const text of ['a½', '⅛']) {
    assert.equal(widthWithFractions(doc, text), null);
    assert.equal(textWithFractions(doc, text, 0, 0, {}), false);
  }
  assert.deepEqual(printed, []);
  assert.equal(drawsFraction(font, 0x215b), false);
  assert.equal(widthWithFractions(new PDFDocument({ autoFirstPage: false }), '⅓'), null, 'a standard font has no file');
});
