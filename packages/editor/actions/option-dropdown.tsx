/*
 * Provides a toolbar button with a popover, and the lists of values that go into it.
 * `OptionDropdown` holds the open state and passes a closing function down through a context, so
 * the lists need no prop for it. A choice in `OptionList` calls `onSelect` and then that function,
 * and the closing popover gives the focus back to the editor.
 */
import type { Editor } from '@tiptap/core'
import { createContext, use, useState, type CSSProperties, type ReactNode } from 'react'
import { ChevronDownIcon } from '../ui/icons.ts'
import { Button, ButtonGroup, type ButtonProps } from '../ui/primitives/button.tsx'
import { Card, CardBody } from '../ui/primitives/card.tsx'
import { EditorPopover, EditorPopoverContent, EditorPopoverTrigger } from '../ui/primitives/popover.tsx'

export interface DropdownOption {
  label: string
  /**
   * Serves as the React key and is compared with the active value, so it must be unique within its
   * list.
   */
  value: string
}

/**
 * The default does nothing, so an `OptionList` outside a dropdown still works and simply has
 * nothing to close.
 */
const CloseContext = createContext(() => {})

interface OptionDropdownProps extends ButtonProps {
  editor: Editor | null
  /** What the button shows before its chevron. */
  face: ReactNode
  /**
   * With false, opening does not move the focus into the list.
   */
  takesFocus?: boolean
}

/** A toolbar button that opens lists of values. A choice closes it. */
export function OptionDropdown({ editor, face, takesFocus = true, children, ...props }: OptionDropdownProps) {
  const [isOpen, setIsOpen] = useState(false)

  return (
    <EditorPopover modal open={isOpen} onOpenChange={setIsOpen}>
      <EditorPopoverTrigger asChild>
        <Button data-style="ghost" data-active-state={isOpen ? 'on' : 'off'} role="button" tabIndex={-1} {...props}>
          {face}
          <ChevronDownIcon className="editor-button-dropdown-small" />
        </Button>
      </EditorPopoverTrigger>
      <EditorPopoverContent
        align="start"
        usePortal={false}
        onOpenAutoFocus={(event) => takesFocus || event.preventDefault()}
        onCloseAutoFocus={(event) => {
          // Keeps the popover from choosing the focus target itself, so that the focus goes to the
          // document. The editor may have been destroyed while the list was open, and its view
          // must not be touched then.
          event.preventDefault()
          if (editor && !editor.isDestroyed) editor.view.focus()
        }}
      >
        <Card>
          <CardBody>
            <CloseContext value={() => setIsOpen(false)}>{children}</CloseContext>
          </CardBody>
        </Card>
      </EditorPopoverContent>
    </EditorPopover>
  )
}

export interface OptionListProps {
  options: DropdownOption[]
  /**
   * Null matches no option, so none appears pressed.
   */
  activeValue: string | null
  onSelect: (value: string) => void
  styleOf?: (value: string) => CSSProperties
}

export function OptionList({ options, activeValue, onSelect, styleOf }: OptionListProps) {
  const close = use(CloseContext)

  return (
    <ButtonGroup>
      {options.map(({ label, value }) => (
        <Button
          key={value}
          data-style="ghost"
          data-active-state={value === activeValue ? 'on' : 'off'}
          aria-pressed={value === activeValue}
          onClick={() => {
            // The value is applied before closing, since closing moves the focus.
            onSelect(value)
            close()
          }}
        >
          <span className="editor-button-text" style={styleOf?.(value)}>
            {label}
          </span>
        </Button>
      ))}
    </ButtonGroup>
  )
}
