interface Surroundings {
  /** Runs before each task. */
  prepare: () => Promise<void>
  onFailure: (error: unknown) => void
  onChange: () => void
}

/** The making of a draft's meeting and recording: one run at a time, and none after a failure unless the run itself allowed it. */
export class DraftProvisioning {
  /** How many retries the user has asked for. When it rises, the page provisions again or joins the run that is under way. */
  attempt = 0
  readonly #surroundings: Surroundings
  #provisioningPromise: Promise<void> | undefined
  #runsInFlight = 0
  #provisioningFailed = false
  #provisioningRetryable = false

  constructor(surroundings: Surroundings) {
    this.#surroundings = surroundings
  }

  get isProvisioningInFlight(): boolean {
    return this.#runsInFlight > 0
  }

  get isBlocked(): boolean {
    return this.#provisioningFailed && this.#provisioningPromise !== undefined
  }

  /** Runs `task`, or joins the run that is under way, has succeeded or has failed for good. */
  begin(task: () => Promise<void>): Promise<void> {
    return (this.#provisioningPromise ??= this.#run(task))
  }

  /** Called by the task before it fails in a way that may be tried again. */
  markRetryable(): void {
    this.#provisioningRetryable = true
    this.#provisioningPromise = undefined
    this.#surroundings.onChange()
  }

  requestRetry(): void {
    if (!this.#provisioningRetryable && !this.isProvisioningInFlight) return
    this.#provisioningRetryable = false
    this.attempt++
    this.#surroundings.onChange()
  }

  async #run(task: () => Promise<void>): Promise<void> {
    this.#provisioningFailed = false
    this.#provisioningRetryable = false
    this.#runsInFlight++
    try {
      await this.#surroundings.prepare()
      await task()
    } catch (error) {
      this.#provisioningFailed = true
      this.#surroundings.onFailure(error)
      throw error
    } finally {
      this.#runsInFlight--
    }
  }
}
