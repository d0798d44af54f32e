import { afterThePage } from './after-the-page.ts'

const MIDDLE_BUTTON = 1

/**
 * Follows links in the browser's place, which would flash a window of its own for them. However it is clicked, a link to a place in
 * this page leads there; any other is handed to `openElsewhere`.
 */
export function followLinks(openElsewhere: (url: string) => void): void {
  const follow = (address: string | URL): void => {
    const url = URL.parse(address, document.baseURI)
    if (!url) return
    if (withoutHash(url.href) !== withoutHash(location.href)) openElsewhere(url.href)
    else if (url.hash) location.hash = url.hash
  }
  const followClicked = (event: MouseEvent): void => {
    const link = event.composedPath().find((stop) => stop instanceof HTMLAnchorElement)
    // In text that is being edited, a click only places the caret.
    if (!link?.href || link.isContentEditable || link.hasAttribute('download') || event.button > MIDDLE_BUTTON) return
    event.preventDefault()
    follow(link.href)
  }
  afterThePage('click', followClicked)
  afterThePage('auxclick', followClicked)
  window.open = (address = '') => {
    follow(address)
    return null
  }
}

function withoutHash(url: string): string {
  return url.split('#', 1)[0]!
}
