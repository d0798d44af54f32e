/** The making of a draft's meeting and recording: one run at a time, and none after a failure unless the run itself allowed it. */
export class DraftProvisioning {
  /** How many retries the user has asked for. */
  attempt = 0
  #provisioningPromise: Promise<void> | undefined
  #runsInFlight = 0
  #provisioningFailed = false
  #provisioningRetryable = false

  get isProvisioningInFlight(): boolean {
    return this.#runsInFlight > 0
  }

  get isBlocked(): boolean {
    return this.#provisioningFailed && this.#provisioningPromise !== undefined
  }

  /** Joins the run that is held, whether it is under way or over; without one, starts `task`. */
  begin(task: () => Promise<void>, onFailure: (error: unknown) => void): Promise<void> {
    return (this.#provisioningPromise ??= this.#run(task, onFailure))
  }

  markRetryable(): void {
    this.#provisioningRetryable = true
    this.#provisioningPromise = undefined
  }

  requestRetry(): void {
    if (!this.#provisioningRetryable) return
    this.#provisioningRetryable = false
    this.attempt++
  }

  async #run(task: () => Promise<void>, onFailure: (error: unknown) => void): Promise<void> {
    this.#provisioningFailed = false
    this.#provisioningRetryable = false
    this.#runsInFlight++
    try {
      await task()
    } catch (error) {
      this.#provisioningFailed = true
      onFailure(error)
      throw error
    } finally {
      this.#runsInFlight--
    }
  }
}
