/*
 * Joins the backend's route groups into one Hono app, all of them built from the same `parts`. A
 * request first passes the host check, then goes to the routes at the root or, under
 * `/api/desktop-bff`, to an inner app with its own chain of logging, delay, staged trouble and
 * sign-in. On the way out the answer waits until the records are saved. Hono runs middleware and
 * routes in the order they are registered, so the order of the calls below is part of the
 * behaviour.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { Hono, type Context } from 'hono'
import { html } from 'hono/html'
import type { BackendParts } from './backend-parts.ts'
import { chatRoomRoutes } from './chat/chat-routes.ts'
import { outputFileRoute } from './chat/output-files.ts'
import { misbehaviourRoute } from './gateway/misbehaviour-route.ts'
import { answerFailure, notFound, Problem } from './http/problem.ts'
import { requestTroubleRoute } from './http/request-trouble.ts'
import { webPage } from './http/web-page.ts'
import { insightRoomTroubleRoute, insightRoutes } from './insights/insight-routes.ts'
import { quickIntelRoutes } from './meetings/quick-intel-routes.ts'
import { noteRoomTroubleRoute } from './notes/note-room-trouble-route.ts'
import { operationRoutes } from './operations/operation-routes.ts'
import { preferenceRoutes } from './people/preference-routes.ts'
import { sessionRoutes } from './people/session-routes.ts'
import { recordingRoutes, storageRoutes } from './recordings/recording-routes.ts'
import { signInRoutes } from './sign-in/sign-in-page.ts'
import type { SignedInEnvironment } from './sign-in/signed-in-environment.ts'
import { signedIn, transcriptionSession } from './sign-in/signed-in.ts'
import { sinkRoutes } from './sinks/sink-routes.ts'
import { textsRoutes } from './texts/texts-routes.ts'
import { webAppRoutes } from './web-app/web-app-routes.ts'

/**
 * Compared with `URL.hostname`, which leaves out the port and keeps the brackets of an IPv6
 * address, hence `[::1]`.
 */
const LOCAL_NAMES = new Set(['localhost', '127.0.0.1', '[::1]'])

/** Everything that the backend answers over HTTP. */
export function createApp(parts: BackendParts): Hono {
  // `/transcription-session` stands before `signedIn`, so that middleware does not run for it. A
  // route added below the `signedIn` line is behind the sign-in.
  const desktop = new Hono<SignedInEnvironment>()
    .use(async ({ req }, next) => {
      parts.received.add('requests', [req.path])
      if (parts.latency.ms > 0) await wait(parts.latency.ms)
      // An answer from `befall` ends the request here: `next` is not called, so neither the
      // sign-in nor a route sees it.
      return (await parts.requestTrouble.befall(req.path)) ?? (await next())
    })
    .post('/transcription-session', transcriptionSession(parts))
    .use(signedIn(parts))
    .route('/', sessionRoutes(parts))
    .route('/', preferenceRoutes(parts))
    .route('/', quickIntelRoutes(parts))
    .route('/', outputFileRoute(parts))
    .route('/', insightRoutes(parts))
    .route('/', textsRoutes(parts))
    .route('/', recordingRoutes(parts))
    .route('/', operationRoutes(parts))

  return new Hono()
    .onError(answerFailure)
    .notFound(answerUnknownAddress)
    .use(async ({ req }, next) => {
      // A foreign web page could give this machine another name, and would then be taken for the backend's own.
      if (!LOCAL_NAMES.has(new URL(req.url).hostname)) throw new Problem(403, 'The development backend serves this machine only')
      // Hono turns an error thrown by a route into an answer before `next` resolves, so the wait
      // below also follows failed requests.
      await next()
      // An answer promises that what it speaks of is kept.
      await parts.records.saved()
    })
    .route('/', signInRoutes(parts))
    .route('/', webAppRoutes(parts))
    .route('/', sinkRoutes(parts))
    .route('/', storageRoutes(parts))
    .route('/', requestTroubleRoute(parts.requestTrouble))
    .route('/', misbehaviourRoute(parts))
    .route('/', noteRoomTroubleRoute(parts))
    .route('/', insightRoomTroubleRoute(parts))
    .route('/', chatRoomRoutes(parts))
    .route('/api/desktop-bff', desktop)
}

/** The other pages of the web app this backend can only name. */
function answerUnknownAddress(context: Context): Response | Promise<Response> {
  const { method, path } = context.req
  if (!context.req.header('accept')?.includes('text/html')) return answerFailure(notFound(`There is no ${method} ${path}`), context)
  const content = html`<p>The web app would show <strong>${path}</strong> here. The development backend has no such page.</p>`
  return context.html(webPage('Kiroa', content), 404)
}
