/**
 * Tells a transport about page visibility, page lifecycle and network changes, so that the
 * transport itself need not touch the DOM. The factory checks once whether there is a page and
 * builds both subscriptions on one helper, while the snapshot is read afresh at each call. Without
 * a page the subscriptions do nothing and the snapshot is all nulls, so callers need no check of
 * their own.
 */
interface NetworkSnapshot {
  visibilityState: string | null
  hasFocus: boolean | null
  online: boolean | null
  connectionEffectiveType: string | null
  connectionType: string | null
  connectionDownlink: number | null
  connectionRtt: number | null
}

/** What a transport hears of the page and the network around it. Each subscription answers its own end. */
export interface ChatTransportHost {
  subscribePageLifecycle(listeners: { onPageHide: () => void; onPageShow: () => void; onVisible?: () => void }): () => void
  subscribeStreamLifecycle(listeners: { onVisibilityChange: () => void; onOnline: () => void; onOffline: () => void }): () => void
  getNetworkSnapshot(): NetworkSnapshot
}

export const EMPTY_NETWORK_SNAPSHOT: NetworkSnapshot = {
  visibilityState: null,
  hasFocus: null,
  online: null,
  connectionEffectiveType: null,
  connectionType: null,
  connectionDownlink: null,
  connectionRtt: null
}

type NetworkInformation = { effectiveType?: string; type?: string; downlink?: number; rtt?: number }

/** The host of a transport in a page. Outside of one it reports nothing. */
export function createDomChatTransportHost(): ChatTransportHost {
  const hasPage = typeof window !== 'undefined' && typeof document !== 'undefined'
  const listen = (onVisibilityChange: () => void, ofWindow: Record<string, () => void>) => {
    // The caller still gets a function to end with, so cleanup code is the same in and out of a
    // page.
    if (!hasPage) return () => {}
    // One signal covers the document and window listeners, so a single abort removes them
    // together, and a second abort does no harm.
    const listening = new AbortController()
    document.addEventListener('visibilitychange', onVisibilityChange, { signal: listening.signal })
    for (const [event, listener] of Object.entries(ofWindow)) window.addEventListener(event, listener, { signal: listening.signal })
    return () => listening.abort()
  }

  return {
    // The visibilitychange event also fires when the page is hidden, hence the test before
    // onVisible.
    subscribePageLifecycle: ({ onPageHide, onPageShow, onVisible }) =>
      listen(() => document.visibilityState === 'visible' && onVisible?.(), { pagehide: onPageHide, pageshow: onPageShow }),
    subscribeStreamLifecycle: ({ onVisibilityChange, onOnline, onOffline }) =>
      listen(onVisibilityChange, { online: onOnline, offline: onOffline }),
    getNetworkSnapshot() {
      if (!hasPage) return EMPTY_NETWORK_SNAPSHOT
      // Not every browser has navigator.connection. Where it or one of its fields is missing, the
      // snapshot holds null.
      const { connection } = navigator as { connection?: NetworkInformation }
      return {
        visibilityState: document.visibilityState,
        hasFocus: document.hasFocus(),
        online: navigator.onLine,
        connectionEffectiveType: connection?.effectiveType ?? null,
        connectionType: connection?.type ?? null,
        connectionDownlink: connection?.downlink ?? null,
        connectionRtt: connection?.rtt ?? null
      }
    }
  }
}
