import { interface as service } from '@jellybrick/dbus-next'

/** A value, or what a call takes and answers, each with its type as the bus writes it. */
export interface BusMembers {
  properties?: Record<string, [type: string, read: () => unknown]>
  methods?: Record<string, [takes: string, answers: string, run: (...values: any[]) => unknown]>
}

/** Makes of a table what the bus can export. */
export function busInterface(name: string, { properties = {}, methods = {} }: BusMembers): InstanceType<typeof service.Interface> {
  class Exported extends service.Interface {}
  for (const [key, [, get]] of Object.entries(properties)) Object.defineProperty(Exported.prototype, key, { get })
  for (const [key, [, , value]] of Object.entries(methods)) Object.defineProperty(Exported.prototype, key, { value })
  Exported.configureMembers({
    properties: mapValues(properties, ([signature]) => ({ signature, access: 'read' as const })),
    methods: mapValues(methods, ([inSignature, outSignature]) => ({ inSignature, outSignature }))
  })
  const exported = new Exported(name)
  // The library's constructor hides the class's tables behind empty ones.
  delete exported.$properties
  delete exported.$methods
  delete exported.$signals
  return exported
}

function mapValues<From, To>(record: Record<string, From>, change: (value: From) => To): Record<string, To> {
  return Object.fromEntries(Object.entries(record).map(([key, value]) => [key, change(value)]))
}
