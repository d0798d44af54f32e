const UNSEEN_LIMIT_MS = 5000

/** Settles when there is something to see, so that what can wait does not hold up the first page. A window in the background settles later. */
export function pageShown(): Promise<void> {
  return new Promise((resolve) => {
    new PerformanceObserver((paints, observer) => {
      if (paints.getEntriesByName('first-contentful-paint').length === 0) return
      observer.disconnect()
      resolve()
    }).observe({ type: 'paint', buffered: true })
    setTimeout(resolve, UNSEEN_LIMIT_MS)
  })
}
