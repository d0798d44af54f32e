import { Button, cn } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'

interface LoadFailureProps {
  text: string
  action?: 'Retry' | 'Try again'
  retry: () => Promise<unknown> | void
  className?: string
  testId?: string
}

/** Stands in the place of what could not be loaded, so that it is not taken for empty. */
export function LoadFailure({ text, action = 'Retry', retry, className, testId }: LoadFailureProps) {
  return (
    <div role="alert" className={cn('m-auto flex flex-col items-center gap-2 p-6 text-center text-table-cell text-error', className)}>
      {text}
      <Button variant="outline" size="sm" data-testid={testId} onClick={() => detach(Promise.resolve(retry()), 'load again')}>
        {action}
      </Button>
    </div>
  )
}
