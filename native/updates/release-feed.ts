import { createPublicKey, verify } from 'node:crypto'
import * as z from 'zod'

const FEED_LIMIT_MS = 30_000
const MAX_FEED_BYTES = 1024 * 1024

/** What a channel's feed, "latest.json" or "canary.json", says of its newest release. */
const releaseSchema = z.object({
  version: z.string(),
  releaseNotes: z.string().nullish(),
  /** Of the package, a ".tar.gz" of the built app; it may be relative to the feed. */
  url: z.string(),
  size: z.int().positive(),
  /** Hexadecimal. */
  sha512: z.string(),
  /** Ed25519, in base64, of `signedText`. */
  signature: z.string()
})

export type Release = z.infer<typeof releaseSchema>

export async function readFeed(feedUrl: string, channel: string): Promise<Release> {
  const address = new URL(feedUrl)
  address.pathname = `${address.pathname.replace(/\/$/, '')}/${channel}.json`
  const response = await fetch(address, { signal: AbortSignal.timeout(FEED_LIMIT_MS) }).catch((cause: unknown) => {
    throw new Error('The release feed could not be reached.', { cause })
  })
  if (!response.ok) throw new Error(`The release feed answered with status ${response.status}.`)
  const { data: release } = releaseSchema.safeParse(await readJson(response).catch(() => undefined))
  if (!release) throw new Error('The release feed cannot be read.')
  return { ...release, url: new URL(release.url, address).href }
}

/** Nothing vouches for a feed before it is read, and one without end would fill the memory of an app that may be recording. */
async function readJson({ body }: Response): Promise<unknown> {
  const chunks: Uint8Array[] = []
  let size = 0
  for await (const chunk of body ?? []) {
    size += chunk.length
    if (size > MAX_FEED_BYTES) return undefined
    chunks.push(chunk)
  }
  return JSON.parse(new TextDecoder().decode(Buffer.concat(chunks)))
}

/** The version is signed with the hash, or an old package could be passed off as the newest. */
export function signedText({ version, size, sha512 }: Pick<Release, 'version' | 'size' | 'sha512'>): Buffer {
  return Buffer.from(`${version} ${size} ${sha512}`)
}

/** The key is SPKI, in base64. */
export function isSignedBy(publicKey: string, release: Release): boolean {
  const key = createPublicKey({ key: Buffer.from(publicKey, 'base64'), format: 'der', type: 'spki' })
  return verify(null, signedText(release), key, Buffer.from(release.signature, 'base64'))
}
