// Runs in a generated page: its links are the app's to open.
document.addEventListener(
  'click',
  (event) => {
    const href = event.target.closest?.('a')?.getAttribute('href')
    if (typeof href !== 'string' || /^javascript:/i.test(href)) return
    event.preventDefault()
    if (href === '' || href === '#') return
    if (!href.startsWith('#'))
      return parent.postMessage({ type: 'kiroa:navigate', url: href }, { targetOrigin: '*', includeUserActivation: true })
    try {
      const target = document.getElementById(href.slice(1)) ?? document.querySelector(href)
      target?.scrollIntoView()
    } catch {
      // It is no selector either.
    }
  },
  true
)
