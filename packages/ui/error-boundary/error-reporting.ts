import { createContext, useContext, type ErrorInfo } from 'react'

/** Takes the failures that the kit has contained. */
export interface ErrorReporter {
  reportError(error: unknown, errorInfo: ErrorInfo, context: Record<string, unknown>): void
}

/** A page that wants to hear of contained failures puts its reporter here. */
export const ErrorReportingContext = createContext<ErrorReporter | undefined>(undefined)

/** The reporter in force, if there is one. */
export function useErrorReporting(): ErrorReporter | undefined {
  return useContext(ErrorReportingContext)
}
