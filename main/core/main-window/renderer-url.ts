import { isThisComputer } from '../shell/url-allow-lists.ts'

/** Decides whether a page may come from a development server instead of from the app's own files. */
export function resolveRendererUrlOverride(candidate: string | undefined, isPackaged: boolean): { url?: string; warning?: string } {
  if (!candidate) return {}
  const refuse = (reason: string): { warning: string } => ({ warning: `Ignoring ${reason}: ${candidate}` })
  if (isPackaged) return refuse('renderer URL override in packaged build')
  if (!URL.canParse(candidate)) return refuse('invalid renderer URL override')
  const { protocol, hostname } = new URL(candidate)
  if (protocol !== 'http:') return refuse('non-http renderer URL override')
  if (!isThisComputer(hostname)) return refuse('non-loopback renderer URL override')
  return { url: candidate }
}
