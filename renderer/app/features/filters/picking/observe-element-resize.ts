const callbacks = new WeakMap<Element, () => void>()
let observer: ResizeObserver | undefined

/** Tells of each change of an element's size, through one observer for all. Returns how to stop. */
export function observeElementResize(element: Element, callback: () => void): () => void {
  observer ??= new ResizeObserver((entries) => {
    for (const { target } of entries) callbacks.get(target)?.()
  })
  callbacks.set(element, callback)
  observer.observe(element)
  return () => {
    callbacks.delete(element)
    observer?.unobserve(element)
  }
}
