import type { Operation } from '#packages/openapi-client/operations/index.ts'

/** "meetings/{meeting_id}/_list" → "MeetingsMeetingIdList" */
type Words<Path extends string> = Path extends `${infer Head}/${infer Tail}`
  ? `${Words<Head>}${Words<Tail>}`
  : Path extends `{${infer Parameter}}`
    ? Words<Parameter>
    : Path extends `${infer Head}_${infer Tail}`
      ? `${Words<Head>}${Words<Tail>}`
      : Capitalize<Path>

/** An operation's full name, as the backend's own description has it: it says which version is called, and how. */
export type MethodName<Name extends string, O extends Operation> = `${Name}${Words<O['path']>}${Capitalize<Lowercase<O['verb']>>}`

export function methodName(name: string, { path, verb }: Operation): string {
  return [name, ...path.split(/[/_{}]+/), verb.toLowerCase()].map((word, index) => (index ? capitalize(word) : word)).join('')
}

export function capitalize(word: string): string {
  return word.charAt(0).toUpperCase() + word.slice(1)
}
