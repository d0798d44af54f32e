/*
 * Turns the filtered options of the open level into rows, in one of two ways. OptionRows draws
 * them all, with groups under headings and nested options as rows of their own kind.
 * VirtualOptionRows is for flat lists with rows of one height and draws only a window of them,
 * placed by index. Both build plain rows through optionItemProps and report a choice to
 * combobox.handleOptionClick.
 */
import { ChevronRight } from 'lucide-react'
import { Fragment, useLayoutEffect, type RefObject } from 'react'
import { Badge } from '../badge/badge.tsx'
import { cn } from '../cn.ts'
import { CommandGroup, CommandItem, CommandSeparator } from '../command/command.tsx'
import { useLatestCallback } from '../state/use-latest-callback.ts'
import { TruncateText } from '../truncate-text/truncate-text.tsx'
import { isNestedOption, type ComboboxOption } from './combobox-option.ts'
import type { ComboboxPartProps } from './combobox-props.ts'
import { OptionItem, rowValue } from './option-item.tsx'
import { groupContainsSelectedValue, nestedLeafCount } from './option-tree.ts'
import { scrollToRow, useVirtualRows } from './use-virtual-rows.ts'

/** The rows of the open list. */
export function OptionRows(props: ComboboxPartProps) {
  // A separator stands before each group except at the very top. A plain option that follows a
  // group gets none.
  return props.combobox.filteredOptions.map((entry, index) => {
    if (!entry.options) return <Row key={String(entry.value)} option={entry} {...props} />
    return (
      <Fragment key={String(entry.value)}>
        {index > 0 && <CommandSeparator alwaysRender className="my-1" />}
        <CommandGroup heading={entry.label || undefined} className="p-0">
          {entry.options.map((option) => (
            <Row key={String(option.value)} option={option} {...props} />
          ))}
        </CommandGroup>
      </Fragment>
    )
  })
}

/**
 * Used for top-level entries and for members of a group alike, so a nested option may also stand
 * inside a group.
 */
function Row({ option, ...props }: ComboboxPartProps & { option: ComboboxOption }) {
  if (isNestedOption(option)) return <NestedOptionItem option={option} {...props} />
  return <OptionItem {...optionItemProps(props, option)} />
}

/** Only what a row shows, so that it redraws for nothing else. */
function optionItemProps(props: ComboboxPartProps, option: ComboboxOption) {
  // Handing over the whole combobox would redraw all rows whenever any of its state changed. With
  // isSelected worked out here, a changed selection by itself alters the props of only those rows
  // whose flag flips.
  const { combobox, renderOption, renderDisabledTooltipText, onOptionDelete, optionDeleteTooltip } = props
  return {
    option,
    isSelected: combobox.selectedValues.includes(option.value),
    mode: combobox.mode,
    onChoose: combobox.handleOptionClick,
    renderOption,
    renderDisabledTooltipText,
    onOptionDelete,
    optionDeleteTooltip
  }
}

/**
 * Carries no selected state of its own. It is tinted when a selected value lies somewhere below
 * it, so that the user can find the way back to a choice.
 */
function NestedOptionItem({
  option,
  combobox,
  hideNestedOptionCount = false
}: ComboboxPartProps & { option: ComboboxOption & { children: ComboboxOption[] } }) {
  // An option with childrenContent gets no count, whatever hideNestedOptionCount says.
  const { icon: Icon, childrenContent, children } = option
  return (
    <CommandItem
      value={rowValue(option)}
      onSelect={() => combobox.handleOptionClick(option)}
      className={cn(groupContainsSelectedValue(option, combobox.selectedValues) && 'bg-toggle-hover')}
    >
      {Icon && <Icon aria-hidden className="size-4" />}
      <TruncateText text={option.label} className="min-w-0 flex-1" />
      {!hideNestedOptionCount && !childrenContent && <Badge variant="secondary">{nestedLeafCount(children)}</Badge>}
      <ChevronRight aria-hidden className="opacity-50" />
    </CommandItem>
  )
}

interface VirtualOptionRowsProps extends ComboboxPartProps {
  scroller: RefObject<HTMLDivElement | null>
  height: string
  /**
   * In pixels, and exact: at 32, row 5 is placed at 160, so a taller row would overlap the next
   * one.
   */
  itemHeight: number
}

/** The rows of a long flat list, of which only those in view are drawn. */
export function VirtualOptionRows({ scroller, height, itemHeight, ...props }: VirtualOptionRowsProps) {
  // Each entry goes straight to OptionItem, so groups and nested options must not reach this list.
  const { filteredOptions, mode, selectedValues, search } = props.combobox

  // Runs on mount as well as on each new search. It has to stand before the effect that shows the
  // selected row, since effects run in order and the list would otherwise open at the top.
  useLayoutEffect(() => {
    // The command list highlights the first row that is drawn, which has to be the first of what was found.
    scrollToRow(scroller.current!, 0, itemHeight, 'auto')
  }, [scroller, itemHeight, search])
  // Must keep its identity between renders. It is the only dependency of the effect below, and a
  // new function would pull the list back to the selected row while the user scrolls.
  const showSelected = useLatestCallback(() => {
    // Gives -1 if the selected value is not among the listed options, and the list then stays at
    // the top.
    const selected = filteredOptions.findIndex(({ value }) => value === selectedValues[0])
    if (mode === 'single' && selected >= 0 && !props.disableAutoScroll) scrollToRow(scroller.current!, selected, itemHeight, 'center')
  })
  // Only as the list opens. Later it scrolls as the user wants.
  useLayoutEffect(() => showSelected(), [showSelected])
  const rows = useVirtualRows(scroller, filteredOptions.length, itemHeight)

  // The scroller is hidden rather than removed when nothing matches, because the effects above use
  // scroller.current without a check. The inner block has the height of the full list, so 1000
  // rows of 32 make 32000 pixels and the scrollbar stays true although few rows exist.
  return (
    <div ref={scroller} hidden={filteredOptions.length === 0} className="overflow-y-auto [scrollbar-gutter:stable]" style={{ height }}>
      <div className="relative" style={{ height: filteredOptions.length * itemHeight }}>
        {rows.map((row) => {
          const option = filteredOptions[row]!
          return (
            <div key={String(option.value)} className="absolute w-full" style={{ top: row * itemHeight, height: itemHeight }}>
              <OptionItem
                {...optionItemProps(props, option)}
                className="h-full py-0"
                aria-posinset={row + 1}
                aria-setsize={filteredOptions.length}
              />
            </div>
          )
        })}
      </div>
    </div>
  )
}
