/*
 * Joins the field picker to the filter of the surrounding provider. A picked id goes to
 * `handleAddNewFieldGroup`, and the fields, the chosen ids and the disabled state come from the
 * context, so callers can't pass them.
 */
import type { ReactNode } from 'react'
import { Skeleton } from '#packages/ui/index.ts'
import { FilterTriggerButton, type FilterTriggerButtonProps } from '../picking/filter-trigger-button.tsx'
import { useRegularFilter } from './regular-filter-provider.tsx'

interface RegularFilterButtonProps extends Omit<FilterTriggerButtonProps, 'fields' | 'selectedFieldIds' | 'onSelectField' | 'disabled'> {
  /** Stand after the button. */
  additionalMainActions?: ReactNode
  /**
   * Hides the additional actions too.
   */
  isLoading?: boolean
}

/** Adds a field to the filter. */
export function RegularFilterButton({ additionalMainActions, isLoading = false, ...picker }: RegularFilterButtonProps) {
  // Read before the loading check, so even the skeleton throws outside a provider.
  const { fields, selectedFieldIds, readOnly, handleAddNewFieldGroup } = useRegularFilter('RegularFilterButton')
  if (isLoading) return <FilterButtonSkeleton />
  return (
    <>
      <FilterTriggerButton
        {...picker}
        fields={fields}
        selectedFieldIds={selectedFieldIds}
        onSelectField={(fieldId) => handleAddNewFieldGroup({ fieldId })}
        disabled={readOnly}
      />
      {additionalMainActions}
    </>
  )
}

export function FilterButtonSkeleton() {
  return <Skeleton data-testid="filter-button-skeleton" className="h-8 w-24" />
}
