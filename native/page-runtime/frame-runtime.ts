import { keepBrowserOut } from './keep-browser-out.ts'

// Runs in a frame inside a page, whose keys and clicks the page never hears of.
keepBrowserOut()
// A document that is written anew has lost its listeners.
new MutationObserver(keepBrowserOut).observe(document, { childList: true })
