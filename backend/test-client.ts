/*
 * Signs a person in directly on the backend object, then sends real HTTP requests with that
 * session's headers. call turns a typed operation into a verb and an address and hands them to
 * send, which tests can also use directly for requests that the types don't cover. An error status
 * is returned and not thrown.
 */
import {
  operations,
  type Answer,
  type Operation,
  type PathValues,
  type RequestBody,
  type ServiceName,
  type Services
} from '#packages/openapi-client/operations/index.ts'
import type { Backend } from './start-backend.ts'
import { stableId } from './team/stable-id.ts'

type Name<Service extends ServiceName> = keyof Services[Service]
/**
 * The check against Operation lets the compiler accept the looked-up type where Answer and
 * RequestBody are applied to it.
 */
type Chosen<Service extends ServiceName, Op extends Name<Service>> = Services[Service][Op] extends Operation ? Services[Service][Op] : never

/**
 * The error fields are optional on every reply, so a test can read them without a cast.
 */
interface Reply<Body> {
  status: number
  body: Body & { detail?: string; body?: { error_response_type: string } }
}

/** Asks a backend over HTTP as the app of one person does. */
export class TestClient {
  readonly userId: string
  readonly #origin: string
  readonly #headers: Record<string, string>

  /** People are named by their first name in lower case. */
  constructor({ origin, signIns }: Backend, name = 'mara') {
    this.userId = stableId(name)
    this.#origin = origin
    const session = signIns.signIn(this.userId)
    this.#headers = {
      authorization: `Bearer ${session?.token}`,
      'x-client-type': 'desktop',
      'x-kiroa-user-id': this.userId,
      'x-kiroa-org-id': session?.organization_id ?? ''
    }
  }

  async call<Service extends ServiceName, Op extends Name<Service>>(
    service: Service,
    name: Op,
    { path = {}, body }: { path?: Partial<PathValues<Chosen<Service, Op>>>; body?: RequestBody<Chosen<Service, Op>> } = {}
  ): Promise<Reply<Answer<Chosen<Service, Op>>>> {
    const operation = operations[service][name] as Operation
    // Values are encoded, so 'a/b' fills one path segment as 'a%2Fb'. A value left out becomes the
    // text 'undefined'.
    const address = operation.path.replaceAll(/\{(\w+)\}/g, (_, key: string) =>
      encodeURIComponent(String((path as Record<string, unknown>)[key]))
    )
    return await this.send(operation.verb, address, body)
  }

  async send<Body>(method: string, path: string, body?: unknown): Promise<Reply<Body>> {
    // These headers replace the whole set in the fetch below, so they have to repeat the session's
    // own.
    const content =
      body === undefined ? {} : { body: JSON.stringify(body), headers: { ...this.#headers, 'content-type': 'application/json' } }
    const response = await fetch(`${this.#origin}/api/desktop-bff${path}`, { method, headers: this.#headers, ...content })
    // A 204 has no content, and parsing it as JSON would throw.
    return { status: response.status, body: (response.status === 204 ? {} : await response.json()) as Reply<Body>['body'] }
  }
}
