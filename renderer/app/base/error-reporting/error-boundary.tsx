import { Component, type ErrorInfo, type ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { cn } from '#packages/ui/index.ts'
import { reportError } from './error-reporting.ts'

interface ErrorBoundaryProps {
  /** The name of the guarded part, for the report. */
  component: string
  /** A part that failed is tried again when this changes, such as the location's path. */
  resetKey?: string | undefined
  /** Where the notice doesn't have the place to itself. */
  noticeClassName?: string
  /** Shown in place of the notice. */
  fallback?: ReactNode
  children: ReactNode
}

interface BoundaryState {
  hasError: boolean
  resetKey?: string | undefined
}

/** Puts a notice in the place of what cannot be drawn, and reports the failure. What stands around it lives on. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, BoundaryState> {
  override state: BoundaryState = { hasError: false }

  static getDerivedStateFromError(): Partial<BoundaryState> {
    return { hasError: true }
  }

  static getDerivedStateFromProps({ resetKey }: ErrorBoundaryProps, state: BoundaryState): BoundaryState | null {
    return resetKey === state.resetKey ? null : { hasError: false, resetKey }
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    reportError(error, {
      tags: { component: this.props.component },
      contexts: { react: { component_stack: componentStack } }
    })
  }

  override render() {
    if (!this.state.hasError) return this.props.children
    if (this.props.fallback) return this.props.fallback
    return (
      <div role="alert" className={cn('grid size-full min-h-40 place-content-center gap-1 p-6 text-center', this.props.noticeClassName)}>
        <p className="text-small font-medium">{translate('desktop:errorBoundary.title', 'Something went wrong.')}</p>
        <p className="text-table-cell text-secondary">
          {translate('desktop:errorBoundary.description', 'The error has been reported. Try restarting the app.')}
        </p>
      </div>
    )
  }
}
