type Pattern = 'checker' | 'dot' | 'stripe'

/** Place and size in percent of the band. */
const FOOTER_TILES: [pattern: Pattern, left: number, top: number, width: number, height: number][] = [
  ['stripe', 0, 30, 9, 70],
  ['dot', 9, 50, 13, 50],
  ['checker', 22, 66, 6, 34],
  ['dot', 34, 74, 14, 26],
  ['stripe', 48, 58, 6, 42],
  ['checker', 54, 78, 9, 22],
  ['dot', 66, 44, 11, 56],
  ['stripe', 80, 36, 7, 64],
  ['checker', 87, 62, 13, 38]
]

/** The band of patterns at the foot of the window. */
export function FooterMosaic() {
  return (
    <div className="sign-in-mosaic" aria-hidden>
      {FOOTER_TILES.map(([pattern, left, top, width, height]) => (
        <span key={left} data-pattern={pattern} style={{ left: `${left}%`, top: `${top}%`, width: `${width}%`, height: `${height}%` }} />
      ))}
    </div>
  )
}
