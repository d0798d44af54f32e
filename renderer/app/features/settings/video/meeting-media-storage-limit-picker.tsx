/*
 * Lets the user pick a video storage limit from a menu of presets or type one into a number field.
 * A preset is saved as soon as it is chosen, whereas 'Custom' only reveals the field, whose draft
 * is saved on Enter or when it loses focus. The draft and the choice of mode both follow limitGb,
 * the limit the caller holds, and nothing reaches onSave from the field without passing the range
 * check.
 */
import { useRef, useState, type KeyboardEvent } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Input, Select, SelectContent, SelectItem, SelectTrigger, SelectValue, useFollowingState } from '#packages/ui/index.ts'
import {
  isMeetingMediaStorageLimitGb,
  isMeetingMediaStorageLimitPreset,
  MAX_MEETING_MEDIA_STORAGE_LIMIT_GB as max,
  MEETING_MEDIA_STORAGE_LIMIT_OPTIONS_GB,
  MIN_MEETING_MEDIA_STORAGE_LIMIT_GB as min
} from '../../media/storage/storage-limit.ts'
import { FailureLine } from '../failure-line.tsx'

const CUSTOM_LIMIT = 'custom'
/**
 * Built once when the module loads, not on each render, with the limits from storage-limit.ts
 * filled in.
 */
const INVALID = translate('desktop:meetingMediaStorage.customInvalid', 'Enter a whole number from {{min}} to {{max}} GB.', { min, max })

/** One of the usual limits, or any other in a field. */
export function MeetingMediaStorageLimitPicker({ limitGb, onSave }: { limitGb: number; onSave: (limitGb: number) => void }) {
  // Once in custom mode, a new limit doesn't end it, even if the number typed happens to be a
  // preset: the field would otherwise vanish right after the user saved it. Only choosing a preset
  // in the menu leaves custom mode.
  const [isCustom, setIsCustom] = useFollowingState(limitGb, (limit, was?: boolean) => was || !isMeetingMediaStorageLimitPreset(limit))
  const [draft, setDraft] = useFollowingState(limitGb, (limit) => String(limit))
  const [isInvalid, setIsInvalid] = useState(false)
  const field = useRef<HTMLInputElement>(null)
  // Carries the choice from choose over to focusField, which runs when the menu closes. It is a
  // ref since nothing on screen depends on it.
  const isCustomJustChosen = useRef(false)

  function edit(text: string): void {
    setDraft(text)
    setIsInvalid(false)
  }

  // Either choice throws away an unsaved draft and its error by going back to the current limit.
  // Choosing 'Custom' therefore starts from the limit in force and saves nothing yet.
  function choose(value: string): void {
    isCustomJustChosen.current = value === CUSTOM_LIMIT
    setIsCustom(value === CUSTOM_LIMIT)
    edit(String(limitGb))
    if (value !== CUSTOM_LIMIT) onSave(Number(value))
  }

  // By default the closing menu gives focus back to its trigger. preventDefault stops that so the
  // field can take it, with its text selected for overtyping. The flag is cleared first, so
  // closing the menu later without choosing 'Custom' behaves as usual.
  function focusField(event: Event): void {
    if (!isCustomJustChosen.current) return
    isCustomJustChosen.current = false
    event.preventDefault()
    field.current?.focus()
    field.current?.select()
  }

  // Runs on Enter and on blur. Leaving the field with the number unchanged saves nothing, and an
  // invalid entry stays in the field beside the error until it is edited.
  function commit(): void {
    const typed = Number(draft)
    const isValid = isMeetingMediaStorageLimitGb(typed)
    setIsInvalid(!isValid)
    if (isValid && typed !== limitGb) onSave(typed)
  }

  // Escape puts the current limit back and clears the error. The blur that follows later then
  // finds no difference to save.
  function onKeyDown({ key }: KeyboardEvent): void {
    if (key === 'Enter') commit()
    if (key === 'Escape') edit(String(limitGb))
  }

  return (
    <div className="flex flex-col items-end">
      <div className="flex gap-2">
        {isCustom && (
          <div className="w-26">
            <Input
              ref={field}
              type="number"
              min={min}
              max={max}
              step={1}
              aria-label={translate('desktop:meetingMediaStorage.customLabel', 'Custom video storage limit in GB')}
              aria-invalid={isInvalid}
              suffix={<span className="text-table-cell text-secondary">GB</span>}
              className="pl-3"
              value={draft}
              onChange={({ target }) => edit(target.value)}
              onBlur={commit}
              onKeyDown={onKeyDown}
            />
          </div>
        )}
        <Select value={isCustom ? CUSTOM_LIMIT : String(limitGb)} onValueChange={choose}>
          <SelectTrigger aria-label={translate('desktop:meetingMediaStorage.limitLabel', 'Video storage limit')} className="w-26">
            <SelectValue />
          </SelectTrigger>
          <SelectContent align="end" onCloseAutoFocus={focusField}>
            {MEETING_MEDIA_STORAGE_LIMIT_OPTIONS_GB.map((preset) => (
              <SelectItem key={preset} value={String(preset)}>
                {`${preset} GB`}
              </SelectItem>
            ))}
            <SelectItem value={CUSTOM_LIMIT}>{translate('desktop:meetingMediaStorage.custom', 'Custom')}</SelectItem>
          </SelectContent>
        </Select>
      </div>
      <FailureLine text={isInvalid ? INVALID : undefined} />
    </div>
  )
}
