/** Takes the keys of somebody who types already, until what they are meant for is on the screen. */
export function unseenField(label: string): HTMLTextAreaElement {
  const field = document.createElement('textarea')
  field.setAttribute('aria-label', label)
  field.className = 'sr-only'
  field.tabIndex = -1
  return document.body.appendChild(field)
}
