/*
 * Lets the user pick a contact or a list in a popover and adds it through the shared policy
 * editor. Opening measures the room around the button and fixes the side; choosing an entry saves
 * it and then closes the popover. While the editor is changing something, the popover can be
 * neither opened nor closed by the user.
 */
import { Plus } from 'lucide-react'
import { useRef, useState } from 'react'
import { Button, cn, Popover, PopoverContent, PopoverTrigger, SegmentedControl } from '#packages/ui/index.ts'
import type { SyncExclusion } from '#shared/texts/sync-policy.ts'
import { ContactListSearchSelect } from '../../../base/records/contact-list-search-select.tsx'
import { CRMEntitySearchSelect } from '../../../base/records/crm-entity-search-select.tsx'
import { NO_DRAG } from '../../../base/top-bar/window-drag.ts'
import { subjectIds, type SubjectType } from '../../texts/policy/exclusions.ts'
import type { PolicyEditor } from './use-policy-editor.ts'

const LABEL = 'Exclude a contact or list'
const MIN_USABLE_PICKER_HEIGHT = 280
/**
 * Used both to measure the room around the button and as the popover's own padding. The two must
 * agree, or the side would be chosen for a height that the popover doesn't get.
 */
const POPOVER_COLLISION_PADDING = { top: 56, bottom: 12, left: 12, right: 12 }
const SEGMENTS: { value: SubjectType; label: string }[] = [
  { value: 'contact', label: 'Contact' },
  { value: 'contact_list', label: 'List' }
]

/** Finds a contact or a list that is not excluded yet, and excludes it. */
export function ExclusionPicker({ exclusions, editor }: { exclusions: SyncExclusion[]; editor: PolicyEditor }) {
  const trigger = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  // Chosen on opening: a side that followed the results would make the picker jump while the user types.
  const [side, setSide] = useState<'top' | 'bottom'>('bottom')
  // Outlives closing, so the picker opens again on the kind that was used last.
  const [subjectType, setSubjectType] = useState<SubjectType>('contact')

  function changeOpen(open: boolean): void {
    // The disabled button already prevents opening; this also keeps Escape or a click outside from
    // closing the picker during a change.
    if (editor.isChanging) return
    if (open && trigger.current) {
      const { top, bottom } = trigger.current.getBoundingClientRect()
      // In a window 700 high, a button from 468 to 500 has 700 − 500 − 12 = 188 below it and 468 −
      // 56 = 412 above it, so the picker opens upwards.
      const spaceBelow = window.innerHeight - bottom - POPOVER_COLLISION_PADDING.bottom
      setSide(choosePickerSide({ spaceBelow, spaceAbove: top - POPOVER_COLLISION_PADDING.top }))
    }
    setIsOpen(open)
  }

  const picking = {
    excludeIds: subjectIds(exclusions, subjectType),
    // Closes as soon as the editor's promise resolves, without looking at the outcome; the section
    // around the picker shows a failed change.
    onSelect: (id: string) => void editor.addExclusion(subjectType, id).then(() => setIsOpen(false))
  }

  return (
    <Popover modal open={isOpen} onOpenChange={changeOpen}>
      <PopoverTrigger asChild>
        <Button ref={trigger} variant="outline" disabled={editor.isChanging}>
          <Plus aria-hidden />
          {LABEL}
        </Button>
      </PopoverTrigger>
      <PopoverContent
        aria-label={LABEL}
        align="start"
        side={side}
        sideOffset={5}
        avoidCollisions={false}
        collisionPadding={POPOVER_COLLISION_PADDING}
        className={cn('flex max-h-(--radix-popover-content-available-height) w-80 flex-col overflow-y-auto p-0', NO_DRAG)}
      >
        <SegmentedControl
          aria-label="Kind of exclusion"
          size="sm"
          segments={SEGMENTS}
          value={subjectType}
          onChange={(value) => setSubjectType(value as SubjectType)}
          className="mx-2 mt-2 shrink-0"
        />
        {subjectType === 'contact' ? (
          <CRMEntitySearchSelect inline entityType="contact" {...picking} />
        ) : (
          <ContactListSearchSelect {...picking} />
        )}
      </PopoverContent>
    </Popover>
  )
}

/**
 * Below is preferred: 300 below wins even against 500 above, and 200 below still wins against 150
 * above, since going up would only make it smaller.
 */
function choosePickerSide({ spaceBelow, spaceAbove }: { spaceBelow: number; spaceAbove: number }): 'top' | 'bottom' {
  return spaceBelow < MIN_USABLE_PICKER_HEIGHT && spaceAbove > spaceBelow ? 'top' : 'bottom'
}
