import { readFile } from 'node:fs/promises'
import { extname, join, normalize, sep } from 'node:path'
import { schemes } from '#native/shell/schemes.ts'

const SCHEME = 'kiroa'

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

/** Answers the pages' requests for the app's own files, which all lie in one folder. */
export function servePageFiles(folder: string): void {
  schemes.handle(SCHEME, async (request) => {
    const { host, pathname } = new URL(request.url)
    const path = join(folder, normalize(decodeURIComponent(`/${host}${pathname}`)))
    if (!path.startsWith(folder + sep)) return new Response(null, { status: 404 })
    try {
      const type = CONTENT_TYPES[extname(path)] ?? 'application/octet-stream'
      return new Response(await readFile(path), { headers: { 'content-type': type, 'cache-control': 'no-cache' } })
    } catch {
      return new Response(null, { status: 404 })
    }
  })
}

/** Where a window finds one of the app's pages, named by its folder. */
export function pageAddress(page: string): string {
  return schemes.pageAddress(`${SCHEME}://${page}/index.html`)
}
