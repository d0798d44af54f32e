/*
 * Builds the main window's tree and joins the kit's failure reports to the app's own
 * `reportError`. The router and the toaster are siblings under one query client, so a change of
 * route does not unmount the toasts.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import { queryClient } from '#packages/openapi-client/index.ts'
import { ErrorReportingContext, Toaster, TooltipProvider, type ErrorReporter } from '#packages/ui/index.ts'
import { ErrorBoundary } from '../../base/error-reporting/error-boundary.tsx'
import { reportError } from '../../base/error-reporting/error-reporting.ts'
import { AppWithRouter } from './app-with-router.tsx'
import './toasts.css'
import { useAutoHideScrollbars } from './use-auto-hide-scrollbars.ts'

/** The kit contains failures of its own parts and tells of them here. */
const kitReporter: ErrorReporter = {
  // The component goes along as a tag, made a string for it, and the whole context is kept beside
  // the React stack under `kit`.
  reportError: (error, { componentStack }, context) =>
    reportError(error, {
      tags: { component: String(context.component) },
      contexts: { react: { component_stack: componentStack }, kit: context }
    })
}

/** Everything that the main window shows. */
export function App() {
  // Called in `App` itself, so an error thrown here is outside the boundary that `App` renders.
  useAutoHideScrollbars()
  return (
    <div className="h-screen">
      <ErrorBoundary component="app">
        <ErrorReportingContext value={kitReporter}>
          <QueryClientProvider client={queryClient}>
            <TooltipProvider delayDuration={300} disableFocusOpen>
              <AppWithRouter />
              <Toaster className="toasts" />
            </TooltipProvider>
          </QueryClientProvider>
        </ErrorReportingContext>
      </ErrorBoundary>
    </div>
  )
}
