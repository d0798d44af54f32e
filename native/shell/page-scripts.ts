import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { hostPlatform } from '../host/host-platform.ts'
import { app } from './app.ts'

/** The way from a page to the main process. The bridge takes it into a closure before any script of the page runs. */
export const WAY_OUT = '__shellPost'
/** The way from the main process to a page. */
export const RECEIVER = '__shellReceive'

/** All that a window's page may call, and the channels it reaches. */
export interface BridgeScript {
  /** The script's name among the built bridges. */
  name: string
  mayUse(channel: string): boolean
}

/**
 * What runs in every new document before its own scripts. Frames inside a page get no bridge, and neither does a page
 * that is not the app's.
 */
export function bridgeSource(bridge: BridgeScript | undefined, origin: string): string {
  const connect = `connectPage(post, ${JSON.stringify(RECEIVER)}, ${JSON.stringify(hostPlatform())})`
  return `(() => {
  const post = globalThis.${WAY_OUT}
  delete globalThis.${WAY_OUT}
  if (!post || window !== window.top || location.origin !== ${JSON.stringify(origin)}) return
  ${builtScript('shell/page-runtime')}
  const shell = pageRuntime.${connect}
  ${bridge ? exposeBridge(bridge.name) : ''}
})()`
}

/** What runs in a frame inside a page. */
export function frameSource(): string {
  return builtScript('shell/frame-runtime')
}

function exposeBridge(name: string): string {
  return `${builtScript(`bridges/${name}`)}
  Object.defineProperty(globalThis, bridge.exposedAs, { value: Object.freeze(bridge.default(shell)), enumerable: true })`
}

function builtScript(path: string): string {
  return readFileSync(join(app.getPath('resources'), `${path}.js`), 'utf8')
}
