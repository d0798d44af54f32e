/** Takes the keys of somebody who types already, until what they are meant for is on the screen. */
export function unseenField(label: string): HTMLTextAreaElement {
  const field = document.createElement('textarea')
  field.dataset.unseen = ''
  field.setAttribute('aria-label', label)
  field.className = 'sr-only'
  field.tabIndex = -1
  return document.body.appendChild(field)
}

/** Whoever has the keyboard there sees no text, so it takes nothing but text from the rest of the page. */
export function isUnseenField(element: EventTarget | null): boolean {
  return element instanceof HTMLElement && 'unseen' in element.dataset
}
