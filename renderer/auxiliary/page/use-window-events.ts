import { useEffect, useEffectEvent } from 'react'

type Handlers = { [Name in keyof WindowEventMap]?: (event: WindowEventMap[Name]) => void }

/** Hears events anywhere in the page, before their elements do. "blur" is the window's alone. */
export function useWindowEvents(handlers: Handlers): void {
  const hear = useEffectEvent((event: Event) => handlers[event.type as keyof Handlers]?.(event as never))
  const names = Object.keys(handlers).join()
  useEffect(() => {
    const leaving = new AbortController()
    for (const name of names.split(','))
      window.addEventListener(name, (event) => hear(event), { capture: name !== 'blur', signal: leaving.signal })
    return () => leaving.abort()
  }, [names])
}
