/**
 * Hears an event once the page has had its say, and only if the page left its usual outcome alone. A listener on the window would
 * miss the events that the page stops on their way there, whose outcome comes about all the same.
 */
export function afterThePage<Type extends keyof WindowEventMap>(type: Type, listener: (event: WindowEventMap[Type]) => void): void {
  const waitAlongItsWay = (event: WindowEventMap[Type]): void => {
    const heard = new AbortController()
    const hear = (passing: Event): void => {
      const isLastStop = event.cancelBubble || (event.currentTarget === window && event.eventPhase !== Event.CAPTURING_PHASE)
      if (passing !== event || !isLastStop) return
      heard.abort()
      if (!event.defaultPrevented) listener(event)
    }
    // Added only now, these come after all of the page's own.
    for (const stop of event.composedPath()) {
      for (const capture of [true, false]) stop.addEventListener(type, hear, { capture, signal: heard.signal })
    }
    setTimeout(() => heard.abort())
  }
  addEventListener(type, waitAlongItsWay, { capture: true })
}
