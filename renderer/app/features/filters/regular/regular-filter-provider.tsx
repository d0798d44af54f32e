import { createContext, use, type ReactNode } from 'react'
import type { FieldNode } from '../model/filter-field.ts'
import { useRegularFilterController, type RegularFilterOptions } from './use-regular-filter-controller.ts'

interface DisplaySettings {
  readOnly: boolean
  /** Whether the user may switch a group between AND and OR. */
  allowOperatorChange: boolean
  /** Without it that choice is not offered. */
  onAddToAdvancedFilter?: (fieldId: string) => void
  /** For the labels of dates. */
  timezone?: string
}

export type RegularFilterContextValue = ReturnType<typeof useRegularFilterController> & DisplaySettings & { fields: FieldNode[] }

const RegularFilterContext = createContext<RegularFilterContextValue | undefined>(undefined)

/** Shares one filter among the button, the badges and the toolbar inside it. */
export function RegularFilterProvider(props: RegularFilterOptions & Partial<DisplaySettings> & { children: ReactNode }) {
  const { readOnly = false, allowOperatorChange = true, onAddToAdvancedFilter, timezone, children, ...options } = props
  const controller = useRegularFilterController(options)
  const shared = { ...controller, fields: options.fields, readOnly, allowOperatorChange, onAddToAdvancedFilter, timezone }
  return <RegularFilterContext value={shared}>{children}</RegularFilterContext>
}

export function useRegularFilterContext(): RegularFilterContextValue | undefined {
  return use(RegularFilterContext)
}

/** For a component that is of no use without a filter. */
export function useRegularFilter(componentName: string): RegularFilterContextValue {
  const context = useRegularFilterContext()
  if (!context) throw new Error(`${componentName} must be used within RegularFilterProvider`)
  return context
}
