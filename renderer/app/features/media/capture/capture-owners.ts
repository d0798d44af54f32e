interface CaptureOwner {
  stop(): Promise<unknown>
}

/** The controllers that are starting or holding a capture. */
export const activeRealCaptureOwners = new Set<CaptureOwner>()

/** Ends a running video the normal way. Settles when its last pictures are stored. */
export async function finishVideoCapture(): Promise<void> {
  await Promise.all([...activeRealCaptureOwners].map((owner) => owner.stop()))
}
