import { setTimeout as delay } from 'node:timers/promises'
import { app } from './app.ts'
import { isInSight, moveIntoSight, profileEnvironment, profileFolder } from './browser-profile.ts'
import { findBrowserProgram } from './browser-program.ts'
import { startSwitches } from './browser-switches.ts'
import { spawnWatched } from './spawn-watched.ts'

// A browser that was not running yet may keep the opener waiting for as long as it runs.
const ACCEPTED_AFTER_MS = 2000
// What fails later than this had shown the address.
const STARTED_AFTER_MS = 20_000

/** Where no desktop does it, some versions of xdg-open start the browser by `env`, and answer 0 also when it refuses. Here they answer as it does. */
const XDG_OPEN = `
  env() { command env "$@" || exit; }
  opener=$(command -v xdg-open)
  if grep -qsF 'env "$command"' "$opener"; then . "$opener"; fi
  exec xdg-open "$@"`

/**
 * Hands an address to the program that the system opens such addresses with; where that fails, a web address opens in the browser
 * that the app has. The caller has checked the address, and can hear of a failure that comes when it is taken for opened.
 */
export async function openUrl(address: string, onLateFailure?: () => void): Promise<void> {
  const opened = open(new URL(address))
  if (await Promise.race([opened.then(() => true), delay(ACCEPTED_AFTER_MS, false)])) return
  opened.catch((error: unknown) => {
    app.emit('problem', 'An address could not be opened', error)
    onLateFailure?.()
  })
}

async function open(url: URL): Promise<void> {
  const { href, protocol } = url.protocol === 'mailto:' ? withoutAttachments(url) : url
  try {
    await start(...systemOpener(href))
  } catch (error) {
    if (protocol !== 'http:' && protocol !== 'https:') throw error
    app.emit('problem', "The system's browser did not open, so the installed one takes its place", error)
    // An ordinary window, on a profile that knows nothing of the app's pages.
    if (isInSight()) moveIntoSight('browser-for-links')
    await start(findBrowserProgram(), [...startSwitches(profileFolder('browser-for-links')), href], profileEnvironment())
  }
}

async function start(program: string, args: string[], environment = process.env): Promise<void> {
  const { child, ended } = spawnWatched(program, args, { detached: true, environment })
  child.unref()
  const failure = await Promise.race([ended, delay(STARTED_AFTER_MS, undefined, { ref: false })])
  if (failure) throw new Error(`The address could not be opened (${failure})`)
}

/**
 * A mail program may attach any file that a link names. Some are started by a script that takes the fields apart at signs that belong to
 * their text, and writes those of the recipients out first.
 */
function withoutAttachments({ pathname, search, hash }: URL): URL {
  const isHarmless = (field: string) => /^(subject|body)=|^(to|cc|bcc)=(?!.*([=\\]|%3d|%5c))/i.test(field)
  const recipient = pathname.split('&')[0]!
  const mailLink = new URL(`mailto:${isHarmless(`to=${recipient}`) ? recipient : ''}`)
  const fields = (search + hash).slice(1).split('&')
  mailLink.search = fields
    .filter(isHarmless)
    .join('&')
    .replaceAll(/[?,\\]/g, encodeURIComponent)
  return mailLink
}

function systemOpener(url: string): [program: string, args: string[]] {
  if (process.platform === 'darwin') return ['/usr/bin/open', [url]]
  if (process.platform === 'win32') return ['rundll32', ['url.dll,FileProtocolHandler', url]]
  return ['sh', ['-c', XDG_OPEN, 'xdg-open', url]]
}
