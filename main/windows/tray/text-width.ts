// A menu's texts cannot be measured, so their width is estimated, in units of about one lower-case letter.

const NARROW_GLYPHS = new Set("iljtfrI.,:;'!|()[]/ -·")
const WIDE_GLYPHS = new Set('mwMW@%')
const FIRST_IDEOGRAPH = 0x2e80

export function glyphWidthUnits(glyph: string): number {
  if (NARROW_GLYPHS.has(glyph)) return 0.55
  if (WIDE_GLYPHS.has(glyph)) return 1.5
  if (glyph.codePointAt(0)! >= FIRST_IDEOGRAPH) return 2
  return /[A-Z0-9]/.test(glyph) ? 1.2 : 1
}

export function textWidthUnits(text: string): number {
  return Array.from(text).reduce((width, glyph) => width + glyphWidthUnits(glyph), 0)
}

export function truncateToWidth(text: string, maxWidthUnits: number): string {
  if (textWidthUnits(text) <= maxWidthUnits) return text
  const budget = maxWidthUnits - glyphWidthUnits('…')
  let taken = ''
  let width = 0
  for (const glyph of text) {
    width += glyphWidthUnits(glyph)
    if (width > budget) break
    taken += glyph
  }
  return `${taken.replace(/[\s,;:\-–·]+$/, '')}…`
}
