const REDIRECTS = [301, 302, 303, 307, 308]
const MAX_REDIRECTS = 20

/**
 * As `fetch`, but a redirect to another origin is the answer. `fetch` would follow it with the body and with the headers that
 * say who the user is.
 */
export async function fetchWithinOrigin(url: string, options: RequestInit): Promise<Response> {
  for (let redirects = 0; ; redirects++) {
    const reply = await fetch(url, { ...options, redirect: 'manual' })
    const location = REDIRECTS.includes(reply.status) && reply.headers.get('location')
    const next = location && URL.canParse(location, url) && new URL(location, url)
    if (!next || next.origin !== new URL(url).origin || redirects === MAX_REDIRECTS) return reply
    await reply.body?.cancel()
    url = next.href
    const isDone = reply.status === 303 || (reply.status < 303 && options.method === 'POST')
    if (isDone) options = { ...options, method: 'GET', body: undefined }
  }
}
