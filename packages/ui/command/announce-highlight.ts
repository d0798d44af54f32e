/**
 * Tells a screen reader which row of a command list is highlighted. The primitive does so only after the arrow keys, but not as the
 * list opens or while the user types. It is the reference of an element beside the search field.
 */
export function announceHighlight(element: HTMLElement | null): (() => void) | undefined {
  const list = element?.closest('[cmdk-root]')
  const field = list?.querySelector('[cmdk-input]')
  if (!list || !field) return undefined

  const announce = () => {
    const row = list.querySelector('[cmdk-item][aria-selected="true"]')
    if (!row) field.removeAttribute('aria-activedescendant')
    else if (field.getAttribute('aria-activedescendant') !== row.id) field.setAttribute('aria-activedescendant', row.id)
  }
  const changes = new MutationObserver(announce)
  changes.observe(list, { subtree: true, childList: true, attributeFilter: ['aria-selected', 'aria-activedescendant'] })
  announce()
  return () => changes.disconnect()
}
