// The app's browser has this; the simulated page has not. Files that are tested one after the other share it, but not their document. Some
// do without a page.
if ('Element' in globalThis)
  Element.prototype.moveBefore ??= function (this: Element, node, child) {
    const focused = this.ownerDocument.activeElement as HTMLElement
    this.insertBefore(node, child)
    focused.focus()
  }
