import type { Backend } from '../../backend/start-backend.ts'

/** Points the app at a backend. */
export function addressesOf({ origin }: Pick<Backend, 'origin'>): NodeJS.ProcessEnv {
  return { KIROA_WEBAPP_URL: origin, KIROA_REALTIME_HOST: new URL(origin).host }
}

/** Points the app at a backend, and its log, monitoring and error reports at that backend's sinks. */
export function environmentOf(backend: Backend): NodeJS.ProcessEnv {
  const { origin } = backend
  return {
    ...addressesOf(backend),
    KIROA_ERROR_REPORTING_ADDRESS: `${origin.replace('//', '//key@')}/1`,
    KIROA_LOG_INTAKE_TOKEN: 'token',
    KIROA_LOG_INTAKE_SITE: origin,
    KIROA_MONITORING_TOKEN: 'token',
    KIROA_MONITORING_APPLICATION_ID: 'page',
    KIROA_MONITORING_SITE: origin
  }
}
