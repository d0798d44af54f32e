/** Measures at once and whenever one of the elements changes its size, until the returned function is called. */
export function observeSizes(elements: Element[], measure: () => void): () => void {
  const resizes = new ResizeObserver(measure)
  for (const element of elements) resizes.observe(element)
  measure()
  return () => resizes.disconnect()
}
