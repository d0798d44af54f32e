/**
 * Tells key handlers whether an event comes from a place for typing.
 */
export const isTextField = (target: EventTarget | null) => target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement

/**
 * Also true within an editable element, since isContentEditable reflects inheritance.
 */
export const isEditableContent = (target: EventTarget | null) => target instanceof HTMLElement && target.isContentEditable
