/*
 * Stacks field rows, with a separator before each row but the first if asked. Its density sets
 * only the gap; rows take their own.
 */
import { Children, Fragment, isValidElement, type ComponentProps } from 'react'
import { cn } from '../cn.ts'
import { Separator } from '../separator/separator.tsx'

export interface FieldListProps extends ComponentProps<'div'> {
  showDividers?: boolean
  density?: 'default' | 'compact'
}

/** A column of labelled values. */
export function FieldList({ showDividers = false, density = 'default', className, children, ...props }: FieldListProps) {
  // toArray drops null and false, so a row left out by a condition leaves no stray separator. A
  // fragment counts as one row.
  return (
    <div className={cn('flex flex-col', density === 'default' && 'gap-1', className)} {...props}>
      {showDividers
        ? Children.toArray(children).map((row, index) => (
            <Fragment key={isValidElement(row) ? row.key : index}>
              {index > 0 && <Separator />}
              {row}
            </Fragment>
          ))
        : children}
    </div>
  )
}
