/** The making of a draft's meeting and recording: one run at a time, and none after a failure unless the run itself allowed it. */
export class DraftProvisioning {
  /** How many retries the user has asked for. */
  attempt = 0
  #held: Promise<void> | undefined
  #runsInFlight = 0
  #hasFailed = false
  #isRetryable = false

  get isInFlight(): boolean {
    return this.#runsInFlight > 0
  }

  get isBlocked(): boolean {
    return this.#hasFailed && this.#held !== undefined
  }

  /** Joins the run that is held, whether it is under way or over; without one, starts `task`. */
  begin(task: () => Promise<void>, onFailure: (error: unknown) => void): Promise<void> {
    return (this.#held ??= this.#run(task, onFailure))
  }

  markRetryable(): void {
    this.#isRetryable = true
    this.#held = undefined
  }

  requestRetry(): void {
    if (!this.#isRetryable) return
    this.#isRetryable = false
    this.attempt++
  }

  async #run(task: () => Promise<void>, onFailure: (error: unknown) => void): Promise<void> {
    this.#hasFailed = false
    this.#isRetryable = false
    this.#runsInFlight++
    try {
      await task()
    } catch (error) {
      this.#hasFailed = true
      onFailure(error)
      throw error
    } finally {
      this.#runsInFlight--
    }
  }
}
