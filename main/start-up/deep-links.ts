import { app } from '#native/shell/app.ts'
import { registerLinkScheme } from '#native/shell/link-scheme.ts'
import { DEEP_LINK_PREFIX, PROTOCOL_SCHEME, startCommand } from '../core/identity/app-identity.ts'
import { detach } from '../core/detach.ts'

/** Has the system hand the app's links to it. On macOS they reach the running app, elsewhere as an argument of a new start. */
export function receiveDeepLinks(): void {
  detach(registerLinkScheme({ scheme: PROTOCOL_SCHEME, appName: app.name, ...startCommand() }), 'register the link scheme')
  app.on('open-url', (event, url) => {
    event.preventDefault()
    openDeepLink(url)
  })
}

export function deepLinkFromArgv(argv: readonly string[]): string | undefined {
  return argv.find((argument) => argument.startsWith(DEEP_LINK_PREFIX))
}

/** The one link there is completes a sign-in that the browser began. */
export function openDeepLink(url: string): void {
  detach(
    import('../core/session/browser-sign-in.ts').then(({ handleAuthCallback }) => handleAuthCallback(url)),
    'complete the sign-in'
  )
}
