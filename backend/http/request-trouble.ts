import { Hono } from 'hono'
import * as z from 'zod'
import { readBody } from './read-body.ts'

/**
 * By the end of a path, what its requests meet: silence for as long as this order holds, silence for good as if they had got lost,
 * or this answer in place of the true one.
 */
const requestTroubleSchema = z.record(
  z.string(),
  z.union([z.literal(['silence', 'loss']), z.strictObject({ status: z.int().min(200).max(599), body: z.string().optional() })])
)
type RequestTroubleOrder = z.infer<typeof requestTroubleSchema>

/** What a developer or a test has asked to happen to requests of the app. */
export class RequestTrouble {
  /** So many requests have met the trouble. */
  count = 0
  #order: RequestTroubleOrder = {}
  #waiting: (() => void)[] = []

  /** Replaces what was asked for before; without anything all is well again, and those who still wait get a late answer. */
  misbehave(order: RequestTroubleOrder = {}): void {
    this.#order = order
    this.count = 0
    for (const goOn of this.#waiting.splice(0)) goOn()
  }

  /** The answer for a request that is not to get the true one. */
  async befall(path: string): Promise<Response | undefined> {
    for (let trouble = this.#troubleFor(path); trouble; trouble = this.#troubleFor(path)) {
      this.count++
      if (typeof trouble === 'object') return new Response(trouble.body, { status: trouble.status })
      await new Promise<void>((goOn) => trouble === 'silence' && this.#waiting.push(goOn))
    }
    return undefined
  }

  #troubleFor(path: string): RequestTroubleOrder[string] | undefined {
    return Object.entries(this.#order).find(([end]) => path.endsWith(end))?.[1]
  }
}

/** Lets a developer ask for it. */
export function requestTroubleRoute(requestTrouble: RequestTrouble): Hono {
  return new Hono().post('/development/requests', async (context) => {
    requestTrouble.misbehave(await readBody(context, requestTroubleSchema))
    return context.json({})
  })
}
