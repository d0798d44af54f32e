/** Properties of every analytics event that don't change while the page runs. */
export function getAnalyticsStaticContext() {
  return { client_type: 'desktop' }
}

/** Properties of every event that the page reports. */
export function getAnalyticsContext(sessionId: string) {
  return { ...getAnalyticsStaticContext(), session_id: sessionId }
}
