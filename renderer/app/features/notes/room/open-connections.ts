/** Every connection to a notes room that has not been destroyed. */
export const openConnections = new Set<{ handOver(): Promise<boolean> }>()

/** Waits a few seconds for the backend to take every edit of the open notes; false when some of them cannot be handed over now. */
export async function handOverUnsentEdits(): Promise<boolean> {
  const areHandedOver = await Promise.all([...openConnections].map((connection) => connection.handOver()))
  return areHandedOver.every(Boolean)
}
