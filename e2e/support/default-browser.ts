import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Browser, Page } from 'playwright-core'
import { findBrowserProgram } from '#native/shell/browser-program.ts'
import { connectToBrowser, eventually } from './running-app.ts'

/** The browser that a person uses for everything else. The system opens web links with it, and it knows nothing of the app. */
export class DefaultBrowser {
  readonly #profile: string
  #browser: Browser | undefined

  /** Makes it the default in a home. Its user has agreed for good that this site may open the app. */
  constructor(home: string, trustedSite: string) {
    this.#profile = join(home, 'everyday-browser')
    const asRoot = process.getuid?.() === 0 ? '--no-sandbox' : ''
    const command = `${findBrowserProgram()} --user-data-dir=${this.#profile} --remote-debugging-port=0 --no-first-run ${asRoot} %u`
    const files = {
      'everyday-browser/Default/Preferences': JSON.stringify({
        protocol_handler: { allowed_origin_protocol_pairs: { [trustedSite]: { 'kiroa-desktop': true } } }
      }),
      'data/applications/everyday-browser.desktop': `[Desktop Entry]\nType=Application\nName=Everyday browser\nExec=${command}\n`,
      'config/mimeapps.list': '[Default Applications]\nx-scheme-handler/http=everyday-browser.desktop\n'
    }
    for (const [path, text] of Object.entries(files)) {
      mkdirSync(dirname(join(home, path)), { recursive: true })
      writeFileSync(join(home, path), text)
    }
  }

  /** The tab that shows this address, once there is one. */
  async tab(address: string): Promise<Page> {
    const browser = (this.#browser ??= await connectToBrowser(this.#profile))
    const tabs = () => browser.contexts().flatMap((context) => context.pages())
    return await eventually(() => tabs().find((tab) => tab.url().startsWith(address)))
  }

  async close(): Promise<void> {
    const session = await this.#browser?.newBrowserCDPSession()
    await session?.send('Browser.close')
  }
}
