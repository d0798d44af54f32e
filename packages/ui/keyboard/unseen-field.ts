/** Takes the keys of somebody who types already, until what they are meant for is on the screen. */
export function unseenField(label: string): HTMLTextAreaElement {
  const field = document.createElement('textarea')
  field.dataset.unseen = ''
  field.setAttribute('aria-label', label)
  field.className = 'sr-only'
  field.tabIndex = -1
  return document.body.appendChild(field)
}

/** Nobody sees that the keyboard is in such a field, so the page's shortcuts go on working there. */
export function isUnseenField(element: EventTarget | null): boolean {
  return element instanceof HTMLElement && 'unseen' in element.dataset
}
