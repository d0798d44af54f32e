import { useMergeRefs } from '@floating-ui/react'
import { useRef, type ComponentProps } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { joinClassNames } from '../join-class-names.ts'
import { useToolbarKeyboardNavigation } from '../keyboard/use-toolbar-keyboard-navigation.ts'
import { useContextEditor } from '../use-editor-instance.ts'
import { Separator, type SeparatorProps } from './separator.tsx'
import { styledDiv } from './styled-div.tsx'

/** A row of buttons that the arrow keys walk through. */
export function Toolbar({ variant = 'fixed', className, ref, ...props }: ComponentProps<'div'> & { variant?: 'fixed' | 'floating' }) {
  const element = useRef<HTMLDivElement>(null)
  useToolbarKeyboardNavigation(element, useContextEditor())
  return (
    <div
      ref={useMergeRefs([element, ref])}
      role="toolbar"
      aria-label={translate('pkg-editor:toolbar.ariaLabel', 'toolbar')}
      data-variant={variant}
      className={joinClassNames('editor-toolbar', className)}
      {...props}
    />
  )
}

/** When it is empty it takes no room, and neither does the separator behind it. */
export const ToolbarGroup = styledDiv('ToolbarGroup', 'editor-toolbar-group', { role: 'group' })

export function ToolbarSeparator(props: SeparatorProps) {
  return <Separator orientation="vertical" decorative {...props} />
}
