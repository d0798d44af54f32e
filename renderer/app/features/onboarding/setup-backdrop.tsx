const TILE_PX = 96

const grain = `<svg xmlns="http://www.w3.org/2000/svg" width="${TILE_PX}" height="${TILE_PX}">
  <filter id="grain"><feTurbulence type="fractalNoise" baseFrequency="0.8" numOctaves="2" stitchTiles="stitch"/><feColorMatrix values="0 0 0 0 0.5  0 0 0 0 0.5  0 0 0 0 0.5  0 0 0 0.5 0"/></filter>
  <rect width="100%" height="100%" filter="url(#grain)" opacity="0.25"/>
</svg>`

const style = { backgroundImage: `url("data:image/svg+xml,${encodeURIComponent(grain)}")`, backgroundSize: `${TILE_PX}px ${TILE_PX}px` }

/** A fine grain over the whole area of what holds it, behind the first-run steps. */
export function SetupBackdrop() {
  return <div aria-hidden className="pointer-events-none absolute inset-0" style={style} />
}
