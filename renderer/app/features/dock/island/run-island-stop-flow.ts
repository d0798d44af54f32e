interface IslandStop {
  stopRecording(): Promise<unknown>
  setDismissing(isDismissing: boolean): void
}

/** Stops the recording from the island, which plays its closing animation and takes no clicks meanwhile. The caller handles a failure. */
export async function runIslandStopFlow({ stopRecording, setDismissing }: IslandStop): Promise<void> {
  setDismissing(true)
  try {
    await stopRecording()
  } finally {
    setDismissing(false)
  }
}
