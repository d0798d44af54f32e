import { createContext, useContext } from 'react'

export interface StepperContextValue {
  /** "minimized" is a row of dots whose labels show on hover. */
  variant: 'default' | 'minimized'
  wrapLabels: boolean
  animateCurrent: boolean
}

export const StepperContext = createContext<StepperContextValue | undefined>(undefined)

/** How the stepper around a step looks, if there is one. */
export function useStepperContext(): StepperContextValue | undefined {
  return useContext(StepperContext)
}
