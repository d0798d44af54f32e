/*
 * Joins the state from useCombobox with a trigger and a popover. The state is created once here
 * and handed to both the default trigger and the popover, so the two work from the same selection
 * and level. The popover is controlled: its opening and closing go through combobox.changeOpen. A
 * custom trigger takes the place of the default one and receives neither the state nor the label
 * id.
 */
import { useId } from 'react'
import { cn } from '../cn.ts'
import { Label } from '../label/label.tsx'
import { Popover, PopoverTrigger } from '../popover/popover.tsx'
import { ConditionalTooltip } from '../tooltip/conditional-tooltip.tsx'
import { ComboboxPopover } from './combobox-popover.tsx'
import type { ComboboxProps } from './combobox-props.ts'
import { ComboboxTrigger } from './combobox-trigger.tsx'
import { useCombobox } from './use-combobox.ts'

/** Picks one value or several from a list or a tree of options, which opens from a trigger and can be searched. */
export function Combobox(props: ComboboxProps) {
  const combobox = useCombobox(props)
  const id = useId()
  const { label, useLabelAsButtonText, labelClassName, customTrigger, triggerTooltip, modalPopover } = props
  const showsLabel = Boolean(label && !useLabelAsButtonText)
  // Stays undefined when no label is drawn, so that trigger and popover are not given the id of an
  // element that does not exist.
  const labelId = showsLabel ? id : undefined

  const picker = (
    <Popover open={combobox.isPopoverOpen} onOpenChange={combobox.changeOpen} modal={modalPopover}>
      <ConditionalTooltip show={Boolean(triggerTooltip)} message={triggerTooltip}>
        <PopoverTrigger asChild>{customTrigger ?? <ComboboxTrigger {...props} combobox={combobox} labelId={labelId} />}</PopoverTrigger>
      </ConditionalTooltip>
      <ComboboxPopover {...props} combobox={combobox} labelId={labelId} />
    </Popover>
  )
  if (!showsLabel) return picker
  return (
    <div className="flex flex-col gap-1">
      <Label id={labelId} className={cn(labelClassName)}>
        {label}
      </Label>
      {picker}
    </div>
  )
}
