const TRAILING_NAME_SEPARATORS = /[\s,，、]+$/

/** A name that was cut from the start of a description, without what divided it from the rest. */
export function trimName(text: string): string {
  return text.replace(TRAILING_NAME_SEPARATORS, '').trim()
}
