import { CircleAlert, Info } from 'lucide-react'
import { Alert, AlertDescription, cn } from '#packages/ui/index.ts'
import type { ApprovalAlert } from './approval-alerts.ts'

/** The notices about a proposed change; `compact` fits them beside a field's value, or under a long one. */
export function ToolApprovalAlerts({ alerts, compact = false }: { alerts: ApprovalAlert[]; compact?: boolean }) {
  return alerts.map(({ severity, content }, place) => (
    <Alert key={place} variant={severity === 'WARNING' ? 'warning' : 'info'} className={cn('px-3 py-2', compact && 'w-auto px-2 py-0.5')}>
      {severity === 'WARNING' ? <CircleAlert aria-hidden /> : <Info aria-hidden />}
      <AlertDescription className={cn(compact && 'text-chip')}>{content}</AlertDescription>
    </Alert>
  ))
}
