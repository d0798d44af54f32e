import { WEBAPP_URL } from '#packages/openapi-client/index.ts'
import { rewriteArtifactExternalScripts, type RemovedScript } from './external-scripts.ts'
import { injectAtBodyStart, injectAtHeadStart, injectIntoHtmlHead } from './inject-html.ts'
import { LEGACY_TOKEN_SHIM_SCRIPT, normalizeLegacyCanvasTokenCss } from './legacy-tokens.ts'
import navBridge from './nav-bridge.js?raw'

/**
 * Relative addresses in the page resolve against the web app and not against the frame's own
 * document. The closing slash keeps the last path part, if there is one, from being dropped.
 */
const BASE_HREF = `<base href="${WEBAPP_URL}/">`
const NAV_BRIDGE_SCRIPT = `<script>${navBridge}</script>`
const TAILWIND_V3_BORDER_COMPAT_STYLE = '<style>@layer base{html *,html ::before,html ::after{border-color:#e5e7eb}}</style>'
/** The stylesheet is first asked for as one for print, so that the page is not kept waiting for it without a network. */
const FONT_LINKS = `<link rel="preconnect" href="https://fonts.googleapis.com"><link rel="preconnect" href="https://fonts.gstatic.com" crossorigin><link rel="stylesheet" href="https://fonts.googleapis.com/css2?family=Inter:wght@400;500;600;700&display=swap" media="print" onload="this.media='all'">`
const NOTICE_STYLE =
  'margin:12px;padding:10px 12px;border-radius:6px;border:1px solid var(--color-alert-warning-border,#fcd34d);background:var(--color-alert-warning-bg,#fffbeb);color:var(--color-alert-warning-text,#78350f);font:13px/1.4 var(--font-sans,sans-serif)'

/** A generated page as its frame is given it. */
export async function finishCanvasPage(page: string): Promise<string> {
  const [css, prepared] = await Promise.all([loadCanvasCss(), prepareCanvasArtifactHtml(page)])
  return injectIntoHtmlHead(injectAtHeadStart(prepared, BASE_HREF), `${FONT_LINKS}\n<style>${css}</style>\n${NAV_BRIDGE_SCRIPT}`)
}

/** Gives a page the app's own stand-ins for the libraries that it names, and says in it which have none. */
export async function prepareCanvasArtifactHtml(page: string): Promise<string> {
  const tokens = normalizeLegacyCanvasTokenCss(page)
  const { html, removed } = rewriteArtifactExternalScripts(tokens.html)
  const needs = (disposition: RemovedScript['disposition']) => removed.some((script) => script.disposition === disposition)
  // A runtime that fails to load does not fail the page. It leaves an empty string, and the next
  // line then counts the chart scripts among the unsupported ones.
  const chart = needs('chart-runtime') ? await loadChartRuntimeScript().catch(() => '') : ''
  const unsupported = removed.filter(({ disposition }) => disposition === 'unsupported' || (disposition === 'chart-runtime' && !chart))
  const shim = tokens.hasLegacyReferences ? LEGACY_TOKEN_SHIM_SCRIPT : ''
  const borders = needs('tailwind-precompiled') ? TAILWIND_V3_BORDER_COMPAT_STYLE : ''
  // Empty content leaves the page as it is, so a page that needs nothing gets neither an extra
  // head nor a notice.
  return injectAtBodyStart(injectAtHeadStart(html, shim + chart + borders), buildUnsupportedRuntimeNotice(unsupported))
}

async function loadCanvasCss(): Promise<string> {
  return (await import('./canvas.css?inline')).default
}

async function loadChartRuntimeScript(): Promise<string> {
  const { CHART_JS_RUNTIME } = await import('./chart-runtime.ts')
  // A closing script tag inside the runtime's text would end the element early. Written as
  // <\/script it means the same within a JavaScript string, and the HTML parser passes over it.
  return `<script>${CHART_JS_RUNTIME.replace(/<(\/script)/gi, '<\\$1')}</script>`
}

function buildUnsupportedRuntimeNotice(scripts: RemovedScript[]): string {
  if (scripts.length === 0) return ''
  // Several scripts from one host are named once; a script without a host is named by its address.
  const names = [...new Set(scripts.map(({ host, url }) => host || url))].map(escapeHtml).join(', ')
  return `<div data-kiroa-blocked-runtime role="note" style="${NOTICE_STYLE}"><strong>Some content could not be displayed.</strong> This item was built against an external library Kiroa does not host (${names}), so that part has been blocked and may be missing or unstyled. The rest is unchanged.</div>`
}

function escapeHtml(text: string): string {
  // The ampersand must go first, or the entities written by the later steps would be escaped
  // again.
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;')
}
