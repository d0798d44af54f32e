import { setTimeout as wait } from 'node:timers/promises'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import * as z from 'zod'
import { Problem } from '../http/problem.ts'

const step = z.enum(['create', 'read', 'presign', 'part', 'complete'])
/** Without a number it befalls whichever part comes next. */
const part = z.int().min(1).optional()

const troubleSchema = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('fail'), at: step, part, status: z.int().min(400).max(599).optional() }),
  /** The request never gets an answer. */
  z.strictObject({ kind: z.literal('stall'), at: step, part }),
  /** The address that is handed out has expired already. */
  z.strictObject({ kind: z.literal('expire'), at: z.literal('presign'), part })
])

export const uploadMisbehaviourSchema = z.strictObject({
  /** Each befalls one request, the next that it fits. */
  next: z.array(troubleSchema).optional(),
  /** Every part takes this much longer. */
  partDelayMs: z.int().min(0).optional(),
  /** The organisation may not upload. */
  disabled: z.boolean().optional()
})

type Misbehaviour = z.infer<typeof uploadMisbehaviourSchema>
type Step = z.infer<typeof step>

/** The trouble that tests and developers make for uploads. */
export class UploadTrouble {
  /** The numbers of the parts that were sent since the last `misbehave`, whatever became of them. */
  sentParts: number[] = []
  #misbehaviour: Misbehaviour = {}

  /** Replaces what was asked for before; without anything all is well again. */
  misbehave(misbehaviour: Misbehaviour = {}): void {
    this.#misbehaviour = structuredClone(misbehaviour)
    this.sentParts = []
  }

  get isDisabled(): boolean {
    return this.#misbehaviour.disabled === true
  }

  /** Fails or stalls a request that is to meet trouble. An expiry is left to the caller. */
  async befall(at: Step, partNumber?: number): Promise<'expire' | undefined> {
    const { next = [], partDelayMs } = this.#misbehaviour
    const index = next.findIndex((trouble) => trouble.at === at && (trouble.part ?? partNumber) === partNumber)
    const [trouble] = index < 0 ? [] : next.splice(index, 1)
    if (at === 'part' && partNumber) this.sentParts.push(partNumber)
    if (at === 'part' && partDelayMs) await wait(partDelayMs)
    if (trouble?.kind === 'fail') throw new Problem((trouble.status ?? 503) as ContentfulStatusCode, 'A test asked for this failure')
    return trouble?.kind === 'stall' ? await new Promise<never>(() => {}) : trouble?.kind
  }
}
