/*
 * Decides when to ask for Accessibility access and keeps the two places that show the question in
 * step, the nub and the main window. Flags in memory limit it within a recording, and a stored
 * history of dismissals limits it across recordings. `beginRecording` has to run at each start, or
 * the flags of the last recording would go on silencing the question.
 */
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import type { MeetingApp } from '#shared/speakers/speaker-identification.ts'
import { sendToPage } from '../../core/channels/send-to-page.ts'
import { getMainWindow } from '../../core/main-window/current-main-window.ts'
import { getSpeakerNamesPromptHistory, setSpeakerNamesPromptHistory } from '../../core/preferences/speaker-names-records.ts'
import { recordingNubService } from '../../windows/nub/recording-nub-service.ts'

const SPEAKER_NAMES_PROMPT_COOLDOWN_MS = 24 * 60 * 60_000
const SPEAKER_NAMES_PROMPT_MAX_DISMISSALS = 3

/** The question for Accessibility access, put in the main window and beside the nub: at most once in a recording, and soon never. */
export class AccessibilityPrompt {
  #promptShownThisRecording = false
  #promptDismissedThisRecording = false
  #promptVisible = false

  beginRecording(): void {
    // Leaves #promptVisible alone, since a question still on screen must remain something that
    // `hide` can take away.
    this.#promptShownThisRecording = this.#promptDismissedThisRecording = false
  }

  /** For an app that could be read if access were granted. */
  maybePromptForAccessibility(app: MeetingApp): void {
    if (this.#promptShownThisRecording || this.#promptDismissedThisRecording || !shouldShowSpeakerNamesPrompt()) return
    this.#promptShownThisRecording = this.#promptVisible = true
    recordingNubService.setSpeakerNamesPrompt(true)
    sendToPage(getMainWindow(), IPC_CHANNELS.SPEAKER_ID_ACCESSIBILITY_PROMPT, { app })
  }

  dismiss(): void {
    this.#promptDismissedThisRecording = true
    // Every dismissal restarts the cooldown and brings the lasting limit one nearer.
    setSpeakerNamesPromptHistory({ lastDismissedAt: Date.now(), dismissCount: getSpeakerNamesPromptHistory().dismissCount + 1 })
    this.hide()
  }

  hide(): void {
    // Callers may hide at any time; without a visible question neither place is told anything.
    if (!this.#promptVisible) return
    this.#promptVisible = false
    recordingNubService.setSpeakerNamesPrompt(false)
    sendToPage(getMainWindow(), IPC_CHANNELS.SPEAKER_ID_ACCESSIBILITY_PROMPT_HIDE)
  }
}

function shouldShowSpeakerNamesPrompt(): boolean {
  // Without an earlier dismissal the time since then is Infinity, so the cooldown has passed.
  const { dismissCount, lastDismissedAt = -Infinity } = getSpeakerNamesPromptHistory()
  return dismissCount < SPEAKER_NAMES_PROMPT_MAX_DISMISSALS && Date.now() - lastDismissedAt >= SPEAKER_NAMES_PROMPT_COOLDOWN_MS
}
