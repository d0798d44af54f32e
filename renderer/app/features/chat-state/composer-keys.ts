import { unseenField } from '#packages/ui/index.ts'

/** The chat's script may still be loading when somebody asks for the chat and types. */
let field: HTMLTextAreaElement | undefined

/** Keeps what is typed from now on for the composer. */
export function typeToComposer(): void {
  field ??= unseenField('Ask Kiroa')
  field.focus({ preventScroll: true })
}

/** Gives the composer the keyboard, and what was typed for it. */
export function handKeysTo(composer: HTMLTextAreaElement): void {
  composer.focus({ preventScroll: true })
  const typed = dropComposerKeys()
  if (!typed) return
  composer.setRangeText(typed, composer.selectionStart, composer.selectionEnd, 'end')
  composer.dispatchEvent(new Event('input', { bubbles: true }))
}

export function dropComposerKeys(): string | undefined {
  const typed = field?.value
  field?.remove()
  field = undefined
  return typed
}
