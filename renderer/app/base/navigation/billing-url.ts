import { WEBAPP_URL } from '#packages/openapi-client/index.ts'

/** The web app's page on which the organisation's plan is changed. */
export function getBillingUrl(): string {
  return `${WEBAPP_URL}/settings/billing`
}
