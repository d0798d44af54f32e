/** Whether fields can be read of a value that came from outside. */
export function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null
}

export function isNonNullable<Value>(value: Value): value is NonNullable<Value> {
  return value !== null && value !== undefined
}

/** The value when it is a text, else null. */
export function optionalString(value: unknown): string | null {
  return typeof value === 'string' ? value : null
}

/** The value when it is a list, else an empty one. */
export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}

/** Throws when parsed JSON holds a key through which merging it could change a prototype. */
export function assertNoForbiddenKeys(root: unknown): void {
  const stack = [root]
  while (stack.length > 0) {
    const value = stack.pop()
    if (!isObject(value)) continue
    const constructor: unknown = Object.hasOwn(value, 'constructor') ? value.constructor : undefined
    if (Object.hasOwn(value, '__proto__') || (isObject(constructor) && Object.hasOwn(constructor, 'prototype'))) {
      throw new SyntaxError('Object contains forbidden prototype property')
    }
    for (const inner of Object.values(value)) stack.push(inner)
  }
}
