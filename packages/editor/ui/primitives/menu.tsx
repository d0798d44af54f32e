/*
 * Builds the editor's menus on Ariakit. `EditorMenu` decides whether its entries belong to a
 * combobox and tells them through a context, which `EditorMenuItem` reads to choose between a
 * combobox entry, a radio entry and a plain one. The content and the entries find their menu
 * through Ariakit's own context, so they go inside an `EditorMenu`.
 */
import * as Kit from '@ariakit/react'
import { useMergeRefs } from '@floating-ui/react'
import { createContext, use, useRef, type ComponentType, type MouseEvent, type ReactNode } from 'react'
import { belongingTo } from '../floating/editor-focus.ts'
import { joinClassNames } from '../join-class-names.ts'
import { useContextEditor } from '../use-editor-instance.ts'
import { useOnClickOutside } from '../use-on-click-outside.ts'
import { Button } from './button.tsx'
import { styledDiv } from './styled-div.tsx'

/** Whether a hidden field keeps the focus while the arrow keys walk the entries. So it is in every menu but a submenu. */
const MenuComboboxContext = createContext(false)

/**
 * The defaults come before the caller's props, which can override them, while the class is joined
 * last, so the own class stays. Call it outside a render: each call makes a new component type,
 * and React would mount its subtree anew.
 */
function withClass<Props extends { className?: string }>(Control: ComponentType<Props>, ownClass: string, defaults?: Partial<Props>) {
  return (props: Props) => <Control {...defaults} {...props} className={joinClassNames(ownClass, props.className)} />
}

export const EditorCombobox = withClass(Kit.Combobox, 'editor-combobox', { autoSelect: true })
export const EditorComboboxList = withClass(Kit.ComboboxList, 'editor-combobox-list')
const EditorComboboxItem = withClass(Kit.ComboboxItem, 'editor-combobox-item')
export const EditorComboboxPopover = withClass(Kit.ComboboxPopover, 'editor-combobox-popover')
export const EditorMenuButtonArrow = withClass(Kit.MenuButtonArrow, 'editor-menu-button-arrow')
export const EditorMenuItemCheck = withClass(Kit.MenuItemCheck, 'editor-menu-item-check')
const EditorMenuItemRadio = withClass(Kit.MenuItemRadio, 'editor-menu-item-radio')
export const EditorMenuButton = withClass(Kit.MenuButton, 'editor-menu-button')
export const EditorMenuGroup = withClass(Kit.MenuGroup, 'editor-menu-group')
export const EditorMenuGroupLabel = styledDiv('EditorMenuGroupLabel', 'editor-card-group-label')

interface EditorMenuProps extends Kit.MenuProviderProps {
  trigger?: ReactNode
  /** The text of the hidden field. */
  value?: string
  onValueChange?: (value: string) => void
  onOpenChange?: (open: boolean) => void
  onValuesChange?: Kit.MenuProviderProps['setValues']
}

export function EditorMenu({ trigger, value, onValueChange, onOpenChange, onValuesChange, children, ...props }: EditorMenuProps) {
  // The menu context is read above this menu's own provider, so it finds the parent menu, if there
  // is one. A top menu has a combobox; a nested one has it only with `onValuesChange`.
  const hasCombobox = !Kit.useMenuContext() || onValuesChange !== undefined
  const menu = (
    <Kit.MenuProvider setOpen={onOpenChange} setValues={onValuesChange} showTimeout={100} {...props}>
      {trigger}
      <MenuComboboxContext value={hasCombobox}>{children}</MenuComboboxContext>
    </Kit.MenuProvider>
  )
  // The combobox provider goes around the menu provider, because the menu picks up its combobox
  // from the context above it.
  if (!hasCombobox) return menu

  return (
    <Kit.ComboboxProvider includesBaseElement={false} resetValueOnHide value={value} setValue={onValueChange}>
      {menu}
    </Kit.ComboboxProvider>
  )
}

export function EditorMenuContent({ className, ref, onClickOutside, ...props }: Kit.MenuProps & { onClickOutside?: () => void }) {
  // Two users need the same element: the press outside is measured against this reference, and the
  // caller may hold one too.
  const element = useRef<HTMLDivElement>(null)
  useOnClickOutside(element, onClickOutside)
  // A placement of `bottom-start` gives the side `bottom`. It is the current placement, so the
  // side follows when the menu flips.
  const side = Kit.useStoreState(Kit.useMenuContext(), (state) => state?.currentPlacement.split('-')[0] ?? 'bottom')
  return (
    <Kit.Menu
      ref={useMergeRefs([element, ref])}
      className={joinClassNames('editor-card editor-menu-content', className)}
      data-side={side}
      gutter={4}
      flip
      unmountOnHide
      {...belongingTo(useContextEditor())}
      {...props}
    />
  )
}

interface EditorMenuItemProps extends Omit<Kit.MenuItemProps, 'store'> {
  /** With a value, it makes a radio entry of a submenu. */
  name?: string
  value?: string
  preventClose?: boolean
}

export function EditorMenuItem({ name, value, preventClose, className, ...rest }: EditorMenuItemProps) {
  const menu = Kit.useMenuContext()
  // The pointer moves the active entry, and the entry stays active when the pointer leaves it. The
  // caller's props come last and can change both.
  const props = { blurOnHoverEnd: false, focusOnHover: true, className: joinClassNames('editor-menu-item', className), ...rest }

  /** A chosen entry closes the whole tree of menus, unless it opens a submenu. */
  function hideAll({ currentTarget }: MouseEvent): false {
    if (!preventClose && !currentTarget.hasAttribute('aria-expanded')) menu?.hideAll()
    // Ariakit reads the answer as whether to hide this menu itself. Any hiding has been done
    // above, so the answer is no.
    return false
  }

  // The combobox comes first: in such a menu `name` and `value` are not passed on, and
  // `preventClose` works through `hideAll`.
  if (use(MenuComboboxContext)) return <EditorComboboxItem {...props} hideOnClick={hideAll} />
  // A radio entry needs both; an empty value counts as none and leads to the plain entry below.
  if (name && value) return <EditorMenuItemRadio {...props} name={name} value={value} hideOnClick />
  return <Kit.MenuItem hideOnClick={!preventClose} {...props} />
}

interface MenuActionItemProps {
  icon: ComponentType<{ className?: string }>
  label: string
  onClick: () => void
  disabled?: boolean
  isActive?: boolean
  shortcutBadge?: ReactNode
}

/**
 * The entry is rendered as a ghost `Button`, so the menu's behaviour and the button's look land on
 * one element. The remaining props, such as `onClick` and `disabled`, go to the entry.
 */
export function MenuActionItem({ icon: Icon, label, isActive, shortcutBadge, ...props }: MenuActionItemProps) {
  return (
    <EditorMenuItem render={<Button data-style="ghost" data-active-state={isActive ? 'on' : 'off'} />} {...props}>
      <Icon className="editor-button-icon" />
      <span className="editor-button-text">{label}</span>
      {shortcutBadge}
    </EditorMenuItem>
  )
}
