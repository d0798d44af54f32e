import { translate } from '#packages/i18n/index.ts'
import { Component, type ErrorInfo, type ReactNode } from 'react'
import { useErrorReporting, type ErrorReporter } from './error-reporting.ts'

interface ErrorBoundaryProps {
  /** The name of the guarded part, for the report. */
  component: string
  errorContext?: Record<string, unknown>
  onError?: (error: unknown, errorInfo: ErrorInfo) => void
  children?: ReactNode
}

/** Keeps a failure while rendering inside: a short notice takes the place of the children, and the page around them lives on. */
export function ErrorBoundary(props: ErrorBoundaryProps) {
  return <Boundary {...props} reporter={useErrorReporting()} />
}

class Boundary extends Component<ErrorBoundaryProps & { reporter: ErrorReporter | undefined }, { hasFailed: boolean }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError() {
    return { hasFailed: true }
  }

  override componentDidCatch(error: unknown, errorInfo: ErrorInfo) {
    const { component, errorContext, onError, reporter } = this.props
    onError?.(error, errorInfo)
    reporter?.reportError(error, errorInfo, { component, ...errorContext })
  }

  override render() {
    if (!this.state.hasFailed) return this.props.children
    return <p className="text-table-cell text-secondary">{translate('pkg-ui:errorBoundary.message', 'This part could not be shown.')}</p>
  }
}
