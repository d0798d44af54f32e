import { developmentPageUrl } from '../build-settings.ts'
import { IS_SOURCE_MODE } from '../identity/app-identity.ts'
import { logger } from '../log/logger.ts'
import { resolveRendererUrlOverride } from './renderer-url.ts'

export const RENDERER_URL_SWITCH = '--kiroa-renderer-url='
const PAGE_SERVER_LIMIT_MS = 5000

/** The main page's address on a development server, if the developer has named one. */
export function developmentPage(): string | undefined {
  const argument = process.argv.find((text) => text.startsWith(RENDERER_URL_SWITCH))?.slice(RENDERER_URL_SWITCH.length)
  const { url, warning } = resolveRendererUrlOverride(argument || developmentPageUrl, !IS_SOURCE_MODE)
  if (warning) logger.warn(warning)
  return url
}

/** A development server that is not running must not keep the app from opening. */
export async function isServed(url: string): Promise<boolean> {
  try {
    await fetch(url, { method: 'HEAD', signal: AbortSignal.timeout(PAGE_SERVER_LIMIT_MS) })
    return true
  } catch {
    logger.warn(`Ignoring renderer URL override that nobody answers: ${url}`)
    return false
  }
}
