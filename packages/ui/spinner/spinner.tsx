import { translate } from '#packages/i18n/index.ts'
import { LoaderCircle, type LucideProps } from 'lucide-react'
import { cn } from '../cn.ts'

/** Says that something is loading, to the eye and to a screen reader. */
export function Spinner({ className, ...props }: LucideProps) {
  return (
    <LoaderCircle
      role="status"
      aria-label={translate('pkg-ui:spinner.loading', 'Loading')}
      className={cn('size-4 animate-spin', className)}
      {...props}
    />
  )
}
