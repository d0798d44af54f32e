import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import type { ComponentType } from 'react'
import { useHotkey } from '../ui/keyboard/use-hotkey.ts'
import { useContextEditor } from '../ui/use-editor-instance.ts'

/** All that one formatting or block action has to say of itself. */
export interface ActionDefinition<Result extends boolean | Promise<boolean> = boolean> {
  label: string
  /** The button's tooltip, where it is not the label. */
  tooltip?: string
  Icon: ComponentType<{ className?: string }>
  /** Such as "mod+shift+h". */
  shortcutKeys?: string
  /** Without this the shortcut is only shown, and the editor's own key map answers it. */
  bindsShortcut?: boolean
  /** Whether the editor has the mark, node or extension that the action needs. */
  isInstalled?: (editor: Editor) => boolean
  canRun: (editor: Editor) => boolean
  /** Only for an action that has a state, such as a mark. */
  isActive?: (editor: Editor) => boolean
  /** Answers whether it succeeded. */
  run: (editor: Editor) => Result
  /** What the console says when `run` throws, where that is not "{label} failed:". */
  failureText?: string
  /** Stays, disabled, in a read-only editor. */
  showsWhenReadOnly?: boolean
  /** Has `hideWhenUnavailable` count in inline code too. There, other actions stay, disabled, so that the toolbar keeps its shape. */
  hidesInInlineCode?: boolean
  /** Its button stays enabled and tries all the same. `canRun` then decides only on hiding and on the shortcut. */
  isNeverDisabled?: boolean
}

export interface ActionOptions {
  editor?: Editor | null
  hideWhenUnavailable?: boolean
}

const NO_EDITOR = { isVisible: false, isAvailable: false, isActive: false }

type ActionRules = Pick<ActionDefinition, 'isInstalled' | 'canRun' | 'isActive' | 'showsWhenReadOnly' | 'hidesInInlineCode'>

function stateOf(action: ActionRules, editor: Editor | null, hideWhenUnavailable: boolean) {
  if (!editor || editor.isDestroyed || action.isInstalled?.(editor) === false) return NO_EDITOR
  const isAvailable = editor.isEditable && action.canRun(editor)
  const isOffered = isAvailable || !hideWhenUnavailable || (!action.hidesInInlineCode && editor.isActive('code'))
  return {
    isVisible: isOffered && (editor.isEditable || action.showsWhenReadOnly === true),
    isAvailable,
    isActive: action.isActive?.(editor) ?? false
  }
}

/** How an action stands at the editor's selection. The component draws again only when one of the three flags changes. */
export function useActionState(action: ActionRules, { editor: given, hideWhenUnavailable = false }: ActionOptions) {
  const editor = useContextEditor(given)
  return useEditorState({ editor, selector: () => stateOf(action, editor, hideWhenUnavailable) }) ?? NO_EDITOR
}

/** An action with its state, its handler and its shortcut. */
export function useActionUnit<Result extends boolean | Promise<boolean>>(
  action: ActionDefinition<Result>,
  { editor: given, hideWhenUnavailable = false, onDone }: ActionOptions & { onDone?: () => void } = {}
) {
  const editor = useContextEditor(given)
  const state = useActionState(action, { editor, hideWhenUnavailable })

  function finish(succeeded: boolean): boolean {
    if (succeeded) onDone?.()
    return succeeded
  }

  function fail(error: unknown): false {
    console.error(action.failureText ?? `${action.label} failed:`, error)
    return false
  }

  /** Never throws and never rejects. */
  function handleAction(): Result | false {
    if (!editor) return false
    const { isVisible, isAvailable } = stateOf(action, editor, false)
    if (!(action.isNeverDisabled ? isVisible : isAvailable)) return false
    try {
      const result: boolean | Promise<boolean> = action.run(editor)
      return (result instanceof Promise ? result.then(finish).catch(fail) : finish(result)) as Result
    } catch (error) {
      return fail(error)
    }
  }

  const { label, tooltip = label, shortcutKeys, Icon } = action
  useHotkey(editor, action.bindsShortcut && state.isVisible && state.isAvailable ? shortcutKeys : undefined, () => void handleAction())

  return { ...state, isActive: action.isActive && state.isActive, handleAction, label, tooltip, shortcutKeys, Icon }
}

export interface ToggleOptions {
  onToggled?: () => void
}

/** The unit of an action that switches a mark or a block type on and off. */
export function useToggleUnit(action: ActionDefinition, { onToggled, ...options }: ActionOptions & ToggleOptions = {}) {
  const unit = useActionUnit(action, { ...options, onDone: onToggled })
  return { ...unit, canToggle: unit.isAvailable, handleToggle: unit.handleAction }
}
