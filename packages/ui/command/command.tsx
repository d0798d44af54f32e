/*
 * Wraps the parts of the cmdk primitive with this package's styles, while filtering, highlighting
 * and choosing stay with the primitive. The parts share its state through context, so they have to
 * stand inside Command. The field's row also hosts the observer that keeps the announced row in
 * step with the highlighted one. Each wrapper takes className out of the props to combine it with
 * its own classes, and passes the rest through.
 */
import { translate } from '#packages/i18n/index.ts'
import { Command as CommandPrimitive } from 'cmdk'
import { Search, X } from 'lucide-react'
import type { ComponentProps } from 'react'
import { IconButton } from '../button/icon-button.tsx'
import { cn } from '../cn.ts'
import { AnnouncedText } from '../live-region/live-region.tsx'
import { announceHighlight } from './announce-highlight.ts'

export const CommandLoading = CommandPrimitive.Loading

/** A list that the typed text filters and the arrow keys walk through. */
export function Command({ className, ...props }: ComponentProps<typeof CommandPrimitive>) {
  return (
    <CommandPrimitive
      className={cn('flex size-full flex-col overflow-hidden rounded-container bg-overlay text-primary', className)}
      {...props}
    />
  )
}

export interface CommandInputProps extends ComponentProps<typeof CommandPrimitive.Input> {
  /** Shows a button that empties the text. It needs `value` and `onValueChange`. */
  clearable?: boolean
  /**
   * Styles the row with the icon and the button, where className styles the field alone.
   */
  wrapperClassName?: string
}

/**
 * The value and its handler are picked out of the props because the clear button needs them as
 * well as the field. An empty text hides the button.
 */
export function CommandInput({ value, onValueChange, clearable = false, wrapperClassName, className, ...props }: CommandInputProps) {
  // The reference is a function of the module and so the same on every render: React calls it when
  // the row mounts and runs the cleanup it returned when the row goes, not in between.
  return (
    <div ref={announceHighlight} data-slot="command-input-row" className={cn('flex items-center border-b px-2', wrapperClassName)}>
      <Search aria-hidden className="mr-2 size-4 shrink-0 opacity-50" />
      <CommandPrimitive.Input
        value={value}
        onValueChange={onValueChange}
        className={cn(
          'h-10 w-full rounded-md border-none bg-transparent py-3 text-table-cell font-normal outline-none placeholder:text-secondary disabled:cursor-not-allowed disabled:opacity-50',
          className
        )}
        {...props}
      />
      {clearable && value && onValueChange && (
        <IconButton
          icon={X}
          variant="ghost"
          size="sm"
          tooltip={translate('pkg-ui:command.clearSearch', 'Clear search')}
          onClick={() => onValueChange('')}
          className="ml-1 text-secondary hover:text-primary"
        />
      )}
    </div>
  )
}

/**
 * The height limit makes this element the one that scrolls, so a long list doesn't push the search
 * field away.
 */
export function CommandList({ className, ...props }: ComponentProps<typeof CommandPrimitive.List>) {
  return <CommandPrimitive.List className={cn('max-h-[300px] overflow-x-hidden overflow-y-auto', className)} {...props} />
}

/**
 * Plain text is wrapped so that it is announced. Other children are rendered as given and have to
 * bring their own announcement.
 */
export function CommandEmpty({ className, children, ...props }: ComponentProps<typeof CommandPrimitive.Empty>) {
  return (
    <CommandPrimitive.Empty className={cn('py-6 text-center text-small', className)} {...props}>
      {typeof children === 'string' ? <AnnouncedText>{children}</AnnouncedText> : children}
    </CommandPrimitive.Empty>
  )
}

/**
 * The primitive renders the heading itself, so its styles are applied from here through its
 * attribute.
 */
export function CommandGroup({ className, ...props }: ComponentProps<typeof CommandPrimitive.Group>) {
  return (
    <CommandPrimitive.Group
      className={cn(
        'overflow-hidden p-1 text-primary',
        '**:[[cmdk-group-heading]]:px-2 **:[[cmdk-group-heading]]:py-1.5 **:[[cmdk-group-heading]]:text-caption **:[[cmdk-group-heading]]:font-normal **:[[cmdk-group-heading]]:text-secondary',
        className
      )}
      {...props}
    />
  )
}

/**
 * The negative margin widens the line by one spacing step on each side. The primitive leaves
 * separators out during a search unless alwaysRender is set.
 */
export function CommandSeparator({ className, ...props }: ComponentProps<typeof CommandPrimitive.Separator>) {
  return <CommandPrimitive.Separator className={cn('-mx-1 h-px bg-(--border-default)', className)} {...props} />
}

/**
 * The selected state in these styles is the keyboard or pointer highlight, not a chosen value. The
 * primitive writes both states as the text "true" or "false", so the selectors compare the text
 * instead of testing for the attribute.
 */
export function CommandItem({ className, ...props }: ComponentProps<typeof CommandPrimitive.Item>) {
  return (
    <CommandPrimitive.Item
      className={cn(
        'relative flex cursor-pointer items-center gap-2 rounded-md p-2 text-table-cell font-normal outline-none select-none',
        'data-[selected=true]:bg-toggle-selected data-[selected=true]:text-primary data-[disabled=true]:pointer-events-none data-[disabled=true]:opacity-50',
        '[&_svg]:pointer-events-none [&_svg]:size-4 [&_svg]:shrink-0 [&_svg]:text-secondary',
        className
      )}
      {...props}
    />
  )
}
