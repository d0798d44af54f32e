import { reportEvent } from '#packages/openapi-client/index.ts'

/** What an event may not know, such as the meeting of a recording that has none. */
export type IfKnown<Value> = Value | null | undefined

/** The function that reports one analytics event. Properties without a value are left out of it. */
export function eventReporter<Properties extends object | void = void>(object: string, action: string): (properties: Properties) => void {
  return (properties) => {
    const known = Object.entries(properties ?? {}).filter(([, value]) => value !== null && value !== undefined)
    reportEvent(object, action, Object.fromEntries(known))
  }
}
