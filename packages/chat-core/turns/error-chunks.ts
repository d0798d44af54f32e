import { translate } from '#packages/i18n/index.ts'
import { isObject, optionalString } from '../model/index.ts'

function parseErrorText(errorText: unknown): Record<string, unknown> | undefined {
  try {
    const parsed: unknown = JSON.parse(optionalString(errorText) ?? '')
    return isObject(parsed) ? parsed : undefined
  } catch {
    return undefined
  }
}

/** The code in an error chunk whose text is JSON. */
export function extractErrorCode(chunk: unknown): string | null {
  const details = isObject(chunk) && parseErrorText(chunk.errorText)?.details
  return isObject(details) ? optionalString(details.error_code) : null
}

/** The text of an error chunk as a person can read it: never raw JSON, and never nothing. */
export function readableErrorText(errorText: unknown): string {
  const parsed = parseErrorText(errorText)
  return (
    optionalString(parsed ? parsed.message : errorText) || translate('pkg-chat:error.generic', 'Something went wrong. Please try again.')
  )
}
