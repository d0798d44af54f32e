import { readFile } from 'node:fs/promises'
import { extname, join, normalize, sep } from 'node:path'
import { app } from '#native/shell/app.ts'
import { schemes, type SchemeHandler } from '#native/shell/schemes.ts'
import { PAGE_SETTINGS_META, type PageSettings } from '#shared/settings/page-settings.ts'
import { buildSettings } from '../build-settings.ts'

const SCHEME = 'kiroa'
/** The pages of one origin share their zoom and their storage, so the small ones have their own. */
const AUXILIARY_SCHEME = 'kiroa-auxiliary'
/** The page in whose place a page that the assistant has written is shown. */
const CANVAS_FRAME = 'app/canvas-frame.html'
const FONT_STYLES = 'https://fonts.googleapis.com'
const FONT_FILES = 'https://fonts.gstatic.com'

const CONTENT_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm'
}

/** A page runs only the app's own scripts. It may talk to the backend and show what the backend links to, in frames only the canvas, which so cannot move to another site. */
const PAGE_POLICY = [
  "default-src 'self'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "font-src 'self' data:",
  `img-src 'self' https: ${buildSettings.webappUrl} data: blob:`,
  "media-src 'self' https: http://localhost:* http://127.0.0.1:* data: blob:",
  "connect-src 'self' https: wss: http://localhost:* ws://localhost:* http://127.0.0.1:* ws://127.0.0.1:* data: blob:",
  "worker-src 'self' blob:",
  `frame-src ${schemes.pageAddress(`${SCHEME}://${CANVAS_FRAME}`)}`,
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'"
].join('; ')

const PAGE_LIMITS = {
  'content-security-policy': PAGE_POLICY,
  // The main process records the sound. On some desktops the browser would give a page the microphone without a question.
  'permissions-policy': 'camera=(), microphone=()'
}

/** A generated page runs its own scripts. It loads only its font and the web app's files, as any other address could carry data out. */
function canvasHeaders(): Record<string, string> {
  const { webappUrl } = buildSettings
  const policy = [
    'sandbox allow-scripts',
    `default-src data: blob: ${webappUrl}`,
    `script-src 'unsafe-inline' 'unsafe-eval' ${webappUrl}`,
    `style-src 'unsafe-inline' ${webappUrl} ${FONT_STYLES}`,
    `font-src data: ${FONT_FILES}`,
    'connect-src data: blob:',
    "frame-src 'none'",
    "object-src 'none'",
    "form-action 'none'"
  ]
  return {
    'content-security-policy': policy.join('; '),
    // That policy has no say over peer connections, nor over hints to look a host up.
    'connection-allowlist': `("${webappUrl}" "${FONT_STYLES}" "${FONT_FILES}");webrtc=block`
  }
}

/** Answers the pages' requests for the app's own files, which all lie in one folder, once the services are there for the pages to call. */
export function servePageFiles(folder: string, services: Promise<unknown>): void {
  const serve: SchemeHandler = async (request) => {
    await services.catch(() => {})
    const { host, pathname } = new URL(request.url)
    const path = join(folder, normalize(decodeURIComponent(`/${host}${pathname}`)))
    if (!path.startsWith(folder + sep)) return new Response(null, { status: 404 })
    try {
      const type = CONTENT_TYPES[extname(path)] ?? 'application/octet-stream'
      const headers = { 'content-type': type, 'cache-control': 'no-cache' }
      if (!path.endsWith('.html')) return new Response(await readFile(path), { headers })
      const limits = path === join(folder, CANVAS_FRAME) ? canvasHeaders() : PAGE_LIMITS
      return new Response(withSettings(await readFile(path, 'utf8')), { headers: { ...headers, ...limits } })
    } catch {
      return new Response(null, { status: 404 })
    }
  }
  for (const scheme of [SCHEME, AUXILIARY_SCHEME]) schemes.handle(scheme, serve)
}

function withSettings(page: string): string {
  const settings = JSON.stringify(pageSettings()).replaceAll('&', '&amp;').replaceAll('"', '&quot;').replaceAll('<', '&lt;')
  return page.replace('</head>', () => `<meta name="${PAGE_SETTINGS_META}" content="${settings}" />\n</head>`)
}

function pageSettings(): PageSettings {
  return {
    appVersion: app.version,
    buildSha: buildSettings.buildSha,
    mode: buildSettings.mode,
    webappUrl: buildSettings.webappUrl,
    realtimeHost: buildSettings.realtimeHost,
    errorReportingAddress: buildSettings.errorReportingAddress,
    monitoringToken: buildSettings.monitoringToken,
    monitoringApplicationId: buildSettings.monitoringApplicationId,
    monitoringSite: buildSettings.monitoringSite,
    analyticsKey: buildSettings.analyticsKey,
    analyticsHost: buildSettings.analyticsHost
  }
}

/** Where a floating window finds one of the small pages. */
export function auxiliaryPageAddress(page: string): string {
  return schemes.pageAddress(`${AUXILIARY_SCHEME}://auxiliary/${page}/index.html`)
}

/** Where a window finds one of the app's pages, named by its folder. */
export function pageAddress(page: string): string {
  return schemes.pageAddress(`${SCHEME}://${page}/index.html`)
}
