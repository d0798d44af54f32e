// The app's browser has this; the simulated page has not.
Element.prototype.moveBefore ??= function (this: Element, node, child) {
  const focused = document.activeElement as HTMLElement
  this.insertBefore(node, child)
  focused.focus()
}
