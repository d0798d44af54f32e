import type { ComponentProps } from 'react'
import { joinClassNames } from '../join-class-names.ts'

/** A component that is only a `div` with a class of the editor's style sheet. */
export function styledDiv(displayName: string, ownClass: string, ownProps: ComponentProps<'div'> = {}) {
  const Part = ({ className, ...props }: ComponentProps<'div'>) => (
    <div className={joinClassNames(ownClass, className)} {...ownProps} {...props} />
  )
  return Object.assign(Part, { displayName })
}

export type Orientation = 'horizontal' | 'vertical'
