import { readFile } from 'node:fs/promises'
import { app } from './app.ts'
import { readAnswer } from './read-answer.ts'

/** Answers a request for an address of one scheme. */
export type SchemeHandler = (request: Request) => Promise<Response>

const HOST_SUFFIX = '.app.internal'

/**
 * Addresses that the main process itself answers, with no port open to other programs. The engine knows no foreign
 * schemes, so pages reach `name://host/path` as `https://name.app.internal/host/path`.
 */
export class Schemes {
  readonly #handlers = new Map<string, SchemeHandler>()

  /** Pages' requests that have to be shown to `answer`. */
  readonly urlPattern = `https://*${HOST_SUFFIX}/*`

  /** Node loads what requests and answers are made of when they are first used, which would hold up a window's first page. */
  prepare(): void {
    void readAnswer(new Response(new Request('first:/').url))
  }

  handle(scheme: string, handler: SchemeHandler): void {
    this.#handlers.set(scheme, handler)
  }

  /** The address under which a page reaches an address of a handled scheme. */
  pageAddress(url: string): string {
    const { protocol, host, pathname, search, hash } = new URL(url)
    return `https://${protocol.slice(0, -1)}${HOST_SUFFIX}/${host}${pathname}${search}${hash}`
  }

  /** The answer to a page's request, or none when the address belongs to the network. */
  async answer(url: string, method: string, headers: Record<string, string>): Promise<Response | undefined> {
    const { hostname, pathname, search } = new URL(url)
    if (!hostname.endsWith(HOST_SUFFIX)) return undefined
    // What the browser asks for by itself, to have a picture for the window.
    if (pathname === '/favicon.ico') return new Response(await readFile(app.icon), { headers: { 'content-type': 'image/svg+xml' } })
    const scheme = hostname.slice(0, -HOST_SUFFIX.length)
    const handler = this.#handlers.get(scheme)
    if (!handler) return new Response(null, { status: 404 })
    return await handler(new Request(`${scheme}:/${pathname}${search}`, { method, headers }))
  }
}

export const schemes = new Schemes()
