/*
 * Keeps older generated pages working with design tokens that now hold whole colours. Stylesheet
 * text is rewritten here, so that hsl() around a known token becomes the token itself or a mix
 * with transparent. Scripts that read tokens cannot be rewritten that way, so a shim for them is
 * built as a script element, and the returned flag tells the caller whether the page needs it.
 */
import shim from './legacy-token-shim.js?raw'

const ALERTS = ['error', 'information', 'warning']
const BADGES = ['blue', 'green', 'neutral', 'orange', 'pink', 'purple', 'red', 'yellow']
const SURFACES = ['accent', 'card', 'destructive', 'muted', 'primary', 'secondary', 'success', 'warning']

/** The design tokens of `canvas.css`. */
export const CANVAS_DS_TOKEN_NAMES = [
  ...['background', 'foreground', 'border', 'input', 'ring'],
  ...[1, 2, 3, 4, 5].map((number) => `chart-${number}`),
  ...SURFACES.flatMap((name) => [name, `${name}-foreground`]),
  ...ALERTS.flatMap((name) => ['background', 'border', 'label'].map((part) => `color-ui-alert-${name}-${part}`)),
  ...BADGES.flatMap((name) => ['background', 'label'].map((part) => `color-ui-badge-${name}-${part}`))
].map((name) => `--${name}`)

/**
 * The braces give the shim a block of its own, so its constants do not clash with names in the
 * page's scripts.
 */
export const LEGACY_TOKEN_SHIM_SCRIPT = `<script>{const TOKENS = ${JSON.stringify(CANVAS_DS_TOKEN_NAMES)};${shim}}</script>`

/**
 * Finds the text of style elements and of style attributes in either kind of quotes. An element
 * that is never closed runs to the end of the page.
 */
const CSS_TEXT = /<style\b[^<>]*>([\s\S]*?)(?:<\/style\s*>|$)|style\s*=\s*(?:"([^"]*)"|'([^']*)')/gi
const TRIPLET_DEFINITION = /(?<![a-z\d-])(--[a-z\d-]+)\s*:\s*\d[\d.]*\s+\d[\d.]*%\s+\d[\d.]*%/g
const LEGACY_REFERENCE = /hsl\(\s*var\(\s*(--[\w-]+)\s*\)\s*(?:\/\s*([\d.]+%?)\s*)?\)/gi

/** Older pages wrap a token in hsl(), as it once held a bare triplet. Today's tokens are whole colours. */
export function normalizeLegacyCanvasTokenCss(page: string): { html: string; hasLegacyReferences: boolean } {
  const shadowed = artifactShadowedTokens(page)
  let hasLegacyReferences = false
  const html = page.replace(LEGACY_REFERENCE, (reference, token: string, alpha?: string) => {
    if (!CANVAS_DS_TOKEN_NAMES.includes(token)) return reference
    hasLegacyReferences = true
    // The flag is set before this test, so a page that defines its own triplet keeps its hsl() and
    // is still reported as having old references.
    if (shadowed.has(token)) return reference
    if (!alpha) return `var(${token})`
    // A plain number becomes a percentage: hsl(var(--primary) / 0.5) turns into color-mix(in srgb,
    // var(--primary) 50%, transparent).
    return `color-mix(in srgb, var(${token}) ${alpha.endsWith('%') ? alpha : `${Number(alpha) * 100}%`}, transparent)`
  })
  return { html, hasLegacyReferences }
}

/** The tokens that the page itself defines as triplets. */
function artifactShadowedTokens(page: string): Set<string | undefined> {
  // Each match fills one of the three groups at most, so joining them yields the one that was
  // found.
  const css = [...page.matchAll(CSS_TEXT)].map((match) => match.slice(1).join('')).join('\n')
  return new Set([...css.matchAll(TRIPLET_DEFINITION)].map(([, token]) => token))
}
