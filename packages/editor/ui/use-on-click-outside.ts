import { useEffect, useEffectEvent, type RefObject } from 'react'

/** Calls the handler for a press outside the element. A press on something that has left the page since does not count. */
export function useOnClickOutside(ref: RefObject<Element | null>, handler: ((event: MouseEvent) => void) | undefined): void {
  const handlePress = useEffectEvent((event: MouseEvent) => {
    const { target } = event
    if (target instanceof Node && target.isConnected && ref.current && !ref.current.contains(target)) handler?.(event)
  })

  useEffect(() => {
    const listening = new AbortController()
    window.addEventListener('mousedown', (event) => handlePress(event), listening)
    return () => listening.abort()
  }, [])
}
