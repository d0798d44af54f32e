/*
 * Shows the advanced filter editor in a popover, opened by a button with a count badge or by a
 * trigger the caller supplies. Props the popover doesn't use itself travel on as one bundle
 * through FollowingEditor to AdvancedFilter, which keeps its own working copy of the filter. Edits
 * come back through onChange to the caller, whose new value then returns as a prop.
 * FollowingEditor tells such a returning value from one set elsewhere, and remounts the editor for
 * the latter if asked to. The open state belongs to the caller if open is passed, else to the
 * popover.
 */
import { Ellipsis } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState, type ReactElement, type ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import {
  Badge,
  Button,
  ConditionalTooltip,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  IconButton,
  Popover,
  PopoverContent,
  PopoverTrigger,
  type ButtonProps
} from '#packages/ui/index.ts'
import { getValidConditionCount, type AdvancedFilterValue } from '../model/filter-groups.ts'
import type { FieldNode } from '../model/filter-field.ts'
import { AdvancedFilter, type AdvancedFilterNotices } from './advanced-filter.tsx'

export interface AdvancedFilterPopoverProps extends AdvancedFilterNotices {
  fields: FieldNode[]
  value?: AdvancedFilterValue
  onChange: (filter: AdvancedFilterValue) => void
  onClear?: () => void
  buttonLabel?: string
  buttonVariant?: ButtonProps['variant']
  buttonClassName?: string
  /**
   * Takes the place of the whole button, so the label and the count badge are not drawn with it.
   */
  customTrigger?: ReactElement
  customTriggerTooltip?: ReactNode
  title?: string
  open?: boolean
  onOpenChange?: (open: boolean) => void
  onMoveAllSimpleFilters?: () => void
  /**
   * Must be true, with onMoveAllSimpleFilters given, for the menu in the header to appear.
   */
  hasSimpleFilters?: boolean
  /** Shows a value from outside at once, where otherwise it shows at the next opening. */
  syncValueWhileOpen?: boolean
}

/**
 * Default for both the button label and the title.
 */
const NAME = translate('pkg-ui:advancedFilterPopover.advancedFilter', 'Advanced filter')

/** The advanced filter behind a button that counts its conditions. */
export function AdvancedFilterPopover({
  buttonLabel = NAME,
  buttonVariant = 'outline',
  buttonClassName,
  customTrigger,
  customTriggerTooltip,
  title = NAME,
  open,
  onOpenChange,
  onMoveAllSimpleFilters,
  hasSimpleFilters = false,
  syncValueWhileOpen = false,
  ...editor
}: AdvancedFilterPopoverProps) {
  const { fields, value } = editor
  const [isOwnOpen, setIsOwnOpen] = useState(false)
  // The caller's open wins even when it is false. With open={false}, a click sets isOwnOpen to
  // true and calls onOpenChange(true), yet the popover stays shut until the caller passes true.
  const isOpen = open ?? isOwnOpen
  const changeOpen = (opens: boolean) => {
    setIsOwnOpen(opens)
    onOpenChange?.(opens)
  }
  // Depends on fields as well as on value, and a missing value counts as 0, which hides the badge.
  const count = value ? getValidConditionCount(value, fields) : 0
  // One value answers both whether the menu is drawn and what it calls. With an empty title and no
  // moveAll, the header row is left out too.
  const moveAll = hasSimpleFilters ? onMoveAllSimpleFilters : undefined

  return (
    <Popover open={isOpen} onOpenChange={changeOpen}>
      <ConditionalTooltip show={Boolean(customTriggerTooltip)} message={customTriggerTooltip}>
        <PopoverTrigger asChild>
          {customTrigger ?? (
            <Button variant={buttonVariant} size="sm" className={buttonClassName}>
              {buttonLabel}
              {count > 0 && (
                <Badge variant="secondary" size="xs" className="rounded-full">
                  {count}
                </Badge>
              )}
            </Button>
          )}
        </PopoverTrigger>
      </ConditionalTooltip>
      <PopoverContent
        aria-label={title || buttonLabel}
        align="start"
        collisionPadding={20}
        className="max-h-[min(70vh,100vh-250px)] w-170 max-w-[calc(100vw-40px)] overflow-y-auto p-3"
      >
        {(title || moveAll) && (
          <div className="mb-2 flex min-h-6 items-center justify-between">
            <h3 className="text-table-cell font-medium">{title}</h3>
            {moveAll && <MoreMenu onMoveAll={moveAll} />}
          </div>
        )}
        <FollowingEditor {...editor} followsValue={syncValueWhileOpen} />
      </PopoverContent>
    </Popover>
  )
}

/** The editor reads its value once, so a value from outside needs a new editor. The echo of its own edit does not. */
function FollowingEditor({ followsValue, onChange, ...editor }: AdvancedFilterPopoverProps & { followsValue: boolean }) {
  // Serves as the key of AdvancedFilter: a step from 0 to 1 makes React drop the old editor with
  // its state and mount one that reads the current value.
  const [generation, setGeneration] = useState(0)
  const awaitsEcho = useRef(false)
  const lastValue = useRef(editor.value)
  // As an effect event it sees the latest followsValue and generation without making them
  // dependencies, so a change of either does not run the effect by itself.
  const renew = useEffectEvent(() => followsValue && setGeneration(generation + 1))
  useEffect(() => {
    // On mount the two are the same reference, so the first run does nothing. The comparison is by
    // identity: an equal filter in a new object counts as a change.
    if (editor.value === lastValue.current) return
    if (!awaitsEcho.current) renew()
    // Reset after one change of value, so that the next change without an edit before it is taken
    // as coming from outside.
    awaitsEcho.current = false
    lastValue.current = editor.value
  }, [editor.value])
  const report = (filter: AdvancedFilterValue) => {
    // Set before the caller hears of the edit, so the mark stands by the time the new value
    // reaches the effect. Without it, with followsValue on, the editor would be remounted after an
    // edit and lose focus and half-filled rows.
    awaitsEcho.current = true
    onChange(filter)
  }
  return <AdvancedFilter key={generation} {...editor} title="" onChange={report} />
}

function MoreMenu({ onMoveAll }: { onMoveAll: () => void }) {
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <IconButton
          icon={Ellipsis}
          variant="ghost"
          size="sm"
          data-testid="advanced-filter-menu-trigger"
          aria-label={translate('pkg-ui:advancedFilterPopover.openMenu', 'Open menu')}
        />
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuItem data-testid="move-all-filters-to-advanced" onSelect={() => onMoveAll()}>
          {translate('pkg-ui:advancedFilterPopover.moveAllFiltersIntoAdvanced', 'Move all filters into advanced')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
